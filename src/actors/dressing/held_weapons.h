#pragma once

#include <string>
#include <vector>

#include "engine/scene/scene_object.h"
#include "settings/base.h"

namespace orvessa {

// Models in an actor's hands, rented from the part pool. They are attached out of sight and then shown together.
class HeldWeapons {
 public:
  // The side is appended to `name`.
  SceneObject& Stage(Ref<SceneObject> original, SceneObject& bone, const std::string& name, bool left, int layer);
  // Shows the staged models and returns how many were new.
  int Publish();
  void ReleaseStaged();
  void ReleaseAll();

  SceneObject* Model(bool left) const;
  int Count() const { return int(shown); }
  std::vector<Ref<SceneObject>> Parts() const;

 private:
  struct Held {
    Ref<SceneObject> instance;
    bool left;
  };

  std::vector<Held> held;  // the shown ones first
  std::size_t shown = 0;
};

}  // namespace orvessa
