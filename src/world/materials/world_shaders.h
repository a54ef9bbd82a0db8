#pragma once

#include <optional>
#include <string_view>

#include "engine/render/material.h"
#include "settings/base.h"

// Names and helpers shared by the world's shaders and the passes that configure them.
namespace orvessa::shading {

inline const PropertyId BaseMap("_BaseMap"), BaseMapPlace("_BaseMap_ST"), BaseColor("_BaseColor"), Cutoff("_Cutoff"),
    Cull("_Cull"), SrcBlend("_SrcBlend"), DstBlend("_DstBlend"), ZWrite("_ZWrite"), DepthPush("_DepthPush"),
    BaseArray("_BaseArray"), BaseSlice("_BaseSlice"), EmissionArray("_EmissionArray"), EmissionSlice("_EmissionSlice"),
    EmissionColor("_EmissionColor");

inline constexpr std::string_view AlphaTest = "_ALPHATEST_ON", Foliage = "_FOLIAGE";
inline constexpr std::string_view RenderType = "RenderType", OpaqueType = "Opaque", CutOutType = "TransparentCutout",
                                  BlendedType = "Transparent";
inline constexpr int CullNone = 0, CullBack = 2;

// Scale and offset of a texture. Textures of a pack are upside down.
inline constexpr Vec4 AsItLies{1, 1, 0, 0}, UpsideDown{1, -1, 0, 1};
inline constexpr PictureOptions Tiled{.sampling = {Filter::Trilinear, Wrap::Repeat, Wrap::Repeat}};
inline constexpr PictureOptions TiledData{.linear = true, .sampling = Tiled.sampling};

// Texture and tint that a material takes its colour from.
struct BaseLook {
  // Reads them from a material that the importer made; white and without a texture for any other.
  static BaseLook Of(const Material& material);
  void PutOn(Material& material) const;

  Ref<Texture> texture;
  Vec4 place = AsItLies;
  Vec4 tint{1};  // linear light
};

// Null when it is missing, or does not work on this device.
Shader* UsableShader(std::string_view path);
Texture* BuiltInPicture(std::string_view path, const PictureOptions& options = Tiled);
// Loads the picture in advance, so that BuiltInPicture returns it without a delay.
void PrepareBuiltInPicture(std::string path, const PictureOptions& options = Tiled);
// Logs the same text only once during the life of an engine.
void WarnOnce(std::string_view warning);

bool Declares(const Material& material, PropertyId property);
// Switches the material to another shader, with no keyword on.
void Convert(Material& material, Shader& shader);
void MakeCutOut(Material& material, float cutoff);
void MakeBlended(Material& material);

}  // namespace orvessa::shading
