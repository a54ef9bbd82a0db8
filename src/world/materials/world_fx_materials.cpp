/*
 * Gives world materials animated or blended looks that a built-in table describes by name.
 * LoadTable sorts the entries into one map for material names and one for mesh names, and lookups
 * go through Table, which yields nothing while the feature is off. Imported materials, pack
 * materials and mesh replacements all end in Configure, which picks the picture, converts the
 * material to the effect shader and then sets its motion and blending. A missing shader or table
 * leaves the materials as they are.
 */
#include "world/materials/world_fx_materials.h"

#include <map>
#include <set>

#include "data/tables/built_in_table.h"
#include "engine/engine.h"
#include "engine/gltf/import.h"
#include "engine/resources.h"
#include "measure/game_performance.h"
#include "world/materials/world_water_materials.h"

namespace orvessa {
namespace {

using Numbers = std::vector<float>;

struct FxEntry {
  std::string name, texture, flipbook, opacity;
  std::vector<std::string> meshes;  // if not empty, the entry applies to these meshes and not to materials
  int frames = 0, src = 1, dst = 0, zwrite = 1, queue = OpaqueQueue;
  float fps = 0, cutoff = 0;
  bool lit = false, alphaTest = false, twoSided = false, fogToBlack = false;
  Numbers opacityPan, pan, rotate, oscAmp, oscRate, scale, color, fadeA, fadeB, fade;
};
void Fields(auto& json, FxEntry& entry) {
  json("name", entry.name);
  json("texture", entry.texture);
  json("flipbook", entry.flipbook);
  json("opacity", entry.opacity);
  json("meshes", entry.meshes);
  json("frames", entry.frames);
  json("src", entry.src);
  json("dst", entry.dst);
  json("zwrite", entry.zwrite);
  json("queue", entry.queue);
  json("fps", entry.fps);
  json("cutoff", entry.cutoff);
  json("lit", entry.lit);
  json("alphaTest", entry.alphaTest);
  json("twoSided", entry.twoSided);
  json("fogToBlack", entry.fogToBlack);
  json("opacityPan", entry.opacityPan);
  json("pan", entry.pan);
  json("rotate", entry.rotate);
  json("oscAmp", entry.oscAmp);
  json("oscRate", entry.oscRate);
  json("scale", entry.scale);
  json("color", entry.color);
  json("fadeA", entry.fadeA);
  json("fadeB", entry.fadeB);
  json("fade", entry.fade);
}

struct FxFile {
  std::vector<FxEntry> materials;
};
void Fields(auto& json, FxFile& file) { json("materials", file.materials); }

struct FxTable : Object {
  using Entries = std::map<std::string, FxEntry, std::less<>>;

