#pragma once

#include "engine/scene/scene_object.h"
#include "world/picture/mobile_render_budget.h"
#include "world/sky/still_evening.h"
#include "world/sky/world_glows.h"

namespace orvessa {

// What makes the picture of the world, whichever region is loaded. It runs by itself, right after the camera has moved.
class WorldFeatures {
 public:
  explicit WorldFeatures(Engine& engine);

  MobileRenderBudget renderBudget;
  StillEvening evening;
  WorldGlows glows;

 private:
  class Environment;

  void LateUpdate();
  void CullDetail(Vec3 eye);

  Engine& engine;
  double nextCulling = 0;
  Owned<SceneObject> object;
};

}  // namespace orvessa
