/*
 * Hides distant chunks of the player's region that no chunk under the player lists as visible.
 * ObserveVisibleFromPlayer rebuilds the set of visible ids from the floor chunks, and
 * HiddenByVisibility then tests single chunks against it. An empty set means that nothing is
 * known, so nothing is hidden.
 */
#include "host/interest/visibility_filter.h"

#include "runtime/json.h"
#include "runtime/log.h"
#include "world/world_tile.h"

namespace orvessa {
namespace {

constexpr std::size_t LargestFile = 32 * Mebibyte;

struct VisibilityEntry {
  std::string id;
  // An empty list means that only the chunk itself is visible, while no value means that the chunk
  // has no entry.
  std::optional<ChunkIds> visible;
};
void Fields(auto& json, VisibilityEntry& entry) {
  json("id", entry.id);
  json("visible", entry.visible);
}

struct VisibilityFile {
  int schemaVersion = 0;
  std::vector<VisibilityEntry> chunks;
};
void Fields(auto& json, VisibilityFile& file) {
  json("schema_version", file.schemaVersion);
  json("chunks", file.chunks);
}

}  // namespace

void VisibilityFilter::ObserveVisibleFromPlayer(const LoadedRegion& region, const ChunkIds& floor) {
  Forget();
  if (!folder || !WorldTile::OfJob(region.job)) return;
  if (!visibilityByRegion.contains(region.job)) visibilityByRegion.emplace(region.job, Read(region.job));
  const Visibility& visibility = visibilityByRegion.at(region.job);
  visibleFromRegion = region.job;
  for (const std::string& id : floor) {
    const auto entry = visibility.find(id);
    // A floor chunk without an entry adds nothing, not even itself.
    if (entry == visibility.end()) continue;
    visibleFromPlayer.insert(id);
    visibleFromPlayer.insert(entry->second.begin(), entry->second.end());
  }
}

bool VisibilityFilter::HiddenByVisibility(const LoadedRegion& region, const std::string& chunk, double distance) const {
  // Chunks of other regions are not hidden, because the set holds ids of one region only. At
  // exactly 64 metres a chunk still shows.
  return IsKnown() && distance > VisibilityNearRadius && region.job == visibleFromRegion &&
         !visibleFromPlayer.contains(chunk);
}

VisibilityFilter::Visibility VisibilityFilter::Read(const std::string& job) const {
  Visibility visibility;
  try {
    const FilePath path = *folder / (job + ".json");
    // The caller stores the empty result too, so a file that is added later goes unnoticed.
    if (!InfoOf(path)) return {};
    const VisibilityFile file = FromJson<VisibilityFile>(AsText(ReadFile(path, LargestFile)));
    if (file.schemaVersion != 1) return {};
    for (const VisibilityEntry& entry : file.chunks)
      if (!entry.id.empty() && entry.visible) visibility[entry.id] = *entry.visible;
    LogInfo("OVWorldVisibility loaded ", job, ": ", visibility.size(), " chunks");
  } catch (const Error& error) {
    LogWarning("OVWorldVisibility ", job, ": ", error.what());
  }
  return visibility;
}

}  // namespace orvessa
