#pragma once

#include "effects/emitters/effect_meshes.h"
#include "effects/emitters/effect_textures.h"

namespace orvessa {

// The light of one emitter. The sums are over its particles, each times its weight.
struct GlowOffer {
  Vec3 colorSum{}, positionSum{};
  float weight = 0, extent = 0;
  const Texture* texture = nullptr;
  bool brighten = false;
};

// Resources shared by all emitters. Must outlive them.
struct EmitterStock {
  explicit EmitterStock(Clock& clock);

  EffectFiles files;
  EffectMeshes meshes{files};
  EffectTextures textures;
  // Returns null when the shader is missing or not supported by the device.
  Shader* ParticleShader();

  // Both are optional; without them there are no glows.
  std::function<bool()> glowsWanted;
  std::function<void(const GlowOffer&)> reportGlow;
  int emittersMade = 0;

 private:
  std::optional<Ref<Shader>> shader;
};

// Returns null when the shader is missing or not supported by the device.
Shader* SupportedShader(std::string_view path);

}  // namespace orvessa
