/*
 * Looks up shaders that the device supports and keeps the result for the particle shader, even a
 * null one, so that its search runs only once.
 */
#include "effects/emitters/emitter_stock.h"

#include "engine/engine.h"
#include "engine/resources.h"

namespace orvessa {

EmitterStock::EmitterStock(Clock& clock) : textures(files, clock) {}

Shader* EmitterStock::ParticleShader() {
  if (!shader) shader = SupportedShader("Mobile/SourceSkillParticles");
  return shader->Get();
}

Shader* SupportedShader(std::string_view path) {
  Shader* shader = Engine::Current().resources.ShaderAt(path);
  return shader && shader->IsSupported() ? shader : nullptr;
}

}  // namespace orvessa
