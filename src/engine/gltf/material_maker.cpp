/*
 * Builds a material from the surface values of a document: it chooses a shader, copies the factors
 * and then adjusts the render state for cut-out or blended surfaces. Make calls the virtual
 * FindShader, so a subclass can exchange the shaders alone and keep the rest. Textures are not set
 * here.
 */
#include "engine/gltf/material_maker.h"

#include "engine/engine.h"
#include "engine/gltf/names.h"
#include "engine/resources.h"
#include "runtime/text_numbers.h"

namespace engine::gltf {
namespace {

// Culling and blending codes of `.shader` files.
constexpr int CullNone = 0, CullBack = 2, SourceAlpha = 5, OneMinusSourceAlpha = 10;

std::string_view ShaderOf(const Document::Material& source) {
  if (source.unlit) return names::UnlitShader;
  if (source.isSpecularGlossiness) return names::SpecularGlossinessShader;
  return source.clearcoat > 0 ? names::ClearcoatShader : names::MetallicRoughnessShader;
}

// Sets all factors whichever shader was chosen.
void SetSurface(const Document::Material& source, Values& values) {
  values.Set(names::BaseColorFactor, source.baseColor);
  values.Set(names::MetallicFactor, source.metallic);
  values.Set(names::RoughnessFactor, source.roughness);
  values.Set(names::EmissiveFactor, Vec4(source.emission, 1));
  values.Set(names::AlphaCutoff, source.cutoff);
  values.Set(names::NormalScale, source.normalScale);
  values.Set(names::OcclusionStrength, source.occlusionStrength);
  values.Set(names::SpecularFactor, source.specular);
  values.Set(names::ClearcoatFactor, source.clearcoat);
  values.Set(names::ClearcoatRoughnessFactor, source.clearcoatRoughness);
  values.Set(names::Cull, source.doubleSided ? CullNone : CullBack);
}

void CutOut(Material& material) {
  material.Switch(names::AlphaTest, true);
  material.SetQueue(CutOutQueue);
  material.SetTag("RenderType", "TransparentCutout");
}

// With alpha 0.25 the result is 0.25 of the surface plus 0.75 of what is behind it. Depth is not
// written, so that the surface does not hide what is drawn behind it later.
void Blend(Material& material) {
  material.Switch(names::Transparent, true);
  material.SetQueue(BlendedQueue);
  material.SetTag("RenderType", "Transparent");
  material.SetPass(ShadowCasterPass, false);
  material.values.Set(names::SrcBlend, SourceAlpha);
  material.values.Set(names::DstBlend, OneMinusSourceAlpha);
  material.values.Set(names::ZWrite, 0);
}

}  // namespace

Owned<Material> MaterialMaker::Make(const Document& document, int index) {
  const Document::Material standard{.name = "Standard"};
  // `standard` has to be a local that outlives this reference. An index out of range makes at()
  // throw.
  const Document::Material& source = index == None ? standard : document.materials.at(index);
  Owned<Material> material = Material::Create(FindShader(ShaderOf(source)), source.name);
  SetSurface(source, material->values);
  if (source.alphaMode == Document::Material::CutOut) CutOut(*material);
  if (source.alphaMode == Document::Material::Blended) Blend(*material);
  return material;
}

Shader& MaterialMaker::FindShader(std::string_view name) {
  Resources& resources = Engine::Current().resources;
  Shader* shader = resources.ShaderAt(name);
  if (!shader) shader = resources.ShaderAt(names::MetallicRoughnessShader);
  if (!shader) throw NotFoundError(Concat("There is no shader ", names::MetallicRoughnessShader));
  return *shader;
}

}  // namespace engine::gltf
