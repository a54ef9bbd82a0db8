/*
 * Builds small bodies, skins and rigid parts for the dressing tests and stands in for the part
 * loader. Templates are inactive objects under one stage, kept by job name; bodies are clones of a
 * template, each under its own avatar. A test passes `load` to the component it checks, hands it
 * an outfit from Worn, calls Settle, and then reads Drawn or NodesOf.
 */
#pragma once

#include <gmock/gmock.h>

#include <map>
#include <set>

#include "actors/dressing/avatar_armor.h"
#include "actors/dressing/equipment_part_pool.h"
#include "engine/resources.h"
#include "runtime/text.h"
#include "support/engine/engine_fixture.h"
#include "support/log_lines.h"

namespace orvessa {

using Phase = AvatarAppearancePhase;
using testing::ElementsAre;
using testing::IsEmpty;

// Slots that are not given stay 0, and so do all the visual ids. The slot is used directly as the
// index.
inline EquipmentAppearance Worn(const std::map<int, int>& itemsBySlot) {
  EquipmentAppearance::Ids display{}, visual{};
  for (const auto& [slot, item] : itemsBySlot) display[slot] = item;
  return {display, visual};
}

// Models are cubes on a few bones, each a metre above its parent. Templates load at once, except those in `late`.
class DressingFixture : public EngineFixture {
 protected:
  // The avatars have to go first. Members are destroyed in reverse order, so otherwise `load`,
  // `late` and `templates` would be gone while components that were given them still exist.
  ~DressingFixture() override { stage.Reset(); }

  // Adds a bone for each path, such as "Bip01/Bip01_head", parents first.
  static std::vector<Ref<SceneObject>> AddBones(SceneObject& root, const std::vector<std::string>& paths) {
    std::vector<Ref<SceneObject>> bones;
    for (const std::string& path : paths) {
      // For a path without a slash `npos + 1` wraps to 0, so the whole path becomes the name.
      // "Bip01/Bip01_head" is cut at 5.
      const std::size_t cut = path.rfind('/');
      SceneObject& bone =
          SceneObject::Create(path.substr(cut + 1), cut == path.npos ? &root : root.AtPath(path.substr(0, cut)));
      bone.SetLocalPosition({0, 1, 0});
      bones.emplace_back(bone);
    }
    return bones;
  }

  // Adds a cube whose vertices follow the last bone.
  SkinnedRenderer& AddSkin(SceneObject& root, const std::string& name, const std::vector<Ref<SceneObject>>& bones,
                           const std::function<void(MeshData&)>& change = {}) {
    MeshData cube = MeshData::Cube();
    cube.boneCounts.assign(cube.vertexCount, 1);
    cube.weights.assign(cube.vertexCount, {1, int(bones.size()) - 1});
    // The bind pose is taken from where the bone stands now, so bones must be in their rest pose
    // when a skin is added.
    for (const Ref<SceneObject>& bone : bones) cube.bindPoses.push_back(bone->WorldToLocal());
    if (change) change(cube);
    auto& skin = SceneObject::Create(name, &root).Add<SkinnedRenderer>();
    // The fixture's list owns the mesh and so keeps it alive for clones of the template too.
    skin.mesh = meshes.emplace_back(Mesh::Create(std::move(cube), true));
    skin.bones = bones;
    skin.rootBone = bones.front();
    skin.materials = {paint};
    skin.boundsFollowPose = false;
    skin.localBounds = {{}, Vec3(1)};
    return skin;
  }

  SceneObject& Template(const std::string& job) {
    SceneObject& original = SceneObject::Create(job, stage.Get());
    original.SetActive(false);
    // A second template for the same job replaces the first, which lets a test give a piece other
    // bones.
    templates[job] = original;
    return original;
  }
  SkinnedRenderer& SkinnedTemplate(const std::string& job,
                                   const std::vector<std::string>& paths = {"Bip01", "Bip01/Bip01_spine2"}) {
    SceneObject& original = Template(job);
    return AddSkin(original, job, AddBones(original, paths));
  }
  SceneObject& RigidTemplate(const std::string& job) {
    SceneObject& original = Template(job);
    original.Add<MeshRenderer>().mesh = meshes.emplace_back(Mesh::Create(MeshData::Cube(), true));
    return original;
  }

  // Creates another avatar, whose only child is a clone of the body.
  SceneObject& NewBody() {
    if (!templates.contains("body")) {
      SceneObject& body = Template("body");
      // The order matters: the body's skins follow the last bone, shield_l_bone, so moving the
      // spine does not move them, whereas clothes with the default bones do move.
      const auto bones = AddBones(body, {"Bip01", "Bip01/Bip01_spine2", "Bip01/Bip01_spine2/Bip01_head",
                                         "Bip01/Bip01_spine2/Bip01_head/Bip01_headnub", "Bip01/rig:Weapon_R_Bone",
                                         "Bip01/Weapon_L_Bone", "Bip01/shield_l_bone"});
      for (const char* part : {"u", "l", "g", "b", "f", "ah", "bh"}) AddSkin(body, Concat("Body_", part), bones);
    }
    SceneObject& clone = templates.at("body")->Clone(&SceneObject::Create("Avatar", stage.Get()));
    clone.SetActive(true);
    return clone;
  }

  // Returns the names of the drawn objects, sorted.
  static std::vector<std::string> Drawn(const SceneObject& root) {
    std::vector<Renderer*> renderers;
    root.Collect(renderers, Include::ActiveOnly);
    // A multiset keeps a name that is drawn twice. Capitals sort before small letters, so "Body_f"
    // comes before "boots".
    std::multiset<std::string> names;
    for (const Renderer* renderer : renderers)
      if (renderer->IsEnabled()) names.insert(renderer->Owner().name);
    return {names.begin(), names.end()};
  }
  static int NodesOf(const SceneObject& root) {
    std::vector<SceneObject*> nodes;
    root.Collect(nodes, Include::Everything);
    return int(nodes.size());
  }

  // A failed load ends the wait as well, so tests of failures can use it. A load in `late` must be
  // completed or replaced by a newer outfit first.
  template <class Dressing>
  void Settle(const Dressing& dressing) {
    StepUntil([&] { return !dressing.Loading(); });
  }

  ManualClock clock;
  support::LogLines log;
  Owned<Material> paint = Material::Create(*engine.resources.ShaderAt("Engine/Lit"), "Paint");
  std::vector<Owned<Mesh>> meshes;
  Owned<SceneObject> stage{&SceneObject::Create("Stage")};
  std::map<std::string, Ref<SceneObject>> templates;
  std::map<std::string, TaskSource<Ref<SceneObject>>> late;
  std::vector<std::string> asked;
  const LoadPartTemplate load = [this](std::string job, CancelToken) {
    using Loaded = Task<Ref<SceneObject>>;
    asked.push_back(job);
    // `late` is asked before `templates`, so a job can be held back although its template exists.
    // A job found in neither fails with an IoError, which the components may try again.
    if (late.contains(job)) return late.at(job).Task();
    if (templates.contains(job)) return Loaded::Done(templates.at(job));
    return Loaded::Failed(std::make_exception_ptr(IoError("No " + job)));
  };
};

}  // namespace orvessa
