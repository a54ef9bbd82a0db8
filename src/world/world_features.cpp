/*
 * Runs the per-frame upkeep of the world's look from one late-update hook. A component on an
 * object of its own calls LateUpdate, which steps the render budget, then the environment, then
 * the display effects and last, only with a main camera, the water and the detail culling. The
 * light grade reads the sky and the weather through a callback, so it follows their state at the
 * time of each call.
 */
#include "world/world_features.h"

#include "engine/render/camera.h"
#include "engine/scene/scene.h"
#include "measure/game_performance.h"
#include "measure/run_step.h"
#include "world/camera/game_camera.h"
#include "world/drawing/world_detail_culling.h"
#include "world/materials/world_water_materials.h"

namespace orvessa {

class WorldFeatures::Driver final : public Component {
 public:
  static constexpr int Order = 15;

  explicit Driver(WorldFeatures& world) : world(world) {}
  void OnLateUpdate() override { world.LateUpdate(); }

 private:
  WorldFeatures& world;
};

WorldFeatures::WorldFeatures(Engine& engine, const Clock& clock)
    : renderBudget(engine),
      environment(engine, clock),
      display(engine, environment, BaseLight()),
      engine(engine),
      object(SceneObject::Create("World environment")) {
  object->Add<Driver>(*this);
  display.grade = [this] {
    return LightGrade::At(environment.sky.SunDirection().y, environment.weather.State().overcast);
  };
}

void WorldFeatures::LateUpdate() {
  RunStep("render budget", [&] { renderBudget.Step(); });
  Camera* camera = engine.scene.mainCamera.Get();
  TickEnvironment(camera);
  RunStep("display effects", [&] { display.Step(); });
  if (!camera) return;
  RunStep("water", [] {
    const auto scope = GamePerformance::Measure("Camera.Water");
    WorldWaterMaterials::Refresh();
  });
  RunStep("detail culling", [&] { CullDetail(camera->Owner().Position()); });
}

// A camera without a controller has the weather of its own position.
void WorldFeatures::TickEnvironment(Camera* camera) {
  const GameCamera* orbit = camera ? camera->Owner().Find<GameCamera>() : nullptr;
  if (!camera || !camera->IsRunning() || (orbit && !orbit->GameplayView())) return environment.Disable();
  // An orbiting camera without a target neither ticks nor disables the environment, which stays as
  // it was.
  if (const SceneObject* focus = orbit ? orbit->Target() : &camera->Owner())
    environment.Tick(*camera, focus->Position());
}

void WorldFeatures::CullDetail(Vec3 eye) {
  if (engine.frame.now < nextCulling) return;
  // Counted from this frame, so a long frame is followed by one check and not by a burst to catch
  // up.
  nextCulling = engine.frame.now + WorldDetailCulling::Interval;
  WorldDetailCulling::CheckAll(eye);
}

}  // namespace orvessa
