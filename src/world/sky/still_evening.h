#pragma once

#include "engine/render/material.h"
#include "settings/base.h"

namespace engine {
class Camera;
class Drawing;
class Engine;
}  // namespace engine

namespace orvessa {

// Light, sky and haze of an evening that does not pass.
class StillEvening {
 public:
  static constexpr float HazeBegins = 6, HazeEnds = 160;  // metres

  explicit StillEvening(Engine& engine);
  ~StillEvening();

  // Nothing is drawn beyond the haze, and the haze ends where the drawing does.
  void Fit(Camera& camera);

 private:
  Drawing& drawing;
  Owned<Material> sky;
};

}  // namespace orvessa
