/*
 * Moves imported glTF materials to a cheaper shader when none of their settings would need the
 * full one, and can move them back. Objection decides by the material's values, Swap makes the
 * change, and Apply and Switch are the ways in for a whole import or a single material. They share
 * one process-wide state: the shader to go back to, whether the cheap one is missing, and the
 * counts.
 */
#include "models/materials/actor_lit_materials.h"

#include <algorithm>
#include <cmath>

#include "engine/gltf/names.h"
#include "engine/resources.h"
#include "measure/game_performance.h"
#include "measure/perf_flags.h"
#include "runtime/log.h"
#include "runtime/reset.h"

namespace orvessa {
namespace {

using namespace gltf::names;

struct State {
  Ref<Shader> graph;  // the importer's shader, known once a material has been switched from it
  bool unavailable = false;
  ActorLitMaterials::Counts counts;
};

// The reset is registered once, on first use. It assigns a new state to the same object, so
// references from Counted stay valid and a missing shader is looked for again.
State& Shared() {
  static State state = [] {
    AddRuntimeReset([] { Shared() = {}; });
    return State();
  }();
  return state;
}

Shader* Ensure(Resources& resources) {
  if (Shared().unavailable) return nullptr;
  Shader* shader = resources.ShaderAt(ActorLitMaterials::ShaderResource);
  if (shader && shader->IsSupported()) return shader;
  // Remembered so that later calls neither look for the shader nor log the warning again.
  Shared().unavailable = true;
  LogWarning("OVActorLit unavailable; glTF materials retained");
  return nullptr;
}

bool UsesGraph(const Material& material) {
  return material.LiveShader() && material.LiveShader()->name == MetallicRoughnessShader;
}

// A NaN fails the comparison and so counts as not near, which keeps the material on its shader.
bool Near(const Material& material, PropertyId property, float expected) {
  constexpr float Tolerance = 0.001f;
  return std::abs(material.Float(property) - expected) <= Tolerance;
}

// Returns the reason against the cheap shader; empty when there is none.
std::string_view Objection(const Material& material) {
  // Must come first, as the properties read below are those of the importer's shader. Only the
  // first objection found is reported.
  if (!UsesGraph(material)) return "shader";
  if (material.Queue() > LastSolidQueue || material.Has(Transparent)) return "queue";
  // With the transform keyword on, scale and offset are accepted and only a rotation is refused.
  // With it off, a stored value must be the identity.
  if (material.Has(TextureTransform)) {
    if (std::abs(material.Float(BaseColorTexture.rotation)) > 1e-6f) return "rotation";
  } else if (material.values.Holds(BaseColorTexture.scaleAndOffset)) {
    const Vec4 off = material.Vector(BaseColorTexture.scaleAndOffset) - Vec4(1, 1, 0, 0);
    // This is a squared length, so the limit is a distance of 0.00001: an offset of 0.001 gives
    // 0.000001 and is refused.
    if (glm::dot(off, off) >= 1e-10f) return "st";
  }
  if (!Near(material, MetallicFactor, 0) || !Near(material, RoughnessFactor, 1)) return "metalrough";
  for (const TextureSlot* map : {&NormalTexture, &MetallicRoughnessTexture, &OcclusionTexture, &EmissiveTexture})
    if (material.values.Holds(map->texture)) return "maps";
  const Vec4 glow = material.Vector(EmissiveFactor);
  if (std::max({glow.r, glow.g, glow.b}) > 0) return "emissive";
  if (material.Float(BaseColorTexture.uvSet) != 0) return "texcoord";
  return {};
}

void Swap(Material& material, Shader& target) {
  // Records the way back before the shader is replaced. When switching back the condition is false
  // and the record stays.
  if (UsesGraph(material)) Shared().graph = material.LiveShader();
  const int queue = material.Queue();
  material.Use(target);
  // The queue was read before the change and is set again, so the material keeps its place in the
  // drawing order.
  material.SetQueue(queue);
}

}  // namespace

bool ActorLitMaterials::Plain(const Material& material) {
  const std::string_view reason = Objection(material);
  if (!reason.empty()) ++Shared().counts.rejected[std::string(reason)];
  return reason.empty();
}

void ActorLitMaterials::Apply(Resources& resources, std::span<const Ref<Material>> materials) {
  Shader* lit = PerfFlags::actorLit ? Ensure(resources) : nullptr;
  if (!lit) return;
  int changed = 0;
  for (const Ref<Material>& material : materials) {
    // Materials already switched are skipped, so applying twice does not count them twice.
    if (!material || material->LiveShader() == lit) continue;
    if (Plain(*material)) {
      Swap(*material, *lit);
      // Materials of foreign shaders are counted as rejected by Plain, but not as kept.
      ++changed;
    } else if (UsesGraph(*material)) {
      ++Shared().counts.kept;
    }
  }
  Shared().counts.changed += changed;
  if (changed > 0) GamePerformance::Increment("Import.ActorLitMaterials", changed);
}

bool ActorLitMaterials::Switch(Resources& resources, Material& material, bool on) {
  Shader* lit = material.LiveShader() ? Ensure(resources) : nullptr;
  // Also false when the material is already in the wanted state. Unlike Apply, this does not ask
  // the performance flag.
  if (!lit || on == (material.LiveShader() == lit)) return false;
  // Going back is possible only after some material was switched from the importer's shader.
  if (on ? !Plain(material) : !Shared().graph) return false;
  Swap(material, on ? *lit : *Shared().graph);
  return true;
}

bool ActorLitMaterials::Alike(const Material& a, const Material& b) {
  if (!a.LiveShader() || a.LiveShader() != b.LiveShader() || a.LiveShader()->name != ShaderResource) return false;
  return a.TextureOf(BaseColorTexture.texture) == b.TextureOf(BaseColorTexture.texture) &&
         a.KeywordBits() == b.KeywordBits() && a.Queue() == b.Queue() &&
         std::ranges::all_of(std::array{BaseColorTexture.scaleAndOffset, BaseColorFactor, AlphaCutoff, Cull},
                             [&](PropertyId value) { return a.Vector(value) == b.Vector(value); });
}

const ActorLitMaterials::Counts& ActorLitMaterials::Counted() { return Shared().counts; }

}  // namespace orvessa
