/*
 * Gives the material passes shared steps for reading a look, fetching shaders and pictures from
 * the current engine, and setting the state of a cut-out or blended material. A pass takes the
 * BaseLook first, then calls Convert, then PutOn, because Of reads the look through the shader
 * that the material has at that moment.
 */
#include "world/materials/world_shaders.h"

#include "engine/engine.h"
#include "engine/gltf/names.h"
#include "engine/resources.h"
#include "runtime/log.h"

namespace orvessa::shading {

BaseLook BaseLook::Of(const Material& material) {
  const gltf::names::TextureSlot& slot = gltf::names::BaseColorTexture;
  if (!Declares(material, slot.texture)) return {};
  return {material.values.TextureOf(slot.texture), material.Vector(slot.scaleAndOffset),
          material.Vector(gltf::names::BaseColorFactor)};
}

void BaseLook::PutOn(Material& material) const {
  material.values.Set(BaseMap, texture);
  material.values.Set(BaseMapPlace, place);
  material.values.Set(BaseColor, tint);
}

Shader* UsableShader(std::string_view path) {
  Shader* shader = Engine::Current().resources.ShaderAt(path);
  return shader && shader->IsSupported() ? shader : nullptr;
}

Texture* BuiltInPicture(std::string_view path, const PictureOptions& options) {
  return Engine::Current().resources.Picture(path, options);
}

void PrepareBuiltInPicture(std::string path, const PictureOptions& options) {
  Engine::Current().resources.PreparePicture(std::move(path), options).Detach();
}

void WarnOnce(std::string_view warning) {
  // The resource store remembers what was logged: the loader runs when this key is not loaded yet,
  // and the empty object it returns marks the text as done.
  Engine::Current().resources.Load<Object>(Concat("warning:", warning), [&] {
    LogWarning(warning);
    return Owned<Object>();
  });
}

bool Declares(const Material& material, PropertyId property) {
  return material.LiveShader() && material.Uses().Declares(property);
}

void Convert(Material& material, Shader& shader) {
  material.Use(shader);
  for (const std::string& keyword : material.Keywords()) material.Switch(keyword, false);
}

void MakeCutOut(Material& material, float cutoff) {
  material.Switch(AlphaTest, true);
  material.values.Set(Cutoff, cutoff);
  material.SetTag(RenderType, std::string(CutOutType));
  material.SetQueue(CutOutQueue);
}

void MakeBlended(Material& material) {
  // The result is source * alpha + background * (1 - alpha): at alpha 0.25, a quarter of the
  // surface over three quarters of what lies behind.
  constexpr int SourceAlpha = 5, OneMinusSourceAlpha = 10;
  material.values.Set(SrcBlend, SourceAlpha);
  material.values.Set(DstBlend, OneMinusSourceAlpha);
  material.values.Set(ZWrite, 0);
  material.SetTag(RenderType, std::string(BlendedType));
  material.SetQueue(BlendedQueue);
  material.SetPass(ShadowCasterPass, false);
}

}  // namespace orvessa::shading
