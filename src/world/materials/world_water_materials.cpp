/*
 * Recognizes water by material names from WorldMaterialNames and sets those materials up for the
 * water shader. Apply, for imports, and TryApplyPack, for single materials, both end in Configure,
 * which checks its shader and normal map before it changes anything. Refresh touches no material:
 * it switches one global keyword.
 */
#include "world/materials/world_water_materials.h"

#include <algorithm>

#include "engine/engine.h"
#include "engine/gltf/import.h"
#include "engine/render/drawing.h"
#include "measure/game_performance.h"
#include "settings/graphics/game_graphics_settings.h"
#include "settings/power/thermal_governor.h"
#include "world/materials/world_material_names.h"

namespace orvessa {
namespace {

const PropertyId NormalMap("_NormalMap"), FoamMap("_FoamMap"), ShallowColor("_ShallowColor"), DeepColor("_DeepColor"),
    Look("_Look"), Exposure("_Exposure");
constexpr int WaterQueue = 2990;
constexpr Vec4 Shallow{0.1f, 0.34f, 0.33f, 1}, Deep{0.015f, 0.075f, 0.11f, 1}, CalmLook{0.6f, 0.45f, 400, 1.5f};

constexpr const char *NormalPath = "Mobile/Water/WaterNormal", *FoamPath = "Mobile/Water/WaterFoam";
Texture* NormalPicture() { return shading::BuiltInPicture(NormalPath, shading::TiledData); }
Texture* FoamPicture() { return shading::BuiltInPicture(FoamPath, shading::TiledData); }

bool Configure(Material& material, std::string_view name, shading::BaseLook look) {
  Shader* shader = shading::UsableShader(WorldWaterMaterials::ShaderResource);
  Texture* normals = NormalPicture();
  if (!shader || !normals) {
    shading::WarnOnce("OVWater unavailable; water keeps its source material");
    return false;
  }
  const WorldMaterialNames& names = WorldMaterialNames::Get();
  // The lookups below go by material.name, so a pack's target must first take the name it was
  // recognized by. In Apply the view points into this same string, and the temporary copy keeps
  // the text intact during the assignment.
  material.name = std::string(name);
  shading::Convert(material, *shader);
  if (!look.texture) look.texture = Texture::Grey();
  look.PutOn(material);

  Values& values = material.values;
  values.Set(NormalMap, normals);
  // Foam is optional, unlike the normal map: without it the material still becomes water.
  if (Texture* foam = FoamPicture()) values.Set(FoamMap, foam);
  values.Set(Exposure, std::ranges::count(names.openWater, material.name) > 0 ? 1 : 0);
  // The tint scales the fixed colour channel by channel: a red of 0.5 turns the shallow red of 0.1
  // into 0.05.
  values.Set(ShallowColor, look.tint * Shallow);
  values.Set(DeepColor, look.tint * Deep);
  const auto begins = [&](const std::string& prefix) { return material.name.starts_with(prefix); };
  if (std::ranges::any_of(names.calmWaterPrefixes, begins)) values.Set(Look, CalmLook);
  material.SetTag(shading::RenderType, std::string(shading::BlendedType));
  material.SetQueue(WaterQueue);
  material.SetPass(ShadowCasterPass, false);
  return true;
}

}  // namespace

void WorldWaterMaterials::Preload() {
  // Path and options match those of NormalPicture and FoamPicture, so that the pictures prepared
  // here are the ones they ask for.
  for (const char* path : {NormalPath, FoamPath}) shading::PrepareBuiltInPicture(path, shading::TiledData);
}

bool WorldWaterMaterials::IsSurface(std::string_view materialName) {
  return std::ranges::count(WorldMaterialNames::Get().water, materialName) > 0;
}

bool WorldWaterMaterials::Owns(const Material& material) {
  return material.LiveShader() && material.Uses().name == ShaderResource;
}

int WorldWaterMaterials::Apply(const gltf::Import& import) {
  if (!enabled) return 0;
  int count = 0;
  for (const Ref<Material>& material : import.Materials()) {
    // Owns skips a material that already has the water shader, so a repeated pass neither counts
    // it again nor reads a look from its converted state.
    if (material && IsSurface(material->name) && !Owns(*material))
      count += Configure(*material, material->name, shading::BaseLook::Of(*material));
  }
  if (count > 0) GamePerformance::Increment("World.WaterMaterials", count);
  return count;
}

// UpsideDown maps v to 1 - v, so 0.25 reads the source at 0.75. When this returns false the target
// is unchanged, and the caller can set it up in another way.
bool WorldWaterMaterials::TryApplyPack(Material& target, std::string_view name, Ref<Texture> source, Vec4 tint) {
  return enabled && IsSurface(name) &&
         Configure(target, name, {source, source ? shading::UpsideDown : shading::AsItLies, tint});
}

void WorldWaterMaterials::Refresh() {
  const bool simple = GameGraphicsSettings::Preset() == GraphicsPreset::Low || ThermalGovernor::Level() > 1;
  Engine::Current().drawing.SwitchGlobal(SimpleKeyword, simple);
}

}  // namespace orvessa
