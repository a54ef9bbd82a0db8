#pragma once

#include <unordered_map>

#include "engine/scene/scene_object.h"
#include "settings/base.h"

namespace orvessa {

// The space of a weapon's mesh, in which effects on the weapon are placed. A model is searched once.
class WeaponBlade {
 public:
  struct Frame {
    Vec3 origin;
    Quat rotation;
    float scale;
  };

  Frame Pose(const SceneObject& model);

 private:
  struct Space {
    Ref<SceneObject> driver;
    Mat4 local{1};
  };

  static Space Measure(const SceneObject& model);

  std::unordered_map<ObjectId, Space> spaces;
};

}  // namespace orvessa
