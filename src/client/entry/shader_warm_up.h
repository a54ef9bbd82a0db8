#pragma once

#include <functional>
#include <optional>

#include "engine/render/shader_warmup.h"
#include "settings/base.h"

namespace engine {
class Resources;
}

namespace orvessa {

// Uses the first loading screen to get the shaders of the land, of fading bodies and of effects ready, so that neither
// the first walk nor the first fight stutters. A screen that ends too soon leaves the rest to the next.
class ShaderWarmUp {
 public:
  static constexpr int ShaderWarmupVariantsPerFrame = 4;

  explicit ShaderWarmUp(Resources& resources) : resources(resources) {}

  // Asked in every step. May be empty.
  std::function<void()> preloadSkillEffects;

  // In every frame in which a world is being prepared.
  void StepShaderWarmup();

 private:
  ShaderWarmup ListVariants() const;

  Resources& resources;
  std::optional<ShaderWarmup> queue;
  bool done = false;
};

}  // namespace orvessa
