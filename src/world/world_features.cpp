#include "world/world_features.h"

#include "engine/render/camera.h"
#include "engine/scene/scene.h"
#include "measure/game_performance.h"
#include "measure/run_step.h"
#include "world/drawing/world_detail_culling.h"
#include "world/materials/world_water_materials.h"

namespace orvessa {

class WorldFeatures::Environment final : public Component {
 public:
  static constexpr int Order = 15;

  explicit Environment(WorldFeatures& world) : world(world) {}
  void OnLateUpdate() override { world.LateUpdate(); }

 private:
  WorldFeatures& world;
};

WorldFeatures::WorldFeatures(Engine& engine)
    : renderBudget(engine),
      evening(engine),
      glows(engine.drawing),
      engine(engine),
      object(SceneObject::Create("World environment")) {
  object->Add<Environment>(*this);
}

void WorldFeatures::LateUpdate() {
  RunStep("render budget", [&] { renderBudget.Step(); });
  Camera* camera = engine.scene.mainCamera.Get();
  if (!camera) return;
  RunStep("haze", [&] { evening.Fit(*camera); });
  RunStep("water", [] {
    const auto scope = GamePerformance::Measure("Camera.Water");
    WorldWaterMaterials::Refresh();
  });
  RunStep("detail culling", [&] { CullDetail(camera->Owner().Position()); });
}

void WorldFeatures::CullDetail(Vec3 eye) {
  if (engine.frame.now < nextCulling) return;
  nextCulling = engine.frame.now + WorldDetailCulling::Interval;
  WorldDetailCulling::CheckAll(eye);
}

}  // namespace orvessa
