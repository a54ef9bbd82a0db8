/*
 * Replaces the separate skinned renderers of an avatar with one merged renderer, and can put them
 * back. Apply undoes an earlier merge, then Merge selects the parts, rents a combined outfit from
 * MergedMeshes, has Show set up the merged renderer, and disables the parts. A set meshKey means
 * that an outfit is rented and has to be given back through Undo. The wanted flag survives
 * OnDisable, so that OnEnable can merge again, whereas Restore clears it.
 */
#include "actors/dressing/avatar_skin_merge.h"

#include <algorithm>

#include "actors/dressing/avatar_appearance.h"
#include "actors/dressing/native_armor_pose_bridge.h"
#include "engine/render/detail_group.h"
#include "engine/render/mesh_memory.h"
#include "measure/game_performance.h"
#include "runtime/log.h"

namespace orvessa {
namespace {

constexpr std::size_t MostReasons = 32;

bool Mergeable(const SkinnedRenderer& skin) {
  const std::string_view reason = AvatarSkinMerge::Reason(skin);
  if (!reason.empty() && FirstTimeSaid("merge", std::string(reason), MostReasons))
    LogInfo("OVSkinMerge skipped · ", reason);
  return reason.empty();
}

void SetDrawnBy(const SkinnedRenderer& part, Ref<Renderer> renderer) {
  if (auto* bridge = part.Owner().Find<NativeArmorPoseBridge>()) bridge->SetDrawnBy(renderer);
}

}  // namespace

std::string_view AvatarSkinMerge::Reason(const SkinnedRenderer& skin) {
  const auto alive = [](const auto& object) { return bool(object); };
  if (!skin.mesh) return "no mesh";
  if (!skin.mesh->Data()) return "unreadable mesh";
  if (skin.boundsFollowPose) return "update when offscreen";
  if (skin.HasBlocks()) return "property block";
  if (!skin.rootBone) return "no root bone";
  if (skin.bones.empty() || skin.bones.size() != skin.mesh->BindPoses().size()) return "bone/bindpose count";
  if (skin.materials.size() != skin.mesh->Parts().size() || !std::ranges::all_of(skin.materials, alive) ||
      !std::ranges::all_of(skin.bones, alive))
    return "materials/topology/null bone";
  return {};
}

void AvatarSkinMerge::Apply(SceneObject& model) {
  rig = model;
  wanted = true;
  // An earlier merge has to be undone first. Merge collects only active, enabled renderers, so it
  // would miss the parts that are hidden now and would pick up the merged renderer itself.
  bool different = Undo();
  try {
    different = Merge() || different;
  } catch (...) {
    // Undo may already have brought the parts back, so listeners must hear of it even when Merge
    // throws.
    if (different) RefreshConsumers();
    throw;
  }
  if (different) RefreshConsumers();
}

void AvatarSkinMerge::Restore() {
  wanted = false;
  if (Undo()) RefreshConsumers();
}

void AvatarSkinMerge::Hold(bool value) {
  // Only the step from held to released can merge. Hold(true) leaves an existing merge in place,
  // and a release while that merge still stands does nothing.
  if (std::exchange(held, value) && !held && wanted && rig && !meshKey) Apply(*rig);
}

bool AvatarSkinMerge::Hides(const SkinnedRenderer& part) const {
  return std::ranges::find(hidden, part.Id(), &Ref<SkinnedRenderer>::Id) != hidden.end();
}

void AvatarSkinMerge::OnEnable() {
  if (wanted && rig) Apply(*rig);
}

void AvatarSkinMerge::OnDisable() {
  if (Undo()) RefreshConsumers();
}

void AvatarSkinMerge::OnDestroy() {
  Restore();
  if (merged) Destroy(merged->Owner());
}

bool AvatarSkinMerge::Merge() {
  if (!IsRunning() || held) return false;
  const auto scope = GamePerformance::Measure("Actors.SkinMerge");
  if (rig->FindBelow<DetailGroup>(Include::Everything)) {
    GamePerformance::Increment("Actors.SkinMergeSkippedLod");
    return false;
  }
  std::vector<SkinnedRenderer*> parts;
  rig->Collect(parts, Include::ActiveOnly);
  std::erase_if(parts, [](const SkinnedRenderer* part) { return !part->IsEnabled() || !Mergeable(*part); });
  if (!parts.empty()) {
    const int layer = parts.front()->Owner().Layer();
    // Parts on another layer than the first one keep their own renderers. With layers 8, 8, 5, 8,
    // three parts are merged and the third is drawn separately.
    std::erase_if(parts, [layer](const SkinnedRenderer* part) { return part->Owner().Layer() != layer; });
  }
  if (std::ssize(parts) < MinimumParts) return false;
  std::optional<MergedMeshes::Outfit> outfit = MergedMeshes::Rent(parts);
  if (!outfit) return false;
  // Stored before Show, so that if anything below throws, the next Undo still returns the outfit.
  meshKey = outfit->key;
  Show(parts, std::move(*outfit));

  for (SkinnedRenderer* part : parts) {
    part->SetEnabled(false);
    LeaveGpuWhenIdle(*part->mesh);
    hidden.emplace_back(part);
    SetDrawnBy(*part, merged);
  }
  GamePerformance::Increment("Actors.SkinMerged");
  GamePerformance::Increment("Actors.SkinMergeHiddenParts", std::ssize(hidden));
  GamePerformance::Increment("Actors.SkinMergeDrawCalls", std::ssize(merged->materials));
  return true;
}

void AvatarSkinMerge::Show(std::span<SkinnedRenderer* const> parts, MergedMeshes::Outfit outfit) {
  if (!merged) merged = SceneObject::Create("Merged skin", rig.Get()).Add<SkinnedRenderer>();
  const SkinnedRenderer& first = *parts.front();
  SkinnedRenderer& whole = *merged;
  if (whole.Owner().Parent() != rig.Get()) whole.Owner().SetParent(rig.Get());
  whole.Owner().SetLayer(first.Owner().Layer());
  whole.mesh = outfit.mesh;
  whole.bones = std::move(outfit.bones);
  whole.materials = std::move(outfit.materials);
  whole.rootBone = first.rootBone;
  whole.castsShadows = first.castsShadows;
  whole.receivesShadows = first.receivesShadows;
  whole.boundsFollowPose = false;
  whole.localBounds = first.localBounds;
  whole.weightsPerVertex = first.weightsPerVertex;
  for (const SkinnedRenderer* part : parts.subspan(1)) {
    // Local bounds are relative to the root bone. Bounds with another root are therefore carried
    // through world space into the space of the first part's root, which the merged renderer uses.
    whole.localBounds.Add(part->rootBone == first.rootBone ? part->localBounds
                                                           : part->localBounds.Under(first.rootBone->WorldToLocal() *
                                                                                     part->rootBone->LocalToWorld()));
    whole.weightsPerVertex = std::max(whole.weightsPerVertex, part->weightsPerVertex);
  }
  whole.Owner().SetActive(true);
}

bool AvatarSkinMerge::Undo() {
  if (!meshKey) return false;
  for (const Ref<SkinnedRenderer>& part : hidden) {
    if (!part) continue;
    // Merge took only enabled parts, so enabling them brings back the state they had.
    part->SetEnabled(true);
    SetDrawnBy(*part, nullptr);
  }
  hidden.clear();
  if (merged) {
    merged->Owner().SetActive(false);
    // The renderer has to let go of the mesh before the outfit is returned, because this avatar
    // has no claim to it afterwards.
    merged->mesh = nullptr;
  }
  MergedMeshes::Return(*std::exchange(meshKey, std::nullopt));
  return true;
}

void AvatarSkinMerge::RefreshConsumers() {
  // This number is shared by all avatars and grows before the event is raised, so listeners
  // already see the new value.
  ++revision;
  changed.Raise();
}

}  // namespace orvessa
