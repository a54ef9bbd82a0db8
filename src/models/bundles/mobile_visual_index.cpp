/*
 * Checks a decoded mobile visual catalog and turns it into lookup tables. The constructor runs
 * three passes whose order matters: AddBundles fills `bundles`, Order resolves dependencies
 * against it, and ListVisuals checks that every template names a known bundle. A failed check
 * throws, so an index exists only when the whole catalog has passed. Closure relies on the order
 * that Order leaves in `topological`.
 */
#include "models/bundles/mobile_visual_index.h"

#include <algorithm>
#include <set>

#include "content/delivery/content_delivery_index.h"
#include "content/trust/sha256_digest.h"
#include "runtime/demand.h"
#include "runtime/text.h"

namespace orvessa {
namespace {

constexpr std::size_t MostBundles = 8192, MostVisuals = 65'536, MostDependencies = 256;
constexpr std::int64_t LargestBundle = 512 * Mebibyte, LargestResident = 256 * Mebibyte;
constexpr int LongestId = 256, DeepestGraph = 64, LastLod = 2;

bool IsId(std::string_view id) { return !IsBlank(id) && Length16(id) <= LongestId && id.find('\0') == id.npos; }

// A missing dependency list is refused while an empty one is fine, so later code can dereference
// `dependencies` without a test.
bool IsSound(const MobileVisualBundle& bundle) {
  const DeclaredFile& file = bundle.file;
  return IsId(bundle.id) && ContentDeliveryIndex::SafePath(file.path) && file.path.ends_with(".bundle") &&
         IsHash(file.sha256) && file.bytes >= 1 && file.bytes <= LargestBundle && bundle.residentBytes >= 1 &&
         bundle.residentBytes <= LargestResident &&
         (bundle.group == "world" || bundle.group == "actors" || bundle.group == "effects") && bundle.dependencies &&
         bundle.dependencies->size() <= MostDependencies;
}

}  // namespace

MobileVisualIndex::MobileVisualIndex(MobileVisualCatalog catalog)
    : variant(catalog.textureVariant), engineVersion(catalog.engineVersion), assets(std::move(catalog.visuals)) {
  // The visuals have already been moved into `assets`, so the limits are tested there and not on
  // the catalog.
  Demand(catalog.schemaVersion == 1 && catalog.platform == "Android" && (variant == "astc" || variant == "etc2") &&
             !IsBlank(engineVersion) && !catalog.bundles.empty() && catalog.bundles.size() <= MostBundles &&
             !assets.empty() && assets.size() <= MostVisuals,
         "Invalid mobile visual catalog");
  AddBundles(catalog.bundles);
  Order();
  ListVisuals();
}

void MobileVisualIndex::AddBundles(const std::vector<MobileVisualBundle>& all) {
  std::set<std::string_view, OrderNoCase> paths, hashes;
  for (const MobileVisualBundle& bundle : all) {
    // The emplace fails on a repeated id, which makes duplicates an error.
    Demand(IsSound(bundle) && bundles.emplace(bundle.id, bundle).second, "Invalid mobile bundle");
    Demand(paths.insert(bundle.file.path).second && hashes.insert(bundle.file.sha256).second,
           "Duplicated bundle payload");
    downloadBytes += bundle.file.bytes;
  }
}

// Sorts the bundles by dependency: of those whose dependencies are already listed, the one with the smallest id is
// next.
void MobileVisualIndex::Order() {
  struct Node {
    std::set<std::string_view> dependants;
    // Number of dependencies that are not listed yet. The bundle becomes ready at zero.
    std::size_t pending = 0;
    int depth = 0;
  };
  std::map<std::string_view, Node> nodes;
  std::set<std::string_view> ready;
  for (const auto& [id, bundle] : bundles) {
    // Naming a dependency twice is refused, because `pending` counts list entries while
    // `dependants` would release the bundle just once.
    for (const std::string& needed : *bundle.dependencies)
      Demand(needed != id && bundles.contains(needed) && nodes[needed].dependants.insert(id).second,
             "Invalid bundle dependency");
    if ((nodes[id].pending = bundle.dependencies->size()) == 0) ready.insert(id);
  }
  while (!ready.empty()) {
    // Each id already has a node, so this lookup stores no view of a string in the growing
    // `topological`.
    const Node& taken = nodes[topological.emplace_back(*ready.begin())];
    ready.erase(ready.begin());
    for (const std::string_view id : taken.dependants) {
      Node& dependant = nodes[id];
      // Depth is the longest chain below a bundle: 0 without dependencies, so a chain of 65
      // bundles reaches 64 and passes.
      dependant.depth = std::max(dependant.depth, taken.depth + 1);
      Demand(dependant.depth <= DeepestGraph, "Bundle dependency graph is too deep");
      if (--dependant.pending == 0) ready.insert(id);
    }
  }
  // Bundles on a cycle, and those that need them, never reach zero pending and are absent from the
  // list.
  Demand(topological.size() == bundles.size(), "Cyclic bundle dependency");
}

void MobileVisualIndex::ListVisuals() {
  for (const MobileVisualAsset& visual : assets) {
    Demand(IsId(visual.id) && visual.lod >= 0 && visual.lod <= LastLod && bundles.contains(visual.bundle) &&
               ContentDeliveryIndex::SafePath(visual.asset) && visual.asset.starts_with(AssetFolder) &&
               visual.asset.ends_with(AssetExtension),
           "Invalid mobile visual");
    // Each visual adds one entry, so the size before the insertion equals the position of the
    // visual in `assets`.
    Demand(places.try_emplace({visual.id, visual.lod}, places.size()).second, "Duplicate mobile visual");
  }
  // This needs a second pass, since LOD 0 may be listed after the other levels.
  for (const MobileVisualAsset& visual : assets) Demand(Find(visual.id) != nullptr, "LOD has no base visual");
}

const MobileVisualAsset* MobileVisualIndex::Find(const std::string& id, int lod) const {
  const auto found = places.find({id, lod});
  return found == places.end() ? nullptr : &assets[found->second];
}

const MobileVisualBundle& MobileVisualIndex::Bundle(const std::string& id) const {
  const auto found = bundles.find(id);
  Demand(found != bundles.end(), "Mobile bundle absent");
  return found->second;
}

std::vector<std::string> MobileVisualIndex::Closure(const std::string& bundle) const {
  std::set<std::string_view> needed{Bundle(bundle).id};
  std::vector<std::string> closure;
  // Going backwards meets a bundle after everything that needs it, so one pass suffices. With the
  // order b, c, a, where a needs c, the closure of a collects a, then c, skips b, and is reversed
  // to c, a.
  for (auto id = topological.rbegin(); id != topological.rend(); ++id) {
    if (!needed.contains(*id)) continue;
    closure.push_back(*id);
    needed.insert(Bundle(*id).dependencies->begin(), Bundle(*id).dependencies->end());
  }
  std::ranges::reverse(closure);
  return closure;
}

}  // namespace orvessa
