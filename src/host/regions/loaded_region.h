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
class WorldStreamingWindow;

// A region in the scene: the main one or a neighbour. At a border the two only change their roles.
struct LoadedRegion {
  // What its view was last planned for.
  struct ViewInterest {
    IdDigest circle, resident;
    ResidencyLimits limits;
    bool operator==(const ViewInterest&) const = default;
  };

  std::string job;
  std::shared_ptr<ContentDeliverySession> session;  // none: its files are packaged
  Ref<SceneObject> root;

  Snapshot<RegionStreamingCatalog> catalog{};  // none: it was loaded whole, and has no streamer either
  std::unique_ptr<RegionChunkStreamer> streamer{};
  std::shared_ptr<WorldStreamingWindow> window{};  // with game delivery only
  Ref<RegionPackWorld> pack{};                     // its cells are all resident, and count against no budget
  std::vector<LoadedImport> imports{};             // of one that was loaded whole

  // What the budget has granted it.
  ChunkIds desired{};
  std::int64_t fileCost = 0;

  bool ready = false;  // a neighbour may be walked on
  bool closed = false;
  std::optional<ViewInterest> viewInterest{};

  int ResidentCount() const { return streamer ? streamer->ResidentCount() : 0; }
};
using SharedRegion = std::shared_ptr<LoadedRegion>;

}  // namespace orvessa
