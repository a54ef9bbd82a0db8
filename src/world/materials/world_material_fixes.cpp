/*
 * Replaces materials that arrive without a base texture, and hides invisible walls. Targets looks
 * at the import and returns a plan if there is work: the fix material for each listed mesh, and
 * whether other untextured sections should be hidden. Apply then walks the renderers of the scene
 * objects and swaps their slots by that plan. Fix materials are kept under their names in the
 * engine's resources, so meshes with the same fix use one material.
 */
#include "world/materials/world_material_fixes.h"

#include <algorithm>

#include "engine/engine.h"
#include "engine/gltf/import.h"
#include "engine/gltf/names.h"
#include "engine/render/renderer.h"
#include "engine/resources.h"
#include "measure/game_performance.h"
#include "runtime/text.h"
#include "world/materials/world_fx_materials.h"
#include "world/materials/world_material_names.h"

namespace orvessa {
namespace {

const PropertyId SpecMap("_SpecMap"), SpecMask("_SpecMask"), SpecPan("_SpecPan"), SelfIllum("_SelfIllum");

// A missing picture only causes a warning; the fix material is still made and used without it.
void SetPicture(Material& material, PropertyId property, const std::string& name) {
  if (Texture* texture = shading::BuiltInPicture("Mobile/WorldMaterialFixes/" + name)) {
    material.values.Set(property, texture);
  } else {
    shading::WarnOnce("OVWorldMaterialFix texture missing · " + name);
  }
}

// Gives nothing if the shader is unavailable or the table names a fix that has no branch here.
Owned<Material> MakeFix(const std::string& fix, const std::string& name) {
  Shader* shader = shading::UsableShader("Mobile/WorldShaderLit");
  if (!shader) {
    // All fixes need this shader, not only that of the statues.
    shading::WarnOnce("OVWorldShaderLit unavailable; statue sections stay untextured");
    return {};
  }
  Owned<Material> material = Material::Create(*shader, name);
  if (fix == "Hand") {
    SetPicture(*material, shading::BaseMap, "Statue");
    SetPicture(*material, SpecMask, "Statue");
    SetPicture(*material, SpecMap, "Sheen");
    material->values.Set(SpecPan, Vec4(0, 0.05f, 0, 0));
  } else if (fix == "Spikes") {
    SetPicture(*material, shading::BaseMap, "Spikes");
    material->values.Set(shading::Cull, shading::CullNone);
    shading::MakeCutOut(*material, 0.5f);
  } else if (fix == "Crystal") {
    SetPicture(*material, shading::BaseMap, "Crystal");
    SetPicture(*material, SpecMap, "CrystalSheen");
    SetPicture(*material, SpecMask, "CrystalMask");
    material->values.Set(SelfIllum, 1);
    shading::MakeBlended(*material);
  } else {
    return {};
  }
  return material;
}

// Requires the shader to declare the glTF base texture. A material moved to a shader without that
// property is not seen as untextured, so it is left alone.
bool IsUntextured(const Material& material) {
  const PropertyId& base = gltf::names::BaseColorTexture.texture;
  return shading::Declares(material, base) && !material.values.Holds(base);
}

}  // namespace

Material* WorldMaterialFixes::Hidden() {
  return Engine::Current().resources.Load<Material>("WorldHidden", []() -> Owned<Material> {
    Shader* shader = shading::UsableShader("Mobile/WorldHidden");
    if (!shader) {
      shading::WarnOnce("OVWorldHidden unavailable; empty sections stay white");
      return {};
    }
    Owned<Material> material = Material::Create(*shader, "WorldHidden");
    // With both passes off, the section draws neither its surface nor a shadow.
    for (const std::string_view pass : {MainPass, ShadowCasterPass}) material->SetPass(pass, false);
    return material;
  });
}

bool WorldMaterialFixes::InvisibleWall(std::string_view materialName) {
  const std::string& prefix = WorldMaterialNames::Get().invisibleWallPrefix;
  // Without a prefix no name counts as a wall. The match ignores case but must begin at the first
  // character.
  return !prefix.empty() && FindNoCase(materialName, prefix) == 0;
}

Material* WorldMaterialFixes::ForSourceMesh(std::string_view name) {
  const std::string* fix = WorldMaterialNames::Get().fixes.Find(std::string(name));
  // The table of fixes takes precedence; only a mesh that it does not list is passed on to the
  // effects.
  if (!fix) return WorldFxMaterials::MeshFix(name);
  const std::string materialName = "WorldMaterialFix " + *fix;
  return Engine::Current().resources.Load<Material>(materialName, [&] { return MakeFix(*fix, materialName); });
}

std::optional<WorldMaterialFixes::Plan> WorldMaterialFixes::Targets(const gltf::Import& import) {
  const auto needsFix = [](const Ref<Material>& material) {
    return material && (IsUntextured(*material) || InvisibleWall(material->name));
  };
  // Spares imports with nothing to repair the mesh lookups here and the walk over the scene in
  // Apply.
  if (std::ranges::none_of(import.Materials(), needsFix)) return {};

  Plan plan{.hide = hideEmpty};
  const std::vector<gltf::Document::Mesh>& sources = import.Source().meshes;
  for (int index = 0; index < std::ssize(sources); ++index) {
    Material* fix = ForSourceMesh(sources[index].name);
    if (!fix) continue;
    // One source mesh can yield several meshes, and renderers are matched by mesh, so each needs
    // its own entry.
    for (const Ref<Mesh>& mesh : import.MeshesOf(index)) plan.targets[mesh] = fix;
  }
  // With hiding on, a plan is returned even without targets, since Apply still has sections to
  // hide.
  return plan.hide || !plan.targets.empty() ? std::optional(std::move(plan)) : std::nullopt;
}

int WorldMaterialFixes::Apply(SceneObject& root, const Plan& plan) {
  std::vector<MeshRenderer*> renderers;
  root.Collect(renderers, Include::Everything);
  // Can be null. Walls are then not told apart, and untextured sections without a fix stay as they
  // are.
  Material* nothing = Hidden();
  int fixed = 0, hidden = 0;
  for (MeshRenderer* renderer : renderers) {
    const auto target = plan.targets.find(renderer->mesh);
    const bool hasFix = target != plan.targets.end();
    // Without hiding, only renderers with a fix are examined, so walls on other renderers stay
    // too.
    if (!hasFix && !plan.hide) continue;
    for (Ref<Material>& slot : renderer->materials) {
      if (!slot) continue;
      const bool wall = nothing && InvisibleWall(slot->name);
      if (!wall && !IsUntextured(*slot)) continue;
      // A wall is hidden even if it has a texture or its mesh has a fix. For a mesh with a fix and
      // three slots, a wall, an untextured one and a textured one, the first is hidden, the second
      // fixed and the third kept, and the result is 2.
      if (hasFix && !wall) {
        slot = target->second;
        ++fixed;
      } else if (nothing) {
        slot = nothing;
        ++hidden;
      }
    }
  }
  if (fixed > 0) GamePerformance::Increment("World.MaterialFixes", fixed);
  if (hidden > 0) GamePerformance::Increment("World.MaterialHidden", hidden);
  return fixed + hidden;
}

}  // namespace orvessa
