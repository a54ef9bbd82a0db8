#pragma once

#include "engine/scene/scene_object.h"
#include "world/picture/game_display_effects.h"
#include "world/picture/mobile_render_budget.h"
#include "world/sky/world_environment.h"

namespace orvessa {

// The features that draw the world, whichever region is loaded. They run automatically, right after the camera has
// moved.
class WorldFeatures {
 public:
  explicit WorldFeatures(Engine& engine, const Clock& clock = Clock::System());

  MobileRenderBudget renderBudget;
  WorldEnvironment environment;
  GameDisplayEffects display;

 private:
  class Driver;

  void LateUpdate();
  void TickEnvironment(Camera* camera);
  void CullDetail(Vec3 eye);

  Engine& engine;
  double nextCulling = 0;
  Owned<SceneObject> object;
};

}  // namespace orvessa
