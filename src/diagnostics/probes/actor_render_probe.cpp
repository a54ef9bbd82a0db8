/*
 * Counts the active skinned bodies of the scene, and makes their drawing cheaper or hides them on
 * request. Shadows and Quality keep what they changed in the probe and restore from that memory,
 * while Hide reads its state from a bit on each renderer and Lit leaves the change to
 * ActorLitMaterials. A switch reaches just the bodies that are active when it is called, so later
 * ones need another call.
 */
#include "diagnostics/probes/actor_render_probe.h"

#include <algorithm>
#include <set>

#include "engine/engine.h"
#include "engine/scene/scene.h"
#include "models/materials/actor_lit_materials.h"

namespace orvessa {
namespace {

constexpr std::uint32_t HiddenByProbe = 1u << 31;
constexpr int MostBones = 4;

}  // namespace

std::vector<SkinnedRenderer*> ActorRenderProbe::Skins() const {
  std::vector<SkinnedRenderer*> skins;
  engine.scene.Collect(skins, Include::ActiveOnly);
  return skins;
}

std::string ActorRenderProbe::Describe() const {
  const std::vector<SkinnedRenderer*> skins = Skins();
  std::int64_t visible = 0, shadows = 0, vertices = 0, bones = 0;
  std::map<std::string, int> shaders;
  for (const SkinnedRenderer* skin : skins) {
    visible += skin->WasSeen();
    shadows += skin->castsShadows;
    vertices += skin->mesh ? skin->mesh->VertexCount() : 0;
    bones += std::ssize(skin->bones);
    // Counts material slots, not distinct materials: a material in two slots adds two to its
    // shader.
    for (const Ref<Material>& material : skin->materials)
      ++shaders[material && material->LiveShader() ? material->LiveShader()->name : "none"];
  }
  const ActorLitMaterials::Counts& counts = ActorLitMaterials::Counted();
  std::string text =
      Concat("skins=", skins.size(), " visible=", visible, " castShadows=", shadows, " vertices=", vertices,
             " bones=", bones, " actorLitChanged=", counts.changed, " actorLitKept=", counts.kept);
  for (const auto& [reason, count] : counts.rejected) text += Concat(" reject.", reason, '=', count);
  for (const auto& [shader, count] : shaders) text += Concat(" | ", shader, '=', count);
  return text;
}

int ActorRenderProbe::Shadows(bool on) {
  int changed = 0;
  if (on) {
    // Emptying the list first makes a second call return 0. Bodies destroyed in the meantime are
    // skipped.
    for (const Ref<SkinnedRenderer>& skin : std::exchange(shadowsOff, {})) {
      if (!skin) continue;
      skin->castsShadows = true;
      ++changed;
    }
    return changed;
  }
  for (SkinnedRenderer* skin : Skins()) {
    // Remembers only bodies that did cast shadows, so that restoring gives none to a body that had
    // none.
    if (!std::exchange(skin->castsShadows, false)) continue;
    shadowsOff.emplace_back(skin);
    ++changed;
  }
  return changed;
}

int ActorRenderProbe::Quality(int bones) {
  int changed = 0;
  if (bones <= 0) {
    for (const auto& [skin, before] : std::exchange(qualityBefore, {})) {
      if (!skin) continue;
      skin->weightsPerVertex = before;
      ++changed;
    }
    return changed;
  }
  for (SkinnedRenderer* skin : Skins()) {
    // The first value stays: after Quality(2) and Quality(1), a body that began with 4 gets 4
    // back.
    qualityBefore.try_emplace(skin, skin->weightsPerVertex);
    // 1 and 2 are kept, while 3 becomes 4.
    skin->weightsPerVertex = bones > 2 ? MostBones : bones;
    ++changed;
  }
  return changed;
}

int ActorRenderProbe::Hide(bool hide) const {
  int changed = 0;
  for (SkinnedRenderer* skin : Skins()) {
    if (bool(skin->HiddenFor() & HiddenByProbe) == hide) continue;
    skin->Hide(HiddenByProbe, hide);
    ++changed;
  }
  return changed;
}

int ActorRenderProbe::Lit(bool on) const {
  // Bodies can share a material; the set switches and counts it once.
  std::set<Material*> materials;
  for (const SkinnedRenderer* skin : Skins())
    for (const Ref<Material>& material : skin->materials)
      if (material) materials.insert(material.Get());
  return int(std::ranges::count_if(
      materials, [&](Material* material) { return ActorLitMaterials::Switch(engine.resources, *material, on); }));
}

}  // namespace orvessa
