#pragma once

#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "engine/render/renderer.h"
#include "engine/scene/scene_object.h"
#include "settings/base.h"

namespace orvessa {

// Attaches parts that cannot simply be bound to the body's skeleton: cloaks with joints of their own, hair, head gear.
// DataError for a part that does not fit.
class ArmorFitting {
 public:
  // `trunk` is the skin that lists the whole skeleton.
  ArmorFitting(const SceneObject& rig, SkinnedRenderer& trunk, std::string profile);

  void FitCloak(SceneObject& instance);
  void FitLook(SceneObject& instance);
  // `original` is the pose of the instance's template.
  void FitHeadGear(SceneObject& instance, std::string_view letter, std::string_view mesh, const Pose& original);
  // Returns the joints that were attached to the body to their instance.
  void RestoreJoints(Ref<SceneObject> instance);

 private:
  struct Bone {
    Vec3 Place() const { return Vec3(glm::inverse(bindPose)[3]); }

    std::string name;
    Ref<SceneObject> object;
    Mat4 bindPose;
  };
  struct MovedJoint {
    Ref<SceneObject> instance, joint, parent;
    Pose pose;
  };

  const Bone* Find(std::string_view name) const;
  const Bone& Head(std::string_view forWhat) const;
  const Bone& CloakMount(const SceneObject& joint, const Mat4& bindPose) const;
  // Returns the skin's topmost joints that are still where the model has them.
  std::vector<std::size_t> LooseJoints(const SkinnedRenderer& skin) const;
  void Hang(SceneObject& instance, const SkinnedRenderer& skin, std::size_t joint, const Bone& bone);
  Vec3 HeadGearAnchor(std::string_view letter, const Bone& head) const;

  Ref<SkinnedRenderer> trunk;
  std::string profile;
  std::vector<Bone> skeleton;
  std::optional<Bounds> face;
  std::vector<MovedJoint> moved;
};

// Disables the part's own clips: parts are moved only by the body's.
void SilenceClips(const SceneObject& instance);

}  // namespace orvessa
