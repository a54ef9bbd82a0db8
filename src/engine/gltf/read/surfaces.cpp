/*
 * Fills a Document with the images, textures and materials that the JSON describes, without
 * touching any pixels. ReadSurfaces goes from images to textures to materials, because each refers
 * to the one before and its indices are checked against the counts read so far. A missing object
 * can be asked like an empty one and gives the defaults, so the readers reach into nested
 * extensions without testing every level.
 */
#include "engine/gltf/read/surfaces.h"

#include <cmath>

namespace engine::gltf {
namespace {

// The format takes these numbers from OpenGL.
constexpr std::uint64_t Nearest = 9728, NearestBetweenLevels = 9986, LinearBetweenLevels = 9987;
constexpr std::uint64_t Repeated = 10497, Clamped = 33071, Mirrored = 33648;

// A missing code and an unknown one both give Repeat.
Wrap ReadWrap(const JsonObject& sampler, std::string_view member) {
  const std::uint64_t code = sampler.Size(member, Repeated);
  return code == Clamped ? Wrap::Clamp : code == Mirrored ? Wrap::Mirror : Wrap::Repeat;
}

// The engine has one filter where the file has two. A magFilter of Nearest decides alone and gives
// Point, even with a minFilter of 9987. Otherwise a minFilter that blends between levels gives
// Trilinear, and the rest, including none at all, gives Bilinear.
Sampling ReadSampling(const JsonObject& sampler) {
  const std::uint64_t far = sampler.Size("minFilter", 0);
  const Filter smooth =
      far == NearestBetweenLevels || far == LinearBetweenLevels ? Filter::Trilinear : Filter::Bilinear;
  return {sampler.Size("magFilter", 0) == Nearest ? Filter::Point : smooth, ReadWrap(sampler, "wrapS"),
          ReadWrap(sampler, "wrapT")};
}

// Describes how a material uses a texture; without the JSON object it is a default Use. The new
// offset is the place where the bottom left corner lands. Without a transform that is (0, 1 - 0 -
// 1), so (0, 0). With a scale of 0.5 and no turn it is (0, 0.5), and with a quarter turn at scale
// 1 it is (1, 1). The angle changes from radians to degrees.
Document::Use ReadUse(const JsonObject& json, std::size_t textures) {
  if (!json.Exists()) return {};
  const JsonObject extensions = json.Object("extensions"), transform = extensions.Object("KHR_texture_transform");
  // A set named in the transform replaces the one beside the texture index. If the chosen object
  // names none, the result is None, which becomes set 0 below.
  const int uvSet = (transform.Has("texCoord") ? transform : json).Index("texCoord", UvSetCount);
  const Vec2 scale = ReadVector(transform, "scale", Vec2(1)), offset = ReadVector(transform, "offset", Vec2(0));
  const float angle = transform.Float("rotation", 0);
  // The file scales and turns about the top left corner, the engine about the bottom left one.
  return {.texture = json.RequiredIndex("index", textures),
          .uvSet = std::max(uvSet, 0),
          .scale = scale,
          .offset = {offset.x + std::sin(angle) * scale.y, 1 - offset.y - std::cos(angle) * scale.y},
          .rotation = glm::degrees(angle)};
}

// A material without a mode is opaque, and an unknown mode is an error rather than a fallback.
int ReadAlphaMode(const JsonObject& json) {
  const std::string mode = json.Text("alphaMode", "OPAQUE");
  if (mode == "OPAQUE") return Document::Material::Opaque;
  if (mode == "MASK") return Document::Material::CutOut;
  if (mode == "BLEND") return Document::Material::Blended;
  json.Fail("has an unknown alpha mode");
}

// Needs a material that already holds its core values, because it scales the emission and may
// replace the base color.
void ReadExtensions(const JsonObject& extensions, std::size_t textures, Document::Material& material) {
  material.unlit = extensions.Has("KHR_materials_unlit");
  // An emission of (1, 0.5, 0) with a strength of 4 becomes (4, 2, 0), so values above 1 are
  // possible from here on.
  material.emission *= extensions.Object("KHR_materials_emissive_strength").Float("emissiveStrength", 1);
  const JsonObject coat = extensions.Object("KHR_materials_clearcoat");
  material.clearcoat = coat.Float("clearcoatFactor", 0);
  material.clearcoatRoughness = coat.Float("clearcoatRoughnessFactor", 0);

  const JsonObject older = extensions.Object("KHR_materials_pbrSpecularGlossiness");
  // Unlit wins over specular and glossiness: such a material keeps the base color and texture of
  // its metallic-roughness part.
  if (!older.Exists() || material.unlit) return;
  material.isSpecularGlossiness = true;
  // From here the older model replaces the base color and its texture, even where it leaves them
  // out: they then fall back to white and to no texture, not to the values read before.
  material.baseColor = ReadVector(older, "diffuseFactor", Vec4(1));
  material.base = ReadUse(older.Object("diffuseTexture"), textures);
  // The glossiness follows the three numbers of the specular color.
  material.specular = {ReadVector(older, "specularFactor", Vec3(1)), older.Float("glossinessFactor", 1)};
  material.specularGlossiness = ReadUse(older.Object("specularGlossinessTexture"), textures);
  // Drops the texture of the other model, which may be present in the same material as a fallback.
  material.metallicRoughness = {};
}

Document::Material ReadMaterial(const JsonObject& json, std::size_t textures) {
  const JsonObject surface = json.Object("pbrMetallicRoughness");
  // These two are named because their objects hold a number, scale or strength, beside the texture
  // index.
  const JsonObject normal = json.Object("normalTexture"), occlusion = json.Object("occlusionTexture");
  Document::Material material{.name = json.Text("name"),
                              .extras = json.Json("extras"),
                              .baseColor = ReadVector(surface, "baseColorFactor", Vec4(1)),
                              .emission = ReadVector(json, "emissiveFactor", Vec3(0)),
                              .metallic = surface.Float("metallicFactor", 1),
                              .roughness = surface.Float("roughnessFactor", 1),
                              .cutoff = json.Float("alphaCutoff", 0.5f),
                              .alphaMode = ReadAlphaMode(json),
                              .doubleSided = json.Flag("doubleSided"),
                              .base = ReadUse(surface.Object("baseColorTexture"), textures),
                              .metallicRoughness = ReadUse(surface.Object("metallicRoughnessTexture"), textures),
                              .normal = ReadUse(normal, textures),
                              .occlusion = ReadUse(occlusion, textures),
                              .emissive = ReadUse(json.Object("emissiveTexture"), textures),
                              .normalScale = normal.Float("scale", 1),
                              .occlusionStrength = occlusion.Float("strength", 1)};
  // Comes last, since it changes values that are set above.
  ReadExtensions(json.Object("extensions"), textures, material);
  return material;
}

}  // namespace

void ReadSurfaces(const JsonObject& root, std::size_t bufferViews, Document& document) {
  for (const JsonObject& image : root.Objects("images"))
    document.images.push_back(
        {image.Text("name"), image.Text("uri"), image.Text("mimeType"), image.Index("bufferView", bufferViews)});
  // Read once before the loop, because textures refer to samplers by index and may share them.
  const std::vector<JsonObject> samplers = root.Objects("samplers");
  for (const JsonObject& texture : root.Objects("textures")) {
    const int sampler = texture.Index("sampler", samplers.size());
    // Both lists get one entry for each texture, so the index of a texture fits either. The image
    // is None when the texture names no source.
    document.textureImages.push_back(texture.Index("source", document.images.size()));
    document.textureSamplings.push_back(sampler == None ? UsualSampling : ReadSampling(samplers[sampler]));
  }
  for (const JsonObject& material : root.Objects("materials"))
    document.materials.push_back(ReadMaterial(material, document.textureImages.size()));
}

}  // namespace engine::gltf
