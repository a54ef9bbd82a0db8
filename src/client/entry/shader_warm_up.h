#pragma once

#include <functional>
#include <optional>

#include "engine/render/shader_warmup.h"
#include "settings/base.h"

namespace engine {
class Resources;
}

namespace orvessa {

// Uses the first loading screen to prepare the shaders of the terrain, of fading bodies and of effects, so that neither
// the first walk nor the first fight stutters. If the screen ends too soon, the next one continues.
class ShaderWarmUp {
 public:
  static constexpr int ShaderWarmupVariantsPerFrame = 4;

  explicit ShaderWarmUp(Resources& resources) : resources(resources) {}

  // Called in every step. May be empty.
  std::function<void()> preloadSkillEffects;

  // Call in every frame in which a world is being prepared.
  void StepShaderWarmup();

 private:
  ShaderWarmup ListVariants() const;

  Resources& resources;
  std::optional<ShaderWarmup> queue;
  bool done = false;
};

}  // namespace orvessa
