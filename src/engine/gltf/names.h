#pragma once

#include <string>
#include <string_view>

#include "engine/render/values.h"

// The importer's shaders with their values and keywords. No other shader declares `baseColorTexture`: that is how the
// importer's materials are told from others.
namespace engine::gltf::names {

constexpr std::string_view MetallicRoughnessShader = "gltf/MetallicRoughness";
constexpr std::string_view UnlitShader = "gltf/Unlit";
constexpr std::string_view SpecularGlossinessShader = "gltf/SpecularGlossiness";
constexpr std::string_view ClearcoatShader = "gltf/Clearcoat";

constexpr std::string_view AlphaTest = "_ALPHATEST_ON";
constexpr std::string_view Transparent = "_SURFACE_TYPE_TRANSPARENT";
/// Keyword that lets textures be scaled, shifted and rotated.
constexpr std::string_view TextureTransform = "_TEXTURE_TRANSFORM";
/// The textures besides the base colour are sampled only with their keywords.
constexpr std::string_view SurfaceMap = "_SURFACE_MAP", NormalMap = "_NORMAL_MAP", OcclusionMap = "_OCCLUSION_MAP",
                           EmissiveMap = "_EMISSIVE_MAP";

/// The property of a texture, with those of its transform.
struct TextureSlot {
  explicit TextureSlot(const std::string& name)
      : texture(name), scaleAndOffset(name + "_ST"), rotation(name + "_Rotation"), uvSet(name + "_Set") {}

  PropertyId texture, scaleAndOffset;
  PropertyId rotation;  // degrees
  PropertyId uvSet;     // 0 to 3
};

inline const TextureSlot BaseColorTexture("baseColorTexture");
inline const TextureSlot MetallicRoughnessTexture("metallicRoughnessTexture");
inline const TextureSlot SpecularGlossinessTexture("specularGlossinessTexture");
inline const TextureSlot NormalTexture("normalTexture");
inline const TextureSlot OcclusionTexture("occlusionTexture");
inline const TextureSlot EmissiveTexture("emissiveTexture");

inline const PropertyId BaseColorFactor("baseColorFactor");
inline const PropertyId MetallicFactor("metallicFactor");
inline const PropertyId RoughnessFactor("roughnessFactor");
inline const PropertyId EmissiveFactor("emissiveFactor");
inline const PropertyId AlphaCutoff("alphaCutoff");
inline const PropertyId NormalScale("normalScale");
inline const PropertyId OcclusionStrength("occlusionStrength");
inline const PropertyId SpecularFactor("specularFactor");  // its fourth number is the glossiness
inline const PropertyId ClearcoatFactor("clearcoatFactor");
inline const PropertyId ClearcoatRoughnessFactor("clearcoatRoughnessFactor");
inline const PropertyId Cull("_Cull");
inline const PropertyId SrcBlend("_SrcBlend");
inline const PropertyId DstBlend("_DstBlend");
inline const PropertyId ZWrite("_ZWrite");

}  // namespace engine::gltf::names
