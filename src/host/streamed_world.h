#pragma once

#include <optional>
#include <string>
#include <vector>

#include "engine/math.h"
#include "engine/scene/object.h"
#include "runtime/event.h"
#include "settings/base.h"

namespace engine {
class SceneObject;
}

namespace orvessa {

// The open world, as seen by code that lets characters stand, walk and aim in it: WorldHost::World(). Positions are in
// the engine's space. Without an open world all queries return false or nothing, and all requests do nothing. Main
// thread.
class StreamedWorld {
 public:
  static constexpr float MaximumCoverageStep = 8;  // metres

  virtual ~StreamedWorld() = default;

  // ---- Ground. These functions read only resident chunks, and never throw for a position.

  // The height of the floor that lies nearest to the position's own.
  virtual std::optional<float> TryGround(Vec3 position) = 0;
  // Returns the position moved to its floor, or unchanged where everything is loaded and there is no floor. Returns
  // nothing while the ground is not loaded, and while the world is being prepared, paused or failed; walking characters
  // must wait then.
  virtual std::optional<Vec3> NetworkGroundReady(Vec3 position) = 0;
  // The same, but also while the world is being prepared.
  virtual std::optional<Vec3> TryPreparedNetworkGround(Vec3 position) = 0;
  // The nearest surface along a ray.
  virtual std::optional<Vec3> TryWorldPoint(const Ray& ray, float maximum) = 0;
  // True when the point lies in the main region, or no world is open.
  virtual bool NetworkWorldPointOwned(Vec3 point) const = 0;
  // For the log.
  virtual std::string DescribeNetworkGround(Vec3 position) = 0;
  // Message for the player when the release has no map at the position.
  virtual std::optional<std::string> TryDescribeUnavailableNetworkCoverage(Vec3 position) const = 0;

  // ---- Walking

  // Called in every frame with the position at which the player is shown.
  virtual void FollowNetworkPlayer(Vec3 position) = 0;
  // Called before a step: loads the ground for it first. ArgumentError unless the step is finite and at most
  // MaximumCoverageStep long.
  virtual void RequestNetworkStreamCoverage(Vec3 from, Vec3 to) = 0;
  // The same, but also restarts a failed stream at once.
  virtual void RetryNetworkStreamCoverage(Vec3 from, Vec3 to) = 0;
  // True while ground is being loaded.
  virtual bool NetworkStreamPending() const = 0;
  virtual bool NetworkStreamFailed() const = 0;
  virtual const std::string& NetworkStreamFailure() const = 0;  // message for the player

  // ---- Region borders

  // True when the position has left the main region.
  virtual bool NetworkRegionChanged(Vec3 position) const = 0;
  // Makes the neighbour below the position the main region, if it is ready.
  virtual bool TrySeamlessRegionCrossing(Vec3 position) = 0;
  // True when the position is only just outside the main region and has ground, so that the change of region can wait.
  virtual bool HoldRegionCrossing(Vec3 position) = 0;
  // Called after a short teleport. True when the current world may stay visible meanwhile.
  virtual bool CanKeepPublishedNetworkWorldVisible(Vec3 position) const = 0;
  // Returns true when no world needs to be opened. The world then counts as being prepared until
  // CompleteNetworkWorldPreparation.
  virtual bool TryReusePublishedNetworkWorld(Vec3 position) = 0;

  // ---- The scene

  // Returns the root of the main region first, then those of its neighbours. Valid until the end of the frame.
  virtual std::vector<SceneObject*> LoadedRoots() const = 0;
  // Raised before the main region and all its neighbours are unloaded. Not raised by a crossing without a loading
  // screen.
  Event<> RegionUnloading;
};

}  // namespace orvessa
