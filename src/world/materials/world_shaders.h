#pragma once

#include <optional>
#include <string_view>

#include "engine/render/material.h"
#include "settings/base.h"

// What the world's shaders and the passes that set them up have in common.
namespace orvessa::shading {

inline const PropertyId BaseMap("_BaseMap"), BaseMapPlace("_BaseMap_ST"), BaseColor("_BaseColor"), Cutoff("_Cutoff"),
    Cull("_Cull"), SrcBlend("_SrcBlend"), DstBlend("_DstBlend"), ZWrite("_ZWrite"), DepthPush("_DepthPush"),
    BaseArray("_BaseArray"), BaseSlice("_BaseSlice"), EmissionArray("_EmissionArray"), EmissionSlice("_EmissionSlice"),
    EmissionColor("_EmissionColor");

inline constexpr std::string_view AlphaTest = "_ALPHATEST_ON", Foliage = "_FOLIAGE";
inline constexpr std::string_view RenderType = "RenderType", OpaqueType = "Opaque", CutOutType = "TransparentCutout",
                                  BlendedType = "Transparent";
inline constexpr int CullNone = 0, CullBack = 2;

// Scales and offsets of a texture. Those of a pack lie upside down.
inline constexpr Vec4 AsItLies{1, 1, 0, 0}, UpsideDown{1, -1, 0, 1};
inline constexpr PictureOptions Tiled{.sampling = {Filter::Trilinear, Wrap::Repeat, Wrap::Repeat}};
inline constexpr PictureOptions TiledData{.linear = true, .sampling = Tiled.sampling};

// What a material's colour comes from.
struct BaseLook {
  // Of a material that the importer made; white and without a texture for any other.
  static BaseLook Of(const Material& material);
  void PutOn(Material& material) const;

  Ref<Texture> texture;
  Vec4 place = AsItLies;
  Vec4 tint{1};  // linear light
};

// Null when it is missing, or does not work on this device.
Shader* UsableShader(std::string_view path);
Texture* BuiltInPicture(std::string_view path, const PictureOptions& options = Tiled);
// So that BuiltInPicture has it at once when it is needed.
void PrepareBuiltInPicture(std::string path, const PictureOptions& options = Tiled);
// The same words are logged once in the life of an engine.
void WarnOnce(std::string_view warning);

bool Declares(const Material& material, PropertyId property);
// Another shader, with no keyword on.
void Convert(Material& material, Shader& shader);
void MakeCutOut(Material& material, float cutoff);
void MakeBlended(Material& material);

}  // namespace orvessa::shading