  Ref<Shader> shader;
  // The transparent comparison lets a string_view be looked up without building a string.
  Entries byMaterial, byMesh;
};

Owned<FxTable> LoadTable() {
  // Without a usable shader the table is not even read, so an entry that is found implies a shader
  // to convert to.
  Shader* shader = shading::UsableShader(WorldFxMaterials::ShaderResource);
  const std::optional<FxFile> file = shader ? ReadTable<FxFile>("Mobile/WorldFx/table") : std::nullopt;
  if (!file) {
    shading::WarnOnce("OVWorldFx unavailable; world materials stay static");
    return {};
  }
  Owned<FxTable> table = MakeOwned<FxTable>();
  table->shader = shader;
  for (const FxEntry& entry : file->materials) {
    if (entry.name.empty()) continue;
    // An entry that lists meshes "A" and "B" is stored under both and not under its own name, so a
    // material of that name is not affected. When two entries share a key, the later one wins.
    if (entry.meshes.empty()) table->byMaterial[entry.name] = entry;
    for (const std::string& mesh : entry.meshes) table->byMesh[mesh] = entry;
  }
  return table;
}

const FxTable* Table() {
  // The switch is read at each call, so turning it off hides a table that is already loaded.
  return WorldFxMaterials::enabled ? Engine::Current().resources.Load<FxTable>("world effects", LoadTable) : nullptr;
}

// The first argument chooses which of the two maps is searched. The result points into the loaded
// table and is not owned by the caller.
const FxEntry* Find(FxTable::Entries FxTable::* entries, std::string_view name) {
  const FxTable* table = Table();
  if (!table) return nullptr;
  const auto found = (table->*entries).find(name);
  return found == (table->*entries).end() ? nullptr : &found->second;
}

std::string PathOf(const std::string& name) { return "Mobile/WorldFx/" + name; }

Texture* Picture(const std::string& name, bool array = false) {
  if (name.empty()) return nullptr;
  Texture* texture = shading::BuiltInPicture(PathOf(name));
  if (!texture) shading::WarnOnce("OVWorldFx texture missing · " + name);
  // A picture of the wrong kind, layered where a flat one is needed or the reverse, is treated as
  // absent.
  return texture && (texture->Options().layers > 0) == array ? texture : nullptr;
}

// Overwrites only the components that are given: {2} over the default {0, 0, 0.5, 0.5} gives {2,
// 0, 0.5, 0.5}. Numbers after the fourth are ignored.
Vec4 Vector(const Numbers& numbers, Vec4 otherwise = Vec4(0)) {
  for (int i = 0; i < std::min<int>(4, int(numbers.size())); ++i) otherwise[i] = numbers[i];
  return otherwise;
}

void SetMotion(Values& values, const FxEntry& entry) {
  // An entry without frames counts as one frame, so the shader never receives zero.
  values.Set(PropertyId("_Flipbook"), Vec4(std::max(entry.frames, 1), entry.fps, 0, 0));
  values.Set(PropertyId("_UVPan"), Vector(entry.pan));
  values.Set(PropertyId("_UVRotate"), Vector(entry.rotate, {0, 0, 0.5f, 0.5f}));
  values.Set(PropertyId("_UVOscAmp"), Vector(entry.oscAmp));
  values.Set(PropertyId("_UVOscRate"), Vector(entry.oscRate));
  values.Set(PropertyId("_UVScale"), Vector(entry.scale, shading::AsItLies));
  values.Set(PropertyId("_FadeA"), Vector(entry.fadeA, Vec4(1)));
  values.Set(PropertyId("_FadeB"), Vector(entry.fadeB, Vec4(1)));
  values.Set(PropertyId("_Fade"), Vector(entry.fade, {0, 0, 0, 1}));
}

void SetBlending(Material& material, const FxEntry& entry) {
  material.values.Set(PropertyId("_FogToBlack"), int(entry.fogToBlack));
  material.values.Set(shading::SrcBlend, entry.src);
  material.values.Set(shading::DstBlend, entry.dst);
  material.values.Set(shading::ZWrite, entry.zwrite);
  material.values.Set(shading::Cull, entry.twoSided ? shading::CullNone : shading::CullBack);
  // The order matters, as later steps override earlier ones: an entry with alphaTest and a queue
  // above LastSolidQueue ends up tagged as blended, and the queue of the entry is set after the
  // cut-out step.
  material.SetTag(shading::RenderType, std::string(shading::OpaqueType));
  if (entry.alphaTest) shading::MakeCutOut(material, entry.cutoff);
  if (entry.queue > LastSolidQueue) material.SetTag(shading::RenderType, std::string(shading::BlendedType));
  material.SetQueue(entry.queue);
  // Only materials in the solid range cast shadows.
  material.SetPass(ShadowCasterPass, entry.queue <= LastSolidQueue);
}

// Returns false and leaves the material unchanged when there is no picture to show.
bool Configure(Material& material, const FxEntry& entry, shading::BaseLook look) {
  // A flipbook takes precedence; the plain texture is then not looked up at all.
  Texture* flipbook = Picture(entry.flipbook, true);
  // The entry's picture replaces the material's texture and its placement but keeps the tint.
  if (Texture* own = flipbook ? nullptr : Picture(entry.texture)) look = {own, shading::AsItLies, look.tint};
  if (!flipbook && !look.texture) return false;

  // Follows the last early return, which is what leaves a material without a picture untouched.
  // Table() is not null here because each caller got its entry from it.
  shading::Convert(material, *Table()->shader);
  // Only lit entries keep the material's own tint. With colour {2, 1, 1, 1} and a tint of 0.5
  // throughout, a lit entry gives {1, 0.5, 0.5, 0.5} and an unlit one {2, 1, 1, 1}.
  look.tint = Vector(entry.color, Vec4(1)) * (entry.lit ? look.tint : Vec4(1));
  (flipbook ? shading::BaseLook{.tint = look.tint} : look).PutOn(material);
  material.Switch("_FLIPBOOK", flipbook != nullptr);
  if (flipbook) material.values.Set(PropertyId("_FlipMap"), flipbook);
  material.Switch("_LIT", entry.lit);
  if (Texture* opacity = Picture(entry.opacity)) {
    material.values.Set(PropertyId("_OpacityMap"), opacity);
    material.values.Set(PropertyId("_OpacityPan"), Vector(entry.opacityPan));
    material.Switch("_OPACITYMAP", true);
  }
  SetMotion(material.values, entry);
  SetBlending(material, entry);
  return true;
}

}  // namespace

void WorldFxMaterials::Preload() {
  const FxTable* table = Table();
  if (!table) return;
  // A set, because entries share pictures and an entry for several meshes is stored several times.
  std::set<std::string> names;
  for (const FxTable::Entries* entries : {&table->byMaterial, &table->byMesh})
    for (const auto& [name, entry] : *entries) names.insert({entry.texture, entry.flipbook, entry.opacity});
  // Fields that an entry doesn't use are empty and name no picture.
  names.erase("");
  for (const std::string& name : names) shading::PrepareBuiltInPicture(PathOf(name));
}

int WorldFxMaterials::Apply(const gltf::Import& import) {
  const auto scope = GamePerformance::Measure("World.FxApply");
  int count = 0;
  for (const Ref<Material>& material : import.Materials()) {
    // Materials that already have the effect shader are passed over, so a second Apply doesn't
    // configure them again, and those that belong to water keep their look.
    const FxEntry* entry = material ? Find(&FxTable::byMaterial, material->name) : nullptr;
    if (entry && material->LiveShader() != Table()->shader.Get() && !WorldWaterMaterials::Owns(*material))
      count += Configure(*material, *entry, shading::BaseLook::Of(*material));
  }
  if (count > 0) GamePerformance::Increment("World.FxMaterials", count);
  return count;
}

// A match is no promise that TryApplyPack succeeds, since the entry's pictures may be missing.
bool WorldFxMaterials::MatchesPack(std::string_view name) { return Find(&FxTable::byMaterial, name); }

bool WorldFxMaterials::TryApplyPack(Material& target, std::string_view name,
                                    const std::function<Ref<Texture>()>& ownTexture, Vec4 tint) {
  const FxEntry* entry = Find(&FxTable::byMaterial, name);
  if (!entry) return false;
  // The callback runs only when the entry names no picture. If it names one that can't be loaded,
  // the pack's texture is not used instead and the result is false.
  const bool needsOwn = entry->texture.empty() && entry->flipbook.empty();
  return Configure(target, *entry, {needsOwn ? ownTexture() : nullptr, shading::UpsideDown, tint});
}

bool WorldFxMaterials::HasMeshFix(std::string_view sourceMesh) { return Find(&FxTable::byMesh, sourceMesh); }

Material* WorldFxMaterials::MeshFix(std::string_view sourceMesh) {
  const FxEntry* entry = Find(&FxTable::byMesh, sourceMesh);
  if (!entry) return nullptr;
  const std::string name = "WorldFx " + entry->name;
  // Stored under the entry's name, so all meshes of one entry share a single material.
  return Engine::Current().resources.Load<Material>(name, [&] {
    Owned<Material> material = Material::Create(*Table()->shader, name);
    // There is no base look to fall back on, so an entry without a loadable picture gives null
    // even though HasMeshFix is true.
    if (!Configure(*material, *entry, {})) material.Reset();
    return material;
  });
}

}  // namespace orvessa
