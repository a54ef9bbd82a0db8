#pragma once

#include <string>
#include <vector>

#include "engine/scene/scene_object.h"
#include "settings/base.h"

namespace orvessa {

// The models in somebody's hands, rented from the part pool. They are hung in unseen, and then shown together.
class HeldWeapons {
 public:
  // `name` is followed by the side.
  SceneObject& Stage(Ref<SceneObject> original, SceneObject& bone, const std::string& name, bool left, int layer);
  // Gives the number of those that were not shown yet.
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
