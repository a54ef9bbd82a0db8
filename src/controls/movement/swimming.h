#pragma once

#include <optional>

#include "actors/player_control.h"
#include "runtime/task.h"

namespace orvessa {

struct Movement;

// Where swimmers are drawn, and how the own one walks on the bed, dives and comes up.
class Swimming {
 public:
  static constexpr double SwimDepthRepeatSeconds = 0.45;  // of a held button
  enum class Way { Up = 1, Down = -1 };

  explicit Swimming(Movement& movement) : m(movement) {}

  PlayerControl::SwimmerPlace PlaceSwimmer(const WorldEntity& actor, Vec3 logical);
  Vec3 BedWalkTarget(Vec3 target);
  // Goes past the movement queue. Sends nothing unless he swims and can go that way.
  Task<> SwimDepthStep(Way way);

 private:
  std::optional<float> FloorBelow(Vec3 probe);

  Movement& m;
  double nextSwimLog = 0;
};

}  // namespace orvessa
