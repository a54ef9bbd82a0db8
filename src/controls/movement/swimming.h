#pragma once

#include <optional>

#include "actors/player_control.h"
#include "runtime/task.h"

namespace orvessa {

struct Movement;

// Determines where swimmers are drawn, and lets the player's character walk on the bed, dive and come up.
class Swimming {
 public:
  static constexpr double SwimDepthRepeatSeconds = 0.45;  // while a button is held
  enum class Way { Up = 1, Down = -1 };

  explicit Swimming(Movement& movement) : m(movement) {}

  PlayerControl::SwimmerPlace PlaceSwimmer(const WorldEntity& actor, Vec3 logical);
  Vec3 BedWalkTarget(Vec3 target);
  // Bypasses the movement queue. Sends nothing unless the character swims and can go that way.
  Task<> SwimDepthStep(Way way);

 private:
  std::optional<float> FloorBelow(Vec3 probe);

  Movement& m;
  double nextSwimLog = 0;
};

}  // namespace orvessa
