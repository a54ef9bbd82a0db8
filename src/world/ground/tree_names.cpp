/*
 * Decides from names alone whether a mesh or material is a plant, by searching for words such as
 * "tree" or "leaf" without regard to case. The mesh checks turn away empty and overlong names
 * first, and TryLeafCutoff narrows SourceTreeMesh further by the material's name and render state.
 */
#include "world/ground/tree_names.h"

#include <algorithm>

#include "engine/gltf/names.h"
#include "runtime/text.h"
#include "world/materials/world_shaders.h"

namespace orvessa {
namespace {

constexpr int LongestName = 1024;

bool IsName(std::string_view name) { return !name.empty() && Length16(name) <= LongestName; }

bool HasAny(std::string_view name, std::initializer_list<std::string_view> words) {
  return std::ranges::any_of(words, [&](std::string_view word) { return FindNoCase(name, word) != name.npos; });
}

}  // namespace

bool TreeObject(std::string_view meshName) {
  if (!IsName(meshName)) return false;
  // With no dot in the name, rfind gives npos, and npos + 1 wraps to 0, which keeps the whole
  // name.
  const std::string name = ToLower(meshName.substr(meshName.rfind('.') + 1));
  // In "streettree" the match at 1 follows an s and is passed over, but the one at 6 is accepted.
  for (std::size_t at = name.find("tree"); at != name.npos; at = name.find("tree", at + 1)) {
    if (at == 0 || name[at - 1] != 's') return true;  // "street" is not a tree
  }
  // These two words veto only the weaker plant words: "grassland" is no plant, while "treehouse"
  // has already returned true above.
  return !HasAny(name, {"house", "land"}) && HasAny(name, {"sapling", "bush", "shrub", "grass", "fern", "weed"});
}

bool SourceTreeMesh(std::string_view meshName) { return IsName(meshName) && HasAny(meshName, {"tree", "foliage"}); }

std::optional<PropertyId> TryLeafCutoff(std::string_view meshName, const Material* material) {
  if (!material || !material->LiveShader() || !SourceTreeMesh(meshName)) return {};
  if (!IsName(material->name) || !HasAny(material->name, {"leaf", "leaves", "canopy"})) return {};
  const bool cutOut = (material->Queue() >= CutOutQueue && material->Queue() < LastSolidQueue) ||
                      material->Tag(shading::RenderType) == shading::CutOutType || material->Has(shading::AlphaTest);
  for (const PropertyId& cutoff : {gltf::names::AlphaCutoff, shading::Cutoff}) {
    if (cutOut && material->Uses().Declares(cutoff)) return cutoff;
  }
  return {};
}

bool FoliageMaterial(std::string_view name, bool alphaMask) {
  // Cutting out "street" first keeps the "tree" inside it from matching.
  return alphaMask && HasAny(Replace(ToLower(name), "street", ""),
                             {"leaf", "leav", "tree", "bush", "pine", "branch", "ivy", "vine", "sapling", "shrub",
                              "grass", "fern", "plant", "flower", "weed", "thuja"});
}

}  // namespace orvessa
