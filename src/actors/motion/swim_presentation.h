#pragma once

#include <optional>

#include "actors/player_control.h"

namespace orvessa {

// The height at which one actor is drawn in water, and on its way in and out.
class SwimPresentation {
 public:
  static constexpr float SwimDepth = 0.27f;  // of a player's feet below the surface
  static constexpr float BedSnap = 0.6f;     // a floor this near to that depth is stood on
  static constexpr float BlendSeconds = 0.45f, SwimHeightRate = 5, SwimVerticalSpeed = 0.9f;
  static constexpr float SurfaceReach = 30;  // how far above the water a swimmer's surface is looked for

  // For a player; an NPC swims where the server says. Surface and floor are heights, where there are any.
  static PlayerControl::SwimmerPlace Swimmer(Vec3 logical, std::optional<float> surface, std::optional<float> floor);

  // Once a frame, with the place that the avatar should have: gives the one that it gets.
  Vec3 Glide(int medium, Vec3 wanted, float deltaTime);

 private:
  std::optional<int> lastMedium;
  Vec3 at{};
  float blend = 1;
};

}  // namespace orvessa
