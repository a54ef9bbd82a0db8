#pragma once

#include <cstdint>

#include "settings/base.h"

namespace engine {
class SceneObject;
}

namespace orvessa {

// Actors, doors and ships stand on a layer of their own, so that a tap can be aimed at them alone.
struct WorldEntityRenderLayer {
  static constexpr int Layer = 29;
  static constexpr std::uint32_t Mask = 1u << Layer;

  // Moves the model to the layer and stops its clips. With `cullOffScreen` the clips pose it only while it is visible.
  static void Configure(SceneObject& model, bool cullOffScreen);
  static void SetAlwaysAnimate(SceneObject& model, bool always);
};

}  // namespace orvessa
