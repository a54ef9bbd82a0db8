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

// What all emitters draw with. It outlives them.
struct EmitterStock {
  explicit EmitterStock(Clock& clock);

  EffectFiles files;
  EffectMeshes meshes{files};
  EffectTextures textures;
  // Null when it is missing or the device cannot run it.
  Shader* ParticleShader();

  // Without these two nothing glows.
  std::function<bool()> glowsWanted;
  std::function<void(const GlowOffer&)> reportGlow;
  int emittersMade = 0;

 private:
  std::optional<Ref<Shader>> shader;
};

// Null in the same cases.
Shader* SupportedShader(std::string_view path);

}  // namespace orvessa
