#pragma once

#include <optional>

#include "actors/player_control.h"

namespace orvessa {

// Height at which one actor is drawn in water, and while entering and leaving it.
class SwimPresentation {
 public:
  static constexpr float SwimDepth = 0.27f;  // depth of a player's feet below the surface
  static constexpr float BedSnap = 0.6f;     // a player stands on a floor this near to that depth
  static constexpr float BlendSeconds = 0.45f, SwimHeightRate = 5, SwimVerticalSpeed = 0.9f;
  static constexpr float SurfaceReach = 30;  // how far above a swimmer the surface is searched

  // For players only; an NPC swims where the server says. `surface` and `floor` are heights, if they exist.
  static PlayerControl::SwimmerPlace Swimmer(Vec3 logical, std::optional<float> surface, std::optional<float> floor);

  // Called once a frame with the avatar's target position; returns the smoothed one.
  Vec3 Glide(int medium, Vec3 wanted, float deltaTime);

 private:
  std::optional<int> lastMedium;
  Vec3 at{};
  float blend = 1;
};

}  // namespace orvessa
