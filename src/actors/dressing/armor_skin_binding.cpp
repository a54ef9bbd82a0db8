/*
 * Connects a skin that came with its own skeleton to the bones of a body's skin, matched by
 * normalized name. Bind indexes the source bones, finds which candidate bones move vertices and
 * resolves the candidate's bones one by one. Its own checks run before it hands the candidate to
 * the pose bridge and replaces the bone list. A bone without a counterpart is accepted as long as
 * no vertex depends on it.
 */
#include "actors/dressing/armor_skin_binding.h"

#include <algorithm>
#include <unordered_map>
#include <vector>

#include "actors/dressing/native_armor_pose_bridge.h"
#include "measure/game_performance.h"
#include "models/templates/bone_names.h"
#include "runtime/text.h"

namespace orvessa::ArmorSkinBinding {
namespace {

std::unordered_map<std::string, Ref<SceneObject>> ByName(std::span<const Ref<SceneObject>> bones) {
  std::unordered_map<std::string, Ref<SceneObject>> named;
  for (const Ref<SceneObject>& bone : bones) {
    if (!bone) throw DataError("Missing animated source bone");
    // Names are compared after normalization, so "Bip001_Head" and "bip01_head" count as
    // duplicates.
    const auto [entry, isNew] = named.try_emplace(BoneName(*bone), bone);
    if (!isNew) throw DataError("Ambiguous animated source bone: " + entry->first);
  }
  return named;
}

// For each bone: whether it moves a vertex.
std::vector<bool> WeightedBones(const Mesh& mesh) {
  std::vector<bool> weighted(mesh.BindPoses().size());
  const MeshData* data = mesh.Data();
  // Without vertex data, the reach stored with the mesh answers the same question. Indexes beyond
  // the bind poses are skipped here, while the loop over real weights rejects them.
  if (!data) {
    for (const PreparedMesh::BoneReach& reach : mesh.Reach())
      if (reach.bone < weighted.size()) weighted[reach.bone] = true;
    return weighted;
  }
  GamePerformance::Increment("Actors.ArmorWeightsInspected", std::ssize(data->weights));
  for (const auto [weight, bone] : data->weights) {
    // Entries without a positive weight are dropped before the index check, so unused weight slots
    // may hold any index.
    if (!(weight > 0)) continue;
    if (bone < 0 || bone >= std::ssize(weighted)) throw DataError("Armor weight bone index");
    weighted[bone] = true;
  }
  return weighted;
}

// Corrects the skeleton of one body, which names a finger of the right hand as one of the left.
std::string Corrected(std::string name, std::size_t index, std::string_view profile) {
  constexpr std::size_t MisnamedFinger = 27;
  // Index, profile and name must all match, so the real left finger at another index keeps its
  // name.
  return index == MisnamedFinger && profile == "mfighter" && name == "bip01_l_finger01" ? "bip01_r_finger01" : name;
}

}  // namespace

std::string Normalize(std::string_view name) {
  constexpr std::string_view LongForm = "bip001", ShortForm = "bip01";
  std::string lower(BoneLeaf(name));
  if (std::ranges::all_of(lower, [](unsigned char sign) { return sign < 0x80; })) {
    for (char& sign : lower)
      if (sign >= 'A' && sign <= 'Z') sign += 'a' - 'A';
  } else {
    lower = ToLower(lower);
  }
  return lower.find(LongForm) == std::string::npos ? lower : Replace(lower, LongForm, ShortForm);
}

void Bind(SkinnedRenderer& candidate, const SkinnedRenderer& source, std::string_view profile) {
  const auto scope = GamePerformance::Measure("Actors.ArmorSkinBind");
  const std::size_t count = candidate.bones.size();
  if (!candidate.mesh || candidate.mesh->BindPoses().size() != count) throw DataError("Armor skin bind matrix count");
  if (source.bones.empty()) throw DataError("Missing animated source bone");
  const auto targets = ByName(source.bones);
  const std::vector<bool> weighted = WeightedBones(*candidate.mesh);

  // Bones without a match stay on the root bone, or on the first bone if there is no root, so no
  // entry is left null.
  std::vector<Ref<SceneObject>> mapped(count, source.rootBone ? source.rootBone : source.bones.front());
  std::vector<bool> exact(count);
  for (std::size_t index = 0; index < count; ++index) {
    if (!candidate.bones[index]) throw DataError("Missing armor source bone");
    const std::string name = Corrected(BoneName(*candidate.bones[index]), index, profile);
    const auto target = targets.find(name);
    exact[index] = target != targets.end();
    if (exact[index]) mapped[index] = target->second;
    if (!exact[index] && weighted[index]) throw DataError("Armor requires unbound weighted bone: " + name);
  }

  // The bridge must run first: it needs the candidate's own bones, which the next line overwrites,
  // and `mapped`, which that line empties.
  NativeArmorPoseBridge::Bind(candidate, mapped, exact, source.bones);
  candidate.bones = std::move(mapped);
  candidate.rootBone = source.rootBone;
  candidate.localBounds.Add(source.localBounds);
}

}  // namespace orvessa::ArmorSkinBinding
