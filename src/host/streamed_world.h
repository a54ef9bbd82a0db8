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

// The open world, as those who stand, walk and aim in it see it: WorldHost::World(). Positions are in the engine's
// space. Without an open world every question is answered with no, and every request does nothing. Main thread.
class StreamedWorld {
 public:
  static constexpr float MaximumCoverageStep = 8;  // metres

  virtual ~StreamedWorld() = default;

  // ---- Ground. These only read what is resident, and never throw for a position.

  // The height of the floor that lies nearest to the position's own.
  virtual std::optional<float> TryGround(Vec3 position) = 0;
  // The position, put on its floor; with its own height where all is loaded and there is no floor. Nothing: the ground
  // there is not loaded yet, or the world is being prepared, is paused or has failed. Whoever walks waits for it.
  virtual std::optional<Vec3> NetworkGroundReady(Vec3 position) = 0;
  // The same, but also while the world is being prepared.
  virtual std::optional<Vec3> TryPreparedNetworkGround(Vec3 position) = 0;
  // The nearest surface along a ray.
  virtual std::optional<Vec3> TryWorldPoint(const Ray& ray, float maximum) = 0;
  // It lies in the main region, or no world is open.
  virtual bool NetworkWorldPointOwned(Vec3 point) const = 0;
  // For the log.
  virtual std::string DescribeNetworkGround(Vec3 position) = 0;
  // For the player, when the release has no map there.
  virtual std::optional<std::string> TryDescribeUnavailableNetworkCoverage(Vec3 position) const = 0;

  // ---- Walking

  // In every frame, with the place at which the player is shown.
  virtual void FollowNetworkPlayer(Vec3 position) = 0;
  // Before a step: what carries it is loaded first. ArgumentError unless it is finite and at most MaximumCoverageStep.
  virtual void RequestNetworkStreamCoverage(Vec3 from, Vec3 to) = 0;
  // The same, and a failed stream starts again at once.
  virtual void RetryNetworkStreamCoverage(Vec3 from, Vec3 to) = 0;
  // Ground is on its way.
  virtual bool NetworkStreamPending() const = 0;
  virtual bool NetworkStreamFailed() const = 0;
  virtual const std::string& NetworkStreamFailure() const = 0;  // for the player

  // ---- Region borders

  // The position has left the main region.
  virtual bool NetworkRegionChanged(Vec3 position) const = 0;
  // Makes the neighbour under it the main region, if that is ready.
  virtual bool TrySeamlessRegionCrossing(Vec3 position) = 0;
  // It lies only just outside, and on ground: the change of region can wait.
  virtual bool HoldRegionCrossing(Vec3 position) = 0;
  // After a short teleport: what is shown may stay in view meanwhile.
  virtual bool CanKeepPublishedNetworkWorldVisible(Vec3 position) const = 0;
  // When true, nothing need be opened: the world is being prepared there, until CompleteNetworkWorldPreparation.
  virtual bool TryReusePublishedNetworkWorld(Vec3 position) = 0;

  // ---- The scene

  // That of the main region first, then those of its neighbours. Good until the end of the frame.
  virtual std::vector<SceneObject*> LoadedRoots() const = 0;
  // Before the main region and all its neighbours go. A crossing without a loading screen does not raise it.
  Event<> RegionUnloading;
};

}  // namespace orvessa
