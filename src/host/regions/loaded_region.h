#pragma once

#include <cstdint>
#include <memory>
#include <optional>
#include <string>
#include <vector>

#include "engine/scene/scene_object.h"
#include "host/regions/id_digest.h"
#include "import/pacing/loaded_import.h"
#include "runtime/collections.h"
#include "world/regions/region_streaming_catalog.h"
#include "world/streaming/region_chunk_streamer.h"
#include "world/streaming/world_residency_budget.h"

namespace orvessa {

class ContentDeliverySession;
class RegionPackWorld;
class RegionPlanner;

// A region in the scene, either the main one or a neighbour. When the player crosses a border, the two exchange their
// roles.
struct LoadedRegion {
  // Input of the last plan for the region's view.
  struct ViewInterest {
    IdDigest circle, resident;
    ResidencyLimits limits;
    bool operator==(const ViewInterest&) const = default;
  };

  std::string job;
  std::shared_ptr<ContentDeliverySession> session;  // null when the files are packaged
  Ref<SceneObject> root;

  Snapshot<RegionStreamingCatalog> catalog{};  // null for a region that was loaded whole, which has no streamer either
  std::unique_ptr<RegionChunkStreamer> streamer{};
  std::shared_ptr<RegionPlanner> planner{};  // with game delivery only
  Ref<RegionPackWorld> pack{};               // all cells are resident, and do not count against a budget
  std::vector<LoadedImport> imports{};       // for a region that was loaded whole

  // Chunks that the budget has admitted, and their cost.
  ChunkIds desired{};
  std::int64_t fileCost = 0;

  bool ready = false;  // a neighbour may be walked on
  bool closed = false;
  std::optional<ViewInterest> viewInterest{};

  int ResidentCount() const { return streamer ? streamer->ResidentCount() : 0; }
};
using SharedRegion = std::shared_ptr<LoadedRegion>;

}  // namespace orvessa
