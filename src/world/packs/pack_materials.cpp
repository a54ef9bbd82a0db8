/*
 * Uploads a pack's texture arrays and builds the materials that sample them, in small steps on the
 * main thread; a worker computes the mip levels of the terrain weights. The arrays must be
 * complete before the materials, because texture slots refer to them by index. Object and terrain
 * materials are kept in the order of the pack's tables, and For uses the pack's numbers to pick
 * from them. Textures and materials made here pass through Keep, which hands ownership to the
 * caller's `resources`, so the members hold mere references.
 */
#include "world/packs/pack_materials.h"

#include "engine/device/device.h"
#include "engine/engine.h"
#include "engine/render/texture_allocation.h"
#include "measure/perf_flags.h"
#include "runtime/log.h"
#include "world/ground/tree_names.h"
#include "world/materials/world_fx_materials.h"
#include "world/materials/world_material_fixes.h"
#include "world/materials/world_water_materials.h"
#include "world/packs/pack_loading_frame.h"

namespace orvessa {
namespace {

using Pack = RegionPackData;

constexpr std::string_view ObjectShader = "Mobile/PackObject";
constexpr Sampling ColorSampling{Filter::Trilinear, Wrap::Repeat, Wrap::Repeat, 4};
constexpr int PackedChannels = 4;

const PropertyId LayerDiffuse("_LayerDiffuse"), LayerWeights("_LayerWeights"), LayerCount("_LayerCount"),
    TerrainGrid("_TerrainGrid"), TerrainGrid2("_TerrainGrid2"), LayerU("_LayerU"), LayerV("_LayerV"),
    LayerSlice("_LayerSlice");

// The format is checked along with the shader because BuildArray creates its textures as ASTC 6x6,
// for objects and terrain alike.
Shader& RequireShader(std::string_view path, const char* complaint) {
  Shader* shader = shading::UsableShader(path);
  if (!shader || !Engine::Current().device.facts.textures.contains(TextureFormat::Astc6x6))
    throw NotSupportedError(complaint);
  return *shader;
}

Shader& RequireObjectShader() {
  return RequireShader(ObjectShader, "Region-pack objects are not supported on this device");
}

// Returns the mip levels of one slice of a terrain's weights, which combines `channels` slices of the file. For a
// worker.
std::vector<Bytes> WeightLevels(const Pack& pack, const Pack::TerrainEntry& terrain, std::size_t slice,
                                std::size_t channels) {
  // The file stores the weights as one-byte slices, one after another; this interleaves `channels`
  // of them. With 6 slices in the file and 4 channels, slice 1 takes the file's slices 4 and 5,
  // and its last two channels stay as the buffer was created.
  std::size_t width = terrain.weightWidth, height = terrain.weightHeight;
  std::vector<Bytes> levels{Bytes(width * height * channels)};
  for (std::size_t channel = 0; channel < channels && slice * channels + channel < terrain.weightSlices; ++channel) {
    const Byte* source = &pack.data[terrain.weightOffset + (slice * channels + channel) * width * height];
    for (std::size_t texel = 0; texel < width * height; ++texel) levels[0][texel * channels + channel] = source[texel];
  }
  // Each level averages blocks of 2x2 texels until the size is 1x1; adding 2 rounds to the
  // nearest, so 1, 2, 2, 2 gives 9 / 4 = 2.
  while (width > 1 || height > 1) {
    // These offsets belong to the larger level, so they are taken before its size is halved. Once
    // a side is 1 its offset is 0, and the same texel counts twice instead of one beyond the edge
    // being read.
    const std::size_t right = width > 1 ? channels : 0, below = height > 1 ? width * channels : 0,
                      row = width * channels;
    width = std::max<std::size_t>(1, width / 2);
    height = std::max<std::size_t>(1, height / 2);
    Bytes half(width * height * channels);
    for (std::size_t y = 0, at = 0; y < height; ++y) {
      for (std::size_t x = 0; x < width; ++x) {
        const Byte* from = &levels.back()[2 * y * row + 2 * x * channels];
        for (std::size_t c = 0; c < channels; ++c, ++from)
          half[at++] = Byte((from[0] + from[right] + from[below] + from[right + below] + 2) / 4);
      }
    }
    levels.push_back(std::move(half));
  }
  return levels;
}

// Sets everything that the terrain shader gets besides its textures; see Mobile/TerrainLayers for the meaning.
void SetLayers(Values& values, const Pack::TerrainEntry& terrain, bool packed) {
  // The arrays have a fixed size and LayerCount tells how much of them is used, so a terrain must
  // not have more than MaximumTerrainLayers layers.
  std::array<Vec4, Pack::MaximumTerrainLayers> u{}, v{}, slices{};
  for (std::size_t i = 0; i < terrain.layers.size(); ++i) {
    const Pack::TerrainLayer& layer = terrain.layers[i];
    // Packed, file slice 6 becomes texture slice 1, channel 2. A layer without weights has a
    // negative slice and keeps a divisor of 1, so -1 stays -1; divided by 4 it would turn into
    // slice 0.
    const int weight = layer.weightSlice, channels = packed && weight >= 0 ? PackedChannels : 1;
    u[i] = Vec4(layer.u, 0);
    v[i] = Vec4(layer.v, 0);
    slices[i] = Vec4(layer.diffuseSlice, weight / channels, layer.mode, weight % channels);
  }
  values.Set(LayerCount, int(terrain.layers.size()));
  values.Set(TerrainGrid, terrain.grid);
  values.Set(TerrainGrid2, terrain.grid2);
  values.Set(LayerU, u);
  values.Set(LayerV, v);
  values.Set(LayerSlice, slices);
}

// Water and effect materials do not count as untextured even without textures, because
// BuildObjectMaterial gives them a look by name and Replacement must not hide it.
bool Untextured(const Pack::MaterialEntry& entry) {
  return !entry.base.IsSet() && !entry.emissive.IsSet() && !WorldWaterMaterials::IsSurface(entry.name) &&
         !WorldFxMaterials::MatchesPack(entry.name);
}

}  // namespace

void PackMaterials::RequireSupport() { RequireObjectShader(); }

PackMaterials::PackMaterials(std::shared_ptr<const RegionPackData> pack, std::vector<Owned<Object>>& resources,
                             CancelToken token)
    : pack(std::move(pack)), resources(resources), token(std::move(token)) {}

template <class T>
T& PackMaterials::Keep(Owned<T> made) {
  // The reference is taken before the owner moves into the list. It stays valid as the list grows,
  // since that moves the owners and not the objects.
  T& kept = *made;
  resources.emplace_back(std::move(made));
  return kept;
}

// Uploads in stripes: a driver without native ASTC support decompresses every block inside the call.
Task<> PackMaterials::UploadLevel(Ref<Texture> texture, ByteSpan bytes, int level, int slice) {
  const TextureFormat format = texture->Options().format;
  const std::size_t stripeBytes = IsCompressed(format) ? 8 << 10 : 256 << 10;
  // The size of one row of texels, or one row of blocks in a compressed format. A level 1024 wide
  // in ASTC 6x6 has 171 blocks of 16 bytes in a row, 2736 bytes.
  const std::size_t rowBytes = PictureBytes(format, std::max(1, texture->Width() >> level), 1);
  // Whole rows only, and at least one: for rows of 2736 bytes a stripe of 8 KiB holds 2, so the
  // step is 5472 bytes and the uploads start at block rows 0, 2, 4 and so on.
  const std::size_t step = std::max<std::size_t>(1, stripeBytes / rowBytes) * rowBytes;
  // The waits in this loop can last for many frames, so the caller must keep the memory behind
  // `bytes` alive until the task ends.
  for (std::size_t at = 0; at < bytes.size(); at += step) {
    co_await PackLoadingFrame::Turn(token);
    texture->Upload(bytes.subspan(at, std::min(step, bytes.size() - at)), level, slice, int(at / rowBytes));
  }
}

Task<Ref<Texture>> PackMaterials::BuildArray(std::string name, Pack::ArrayEntry entry) {
  co_await PackLoadingFrame::Turn(token);
  Sampling sampling = ColorSampling;
  if (entry.mips == 1) sampling.anisotropy = 0;  // useless without mips, and expensive
  const TextureOptions options{std::move(name),   TextureFormat::Astc6x6, int(entry.width), int(entry.height),
                               int(entry.slices), int(entry.mips),        entry.linear,     sampling};
  // Handed to `resources` before the first upload, so a cancellation between stripes does not lose
  // the texture.
  const Ref<Texture> texture = Keep(co_await AllocateTexture(options).Until(token));
  // Runs through the file without a restart: the mips of slice 0, largest first, then those of
  // slice 1. With two mips of 64 and 16 bytes, slice 1 begins 80 bytes in.
  std::size_t offset = entry.offset;
  for (int slice = 0; slice < int(entry.slices); ++slice) {
    for (int mip = 0; mip < int(entry.mips); offset += entry.MipBytes(mip++))
      co_await UploadLevel(texture, ByteSpan(pack->data).subspan(offset, entry.MipBytes(mip)), mip, slice);
  }
  co_return texture;
}

Task<> PackMaterials::BuildTextureArrays() {
  // One after another, so that an array's index here equals its index in the pack, which texture
  // slots refer to.
  for (const Pack::ArrayEntry& entry : pack->arrays)
    arrays.push_back(co_await BuildArray(Concat("Region objects ", entry.width, "x", entry.height), entry));
}

Task<> PackMaterials::BuildMaterials() {
  co_await PackLoadingFrame::Turn(token);
  // Looked up before the object materials, which depend on it. If it is not usable, impostor
  // entries become ordinary object materials and DrawsImpostors returns false.
  impostorShader = shading::UsableShader("Mobile/PackImpostor");
  for (std::size_t index = 0; index < pack->materials.size(); ++index) {
    co_await PackLoadingFrame::Turn(token);
    objectMaterials.push_back(BuildObjectMaterial(index));
  }
  for (std::size_t index = 0; index < pack->terrains.size(); ++index) co_await BuildTerrainMaterial(index);
}

// An unset slot is passed to the shader as slice -1, because 0 is a real slice.
void PackMaterials::SetSlot(Material& material, PropertyId array, PropertyId slice, Pack::TextureSlot slot) const {
  if (slot.IsSet()) material.values.Set(array, arrays[slot.array]);
  material.values.Set(slice, slot.IsSet() ? slot.slice : -1);
}

Material& PackMaterials::BuildObjectMaterial(std::size_t index) {
  using namespace shading;
  const Pack::MaterialEntry& entry = pack->materials[index];
  const bool impostor = impostorShader && entry.name.ends_with(ImpostorSuffix);
  // With the flag off or an empty name, the material is named by its index, such as "Region object
  // 12".
  const bool named = PerfFlags::packMaterialNames && !entry.name.empty();
  Material& material =
      Keep(impostor ? Material::Create(*impostorShader, Concat("Region impostor ", index))
                    : Material::Create(RequireObjectShader(), named ? entry.name : Concat("Region object ", index)));
  SetSlot(material, BaseArray, BaseSlice, entry.base);
  material.values.Set(Cutoff, entry.cutoff);
  // An impostor needs no more than its base texture and cutoff, so the color, emission, culling
  // and name-based steps are skipped.
  if (impostor) {
    material.SetQueue(CutOutQueue);
    return material;
  }

  material.values.Set(BaseColor, entry.baseColor);
  SetSlot(material, EmissionArray, EmissionSlice, entry.emissive);
  material.values.Set(EmissionColor, entry.emissiveColor);
  material.values.Set(Cull, entry.doubleSided ? CullNone : CullBack);
  if (entry.alpha == Pack::Alpha::Mask) MakeCutOut(material, entry.cutoff);
  if (entry.alpha == Pack::Alpha::Blend) MakeBlended(material);
  material.Switch(Foliage, PerfFlags::foliageShading && FoliageMaterial(entry.name, entry.alpha == Pack::Alpha::Mask));
  // The water and effect steps come after the general values, so that what they set is not
  // overwritten. Water gets its slice copy at once, while effects get a function, so a copy is
  // made only if they ask for one. That function captures locals by reference and must not be kept
  // beyond the call.
  if (WorldWaterMaterials::IsSurface(entry.name)) {
    WorldWaterMaterials::TryApplyPack(material, entry.name, SliceCopy(entry.base), entry.baseColor);
  } else {
    WorldFxMaterials::TryApplyPack(material, entry.name, [&] { return SliceCopy(entry.base); }, entry.baseColor);
  }
  return material;
}

Ref<Texture> PackMaterials::SliceCopy(Pack::TextureSlot slot) {
  if (!slot.IsSet()) return {};
  // The empty entry is made before the copy is tried. If copying fails it stays empty, so later
  // materials with the same slot get no texture, without another attempt or warning. After a
  // success they share the one copy.
  const auto [copy, isNew] = sliceCopies.try_emplace({slot.array, slot.slice});
  if (!isNew) return copy->second;
  try {
    copy->second = Keep(Texture::CopyLayer(*arrays[slot.array], slot.slice));
    copy->second->name = Concat("Region slice ", slot.array, "/", slot.slice);
  } catch (const Error& error) {
    LogWarning("OVRegionPack slice copy failed · ", error.Message());
  }
  return copy->second;
}

Task<Ref<Texture>> PackMaterials::BuildWeights(std::size_t index, bool packed) {
  const Pack::TerrainEntry& terrain = pack->terrains[index];
  // Rounds up, so 6 slices in the file need (6 + 3) / 4 = 2 packed slices, or 6 unpacked ones.
  const int channels = packed ? PackedChannels : 1, slices = (int(terrain.weightSlices) + channels - 1) / channels;
  const int width = int(terrain.weightWidth), height = int(terrain.weightHeight);
  co_await PackLoadingFrame::Turn(token);
  // The level count has to match what WeightLevels returns, which goes down to 1x1: 9 levels for
  // 256x64. The texture is linear because it holds weights and not colors.
  const TextureOptions options{.name = packed ? "Terrain weights packed" : "Terrain weights",
                               .format = packed ? TextureFormat::Rgba8 : TextureFormat::R8,
                               .width = width,
                               .height = height,
                               .layers = slices,
                               .levels = FullLevelCount(width, height),
                               .linear = true,
                               .sampling = {Filter::Trilinear}};
  const Ref<Texture> texture = Keep(co_await AllocateTexture(options).Until(token));
  // Computes all slices at once, since each wait for a worker costs a frame.
  const auto levels = co_await RunOnWorker(
      [pack = pack, index, slices, channels] {
        // The worker has its own pointer to the pack and does not touch `this`, so it may finish
        // after this object is gone.
        std::vector<std::vector<Bytes>> all;
        for (int slice = 0; slice < slices; ++slice)
          all.push_back(WeightLevels(*pack, pack->terrains[index], slice, channels));
        return all;
      },
      token);
  // `levels` lives in this coroutine until the last upload ends, which UploadLevel relies on.
  for (int slice = 0; slice < slices; ++slice) {
    for (int level = 0; level < std::ssize(levels[slice]); ++level)
      co_await UploadLevel(texture, levels[slice][level], level, slice);
  }
  co_return texture;
}

Task<> PackMaterials::BuildTerrainMaterial(std::size_t index) {
  const Pack::TerrainEntry& terrain = pack->terrains[index];
  // The shader switch, the layer table and the weight texture must agree on the packing, so this
  // one value decides for all three.
  const bool packed = PerfFlags::terrainFast && terrain.weightSlices > 0;
  co_await PackLoadingFrame::Turn(token);
  Shader& shader = RequireShader("Mobile/TerrainLayers", "Layer-blended terrain is not supported on this device");
  const Ref<Material> material = Keep(Material::Create(shader, Concat("Terrain layers ", index)));
  // BuildMaterials waits for each terrain before starting the next, so the position in this list
  // equals the terrain's index in the pack.
  terrainMaterials.push_back(material);
  material->Switch("_TERRAIN_FAST", packed);
  SetLayers(material->values, terrain, packed);
  const Ref<Texture> diffuse = co_await BuildArray("Terrain layers", terrain.diffuse);
  material->values.Set(LayerDiffuse, diffuse);
  // A terrain without weight slices is complete with its diffuse array; an array of zero slices is
  // not created.
  if (terrain.weightSlices == 0) co_return;
  const Ref<Texture> weights = co_await BuildWeights(index, packed);
  material->values.Set(LayerWeights, weights);
}

// Returns an empty reference when the pack's own material should be used. Invisible walls are
// tested first and are hidden even if they have textures. Among the untextured rest, a fix for the
// mesh's name goes before hiding.
Ref<Material> PackMaterials::Replacement(const Pack::MaterialEntry& entry, std::string_view meshName) const {
  if (WorldMaterialFixes::InvisibleWall(entry.name)) return WorldMaterialFixes::Hidden();
  if (!Untextured(entry)) return {};
  if (Material* fix = WorldMaterialFixes::ForSourceMesh(meshName)) return fix;
  return WorldMaterialFixes::hideEmpty ? WorldMaterialFixes::Hidden() : nullptr;
}

// The result follows the order of the submeshes, as do the parts that FillRender makes, so
// material and part match by position.
std::vector<Ref<Material>> PackMaterials::For(const Pack::MeshEntry& mesh) const {
  std::vector<Ref<Material>> materials;
  for (const Pack::SubmeshEntry& part : mesh.submeshes) {
    // The `terrain` flag decides which table the part's number refers to: number 3 means the
    // fourth terrain or the fourth object material.
    const Ref<Material> other =
        part.terrain ? terrainMaterials[part.material] : Replacement(pack->materials[part.material], mesh.name);
    materials.push_back(other ? other : objectMaterials[part.material]);
  }
  return materials;
}

}  // namespace orvessa
