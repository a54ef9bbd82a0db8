#pragma once

#include <cmath>
#include <functional>

#include "host/streamed_world.h"

namespace orvessa {

// One endless region that is always loaded. Its ground is at the height that `floor` returns; by default that is the
// height of the position asked for.
class FlatWorld : public StreamedWorld {
 public:
  std::function<std::optional<float>(Vec3)> floor = [](Vec3 position) { return position.y; };
  bool reusable = false;  // true: a teleport needs no opening
  bool left = false;      // true: the player is over the border of the next region, which is entered on its ground
  std::optional<std::string> unavailable;  // why there is no land beyond the player's own place

  std::optional<float> TryGround(Vec3 position) override { return floor(position); }
  std::optional<Vec3> NetworkGroundReady(Vec3 position) override { return TryPreparedNetworkGround(position); }
  std::optional<Vec3> TryPreparedNetworkGround(Vec3 position) override {
    const std::optional<float> height = floor(position);
    if (!height) return {};
    return Vec3(position.x, *height, position.z);
  }
  // Treats the ground as level below the ray's origin.
  std::optional<Vec3> TryWorldPoint(const Ray& ray, float maximum) override {
    const float distance = (floor(ray.origin).value_or(NAN) - ray.origin.y) / ray.direction.y;
    return distance > 0 && distance <= maximum ? std::optional(ray.At(distance)) : std::nullopt;
  }
  bool NetworkWorldPointOwned(Vec3) const override { return true; }
  std::string DescribeNetworkGround(Vec3) override { return "flat"; }
  std::optional<std::string> TryDescribeUnavailableNetworkCoverage(Vec3) const override { return unavailable; }

  void FollowNetworkPlayer(Vec3) override {}
  void RequestNetworkStreamCoverage(Vec3, Vec3) override {}
  void RetryNetworkStreamCoverage(Vec3, Vec3) override {}
  bool NetworkStreamPending() const override { return false; }
  bool NetworkStreamFailed() const override { return !failure.empty(); }
  const std::string& NetworkStreamFailure() const override { return failure; }

  bool NetworkRegionChanged(Vec3) const override { return left; }
  bool TrySeamlessRegionCrossing(Vec3 position) override {
    left &= floor(position) != position.y;
    return !left;
  }
  bool HoldRegionCrossing(Vec3) override { return false; }
  bool CanKeepPublishedNetworkWorldVisible(Vec3) const override { return reusable; }
  bool TryReusePublishedNetworkWorld(Vec3) override { return reusable; }
  std::vector<SceneObject*> LoadedRoots() const override { return {}; }

  std::string failure;
};

}  // namespace orvessa
