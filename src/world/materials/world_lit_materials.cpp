/*
 * Moves the matt, textured materials of an import to the world's lit shader in two steps. Apply
 * reads the import and either converts its materials in place or acquires shared ones from the
 * import's lease owner, noting old and new in a plan. Assign then walks the finished scene objects
 * and swaps the slots that still hold an old material. The plan points to the owner, so it must
 * not outlive the import's leases.
 */
#include "world/materials/world_lit_materials.h"

#include "engine/gltf/import.h"
#include "engine/gltf/names.h"
#include "engine/render/renderer.h"
#include "measure/game_performance.h"
#include "measure/perf_flags.h"

namespace orvessa {
namespace {

namespace names = gltf::names;

std::optional<Vec4> Declared(const Material& material, PropertyId property) {
  return shading::Declares(material, property) ? std::optional(material.Vector(property)) : std::nullopt;
}

// False for emissive and unlit materials, which stay unchanged.
bool IsDiffuse(const Material& material) {
  // An undeclared metallic factor counts as 0 and an undeclared roughness as 1, so a material with
  // neither passes as matt. With metallic 0.05 and roughness 0.7 it still passes; at roughness
  // 0.69 it does not.
  constexpr float MostMetallic = 0.05f, LeastRough = 0.7f, MostEmission = 0.001f;
  if (material.Queue() > LastSolidQueue || !shading::BaseLook::Of(material).texture) return false;
  if (material.Uses().name == names::UnlitShader || material.values.Holds(names::EmissiveTexture.texture)) return false;
  const Vec4 emission = Declared(material, names::EmissiveFactor).value_or(Vec4(0));
  return Declared(material, names::MetallicFactor).value_or(Vec4(0)).x <= MostMetallic &&
         Declared(material, names::RoughnessFactor).value_or(Vec4(1)).x >= LeastRough &&
         std::max({emission.r, emission.g, emission.b}) <= MostEmission;
}

WorldMaterialCache::Key KeyOf(const Material& material, Shader& lit) {
  constexpr float UsualCutoff = 0.5f;
  WorldMaterialCache::Key key{lit, material.name, shading::BaseLook::Of(material)};
  // The presence of a cutoff is what makes the key a cut-out one. A material in the cut-out queue
  // that declares no cutoff gets 0.5.
  if (material.Queue() >= CutOutQueue || material.Has(names::AlphaTest))
    key.cutoff = Declared(material, names::AlphaCutoff).value_or(Vec4(UsualCutoff)).x;
  key.doubleSided = Declared(material, names::Cull).value_or(Vec4(shading::CullBack)).x == shading::CullNone;
  return key;
}

}  // namespace

std::optional<WorldLitMaterials::Plan> WorldLitMaterials::Apply(const gltf::Import& import, bool share) {
  if (!enabled) return {};
  const auto scope = GamePerformance::Measure("World.LitApply");
  Shader* lit = shading::UsableShader(ShaderResource);
  if (!lit) {
    shading::WarnOnce("OVWorldLit unavailable; glTF materials retained");
    return {};
  }

  Plan plan{.owner = share && PerfFlags::shareMaterials ? WorldMaterialCache::Owner::For(import) : nullptr};
  for (const Ref<Material>& material : import.Materials()) {
    if (!material || !IsDiffuse(*material)) continue;
    if (plan.owner) {
      // The import's own material stays as it is. Two materials with equal keys lead to the same
      // replacement.
      plan.shared[material] = plan.owner->Acquire(KeyOf(*material, *lit));
    } else {
      WorldMaterialCache::Configure(*material, KeyOf(*material, *lit));
      GamePerformance::Increment("World.LitMaterials");
    }
  }
  // Conversion in place leaves the map empty, and then there is nothing for Assign to do.
  return plan.shared.empty() ? std::nullopt : std::optional(std::move(plan));
}

int WorldLitMaterials::Assign(SceneObject& root, const Plan& plan) {
  const auto scope = GamePerformance::Measure("World.LitAssign");
  std::vector<Renderer*> renderers;
  root.Collect(renderers, Include::Everything);
  int changed = 0;
  for (Renderer* renderer : renderers) {
    for (Ref<Material>& slot : renderer->materials) {
      // A slot that another pass has already replaced is not in the map and keeps its material.
      const auto shared = plan.shared.find(slot);
      if (shared == plan.shared.end()) continue;
      slot = shared->second;
      ++changed;
    }
  }
  return changed;
}

}  // namespace orvessa
