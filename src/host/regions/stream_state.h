#pragma once

#include <map>
#include <memory>
#include <optional>
#include <string>
#include <vector>

#include "engine/engine.h"
#include "host/host_state.h"
#include "host/regions/loaded_region.h"
#include "world/streaming/world_teardown.h"

namespace orvessa {

// A step that the player is about to take.
struct CoverageStep {
  Vec3 from, to;
  bool operator==(const CoverageStep&) const = default;
};

// The regions in the scene, and the player in them. Main thread.
struct StreamState {
  Engine& engine;
  HostState& host;

  const std::shared_ptr<WorldTeardown> teardown = std::make_shared<WorldTeardown>();
  bool residencyReleased = false;  // memory is given back at the end of this frame

  SharedRegion main{};                               // null when nothing is shown
  std::map<std::string, SharedRegion> neighbours{};  // by job
  // Neighbours that are being built completely, by job. The value tells whether they have a pack, as far as known.
  std::map<std::string, bool> packNeighboursLoading{};
  Ref<SceneObject> cameraTarget{};  // below the root of the main one
  WorldHost::PhaseSink phase{};     // of the opening that is running; may be empty

  std::optional<Vec3> position{};          // the player's position
  std::optional<CoverageStep> coverage{};  // the player's next step
  double farClip = 0;                      // metres at which the fog hides everything; 0: there is no such fog

  double Now() const { return engine.frame.now; }
  const std::shared_ptr<ContentDeliverySession>& Session() const { return host.content.regions.session; }
  // True when the player's world is open and its main region has a streamer.
  bool Streams() const { return host.networkWorld && main && main->streamer; }
  bool Opening() const { return host.regionLoading || host.networkWorldPreparing; }
  bool IsLive(const LoadedRegion& region) const { return !region.closed && region.root && region.session == Session(); }
  // Returns a copy with the main region first, because regions may be removed during the iteration.
  std::vector<SharedRegion> AllRegions() const;
  SharedRegion FindNeighbour(const std::string& job) const;
  // True when the resident chunks are within the limits. Packs do not count.
  bool WithinLimits(ResidencyLimits limits) const;

  SharedRegion CreateRegion(std::string job, std::string name) const;
  // Closes the region; its objects are destroyed over the next frames.
  void CloseRegion(LoadedRegion& region);
};

inline std::string NetworkChunkKey(const std::string& job, const std::string& chunk) { return job + '/' + chunk; }

}  // namespace orvessa
