#include "client/entry/shader_warm_up.h"

#include "engine/resources.h"
#include "measure/game_performance.h"
#include "measure/stall_stage_log.h"

namespace orvessa {
namespace {

constexpr const char* WarmupMaterials[] = {"LegacyActorAlpha/DepthBlend", "LegacyActorAlpha/DepthBlendTransform",
                                           "LegacyActorAlpha/DepthBlendTransformEmissive"};
constexpr struct {
  const char* path;
  Geometry geometry;
} WarmupEffectShaders[] = {{"Mobile/SourceSkillParticles", Geometry::Plain},
                           {"Mobile/WeaponRadiance", Geometry::Plain},
                           {"Mobile/CombatFeedback", Geometry::Plain},
                           {"Mobile/ActorFade", Geometry::Skinned}};

}  // namespace

void ShaderWarmUp::StepShaderWarmup() {
  if (done) return;
  const auto scope = GamePerformance::Measure("Render.ShaderWarmup");
  if (preloadSkillEffects) preloadSkillEffects();
  const auto stall =
      StallStageLog::Begin(queue ? "render.shaderWarmup.step" : "render.shaderWarmup.queue", "sync_elapsed");
  if (!queue) {
    queue = ListVariants();
  } else if (queue->Warm(ShaderWarmupVariantsPerFrame)) {
    GamePerformance::Increment("Render.ShaderCollectionsWarmed");
    queue.reset();
    done = true;
  }
}

ShaderWarmup ShaderWarmUp::ListVariants() const {
  ShaderWarmup variants;
  for (const char* path : WarmupMaterials)
    if (Material* material = resources.MaterialAt(path)) variants.Add(*material, {}, Geometry::Skinned);
  for (const auto& [path, geometry] : WarmupEffectShaders)
    if (Shader* shader = resources.ShaderAt(path); shader && shader->HasPass(MainPass))
      variants.Add(*shader, MainPass, {}, geometry);
  return variants;
}

}  // namespace orvessa
