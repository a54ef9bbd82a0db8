/*
 * Spreads the preparation of shaders over several frames. The first call of StepShaderWarmup
 * builds the list of variants and runs the preloads of materials, sky pictures and icons; later
 * calls warm a few variants at a time until the list reports that it is finished. The list stays
 * in `queue` between calls, so the work can pause and go on at any point, and `done` then ends it
 * for good. ListVariants fills the list from two fixed tables, limited to what the resources
 * really contain.
 */
#include "client/entry/shader_warm_up.h"

#include "engine/device/device.h"
#include "engine/engine.h"
#include "engine/resources.h"
#include "measure/game_performance.h"
#include "measure/stall_stage_log.h"
#include "ui/icons/action_icons.h"
#include "ui/toolkit/toolkit_supply_placeholder.h"
#include "world/materials/world_fx_materials.h"
#include "world/materials/world_terrain_detail.h"
#include "world/materials/world_water_materials.h"
#include "world/sky/sky_pictures.h"

namespace orvessa {
namespace {

constexpr const char* Gloom = "_GLOOM";  // keyword for weather other than fair
constexpr const char* WarmupMaterials[] = {"LegacyActorAlpha/DepthBlend", "LegacyActorAlpha/DepthBlendTransform",
                                           "LegacyActorAlpha/DepthBlendTransformEmissive"};
struct WarmupShader {
  const char* path;
  Geometry geometry = Geometry::Plain;
  const char* keyword = nullptr;
};
constexpr WarmupShader WarmupShaders[] = {
    // These must not be compiled only when the player walks into new chunks.
    {"Mobile/TerrainDetail"},
    {"Mobile/WorldLit"},
    {"Mobile/WorldLit", Geometry::Plain, "_ALPHATEST_ON"},
    {"Mobile/Water"},
    {"Mobile/WorldFx"},
    {"Mobile/WorldHidden"},
    {"Mobile/WorldShaderLit"},
    {"Mobile/FogSky"},
    {"Mobile/FogSky", Geometry::Plain, "_OV_CLOUDS"},
    {"Mobile/Motes"},
    {"Mobile/Rain"},
    {"Mobile/Snow"},
    {"Mobile/PackObject"},
    {"Mobile/PackImpostor"},
    {"Mobile/TerrainLayers"},
    {"Mobile/GroundShade", Geometry::Instanced},

    {"Mobile/SourceSkillParticles"},
    {"Mobile/WeaponRadiance"},
    {"Mobile/CombatFeedback"},
    {"Mobile/ActorFade", Geometry::Skinned}};

}  // namespace

void ShaderWarmUp::StepShaderWarmup() {
  if (done) return;
  const auto scope = GamePerformance::Measure("Render.ShaderWarmup");
  if (preloadSkillEffects) preloadSkillEffects();
  // The name is chosen before `queue` is filled, so the step that lists and preloads is logged
  // apart from the steps that warm.
  const auto stall =
      StallStageLog::Begin(queue ? "render.shaderWarmup.step" : "render.shaderWarmup.queue", "sync_elapsed");
  if (!queue) {
    queue = ListVariants();
    WorldTerrainDetail::Preload();
    WorldWaterMaterials::Preload();
    WorldFxMaterials::Preload();
    PreloadSkyPictures();
    ActionIcons::Preload();
    ToolkitSupplyPlaceholder::Preload();
  } else if (queue->Warm(ShaderWarmupVariantsPerFrame)) {
    GamePerformance::Increment("Render.ShaderCollectionsWarmed");
    queue.reset();
    done = true;
  }
}

ShaderWarmup ShaderWarmUp::ListVariants() const {
  ShaderWarmup variants;
  // A software driver compiles its programs again for the real picture, so warming up would be wasted.
  if (Engine::Current().device.facts.gpu.starts_with("llvmpipe")) return variants;
  for (const char* path : WarmupMaterials)
    if (Material* material = resources.MaterialAt(path)) variants.Add(*material, {}, Geometry::Skinned);
  for (const auto& [path, geometry, keyword] : WarmupShaders) {
    Shader* shader = resources.ShaderAt(path);
    // A shader that is absent or lacks the main pass is skipped, so a stale row in the table does
    // no harm.
    if (!shader || !shader->HasPass(MainPass)) continue;
    std::vector<std::string> keywords;
    if (keyword) keywords.push_back(keyword);
    variants.Add(*shader, MainPass, keywords, geometry);
    // A shader that knows the weather keyword is listed twice per row: the row with
    // "_ALPHATEST_ON" gives that keyword alone, then together with "_GLOOM".
    if (!shader->HasKeyword(Gloom)) continue;
    keywords.emplace_back(Gloom);
    variants.Add(*shader, MainPass, keywords, geometry);
  }
  return variants;
}

}  // namespace orvessa
