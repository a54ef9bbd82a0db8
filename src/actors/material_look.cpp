/*
 * Reduces a material from one of several shader families to texture, colour, cutoff and culling,
 * and writes all but the culling under one set of names. MaterialLook::Of tries the known property
 * names in order and keeps the defaults where none is declared.
 */
#include "actors/material_look.h"

#include <algorithm>
#include <cmath>

namespace orvessa {
namespace {

const PropertyId BaseMap("_BaseMap"), BaseMapPlace("_BaseMap_ST"), BaseColor("_BaseColor"), Cutoff("_Cutoff");
const PropertyId NativeAlphaTest("_NativeAlphaTest"), NativeAlphaRef("_NativeAlphaRef");

// Each family of shaders has its own names; the first that is there counts.
const PropertyId TextureProperties[] = {PropertyId("baseColorTexture"), BaseMap, PropertyId("_MainTex"),
                                        PropertyId("nativeTexture0")};
const PropertyId ColorProperties[] = {PropertyId("baseColorFactor"), BaseColor, PropertyId("_Color")};
const PropertyId CutoffProperties[] = {PropertyId("alphaCutoff"), Cutoff, NativeAlphaRef};
const PropertyId CullProperties[] = {PropertyId("_CullMode"), PropertyId("_Cull")};

constexpr float LowestCutoff = 0.01f, HighestCutoff = 0.99f;

std::optional<Vec4> FirstValue(const Material& material, std::span<const PropertyId> names) {
  for (const PropertyId name : names) {
    if (material.Uses().Declares(name)) return material.Vector(name);
  }
  return {};
}

}  // namespace

MaterialLook MaterialLook::Of(const Material* material, bool blends) {
  MaterialLook look;
  if (!material || !material->LiveShader()) return look;
  for (const PropertyId name : TextureProperties) {
    // A texture name that is declared but holds no value is passed over, so that a later name can
    // still supply the texture.
    if (!material->Uses().Declares(name) || !material->values.Holds(name)) continue;
    look.texture = material->TextureOf(name);
    // The place belongs to the texture that was found: `_MainTex` leads to `_MainTex_ST`.
    look.scaleAndOffset = FirstValue(*material, {{PropertyId(name.Name() + "_ST")}}).value_or(look.scaleAndOffset);
    break;
  }
  look.color = FirstValue(*material, ColorProperties).value_or(look.color);
  const bool isCutOut = material->Has("_ALPHATEST_ON") || material->Float(NativeAlphaTest) > 0.5f;
  if (isCutOut || (!blends && material->Queue() >= CutOutQueue)) {
    // Values above 1 are divided by 255: 128 becomes about 0.502, and 255 becomes 1 and is then
    // limited to 0.99. Without a cutoff property 0.5 is used.
    const float value = FirstValue(*material, CutoffProperties).value_or(Vec4(0.5f)).x;
    look.cutoff = std::clamp(value > 1 ? value / 255 : value, LowestCutoff, HighestCutoff);
  }
  // The number is rounded and kept within 0 to 2.
  if (const auto cull = FirstValue(*material, CullProperties))
    look.cull = int(std::clamp(std::rint(cull->x), 0.f, 2.f));
  return look;
}

void MaterialLook::WriteTo(Values& values) const {
  if (texture) values.Set(BaseMap, texture);
  values.Set(BaseMapPlace, scaleAndOffset);
  values.Set(BaseColor, Vec4(Vec3(color), 1));
  values.Set(Cutoff, cutoff.value_or(0));
}

}  // namespace orvessa
