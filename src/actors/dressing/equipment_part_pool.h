#pragma once

#include "engine/scene/scene_object.h"
#include "settings/base.h"

namespace orvessa {

// Keeps unused clones of weapons, armor and looks for reuse. There is one pool per scene, which is destroyed with it.
// Main thread.
class EquipmentPartPool {
 public:
  static constexpr int IdleLimit = 64;

  // Returns an inactive instance under `parent`, in the state of its template. IoError when the template was unloaded
  // while the caller waited: the next attempt loads it again.
  static SceneObject& Rent(Ref<SceneObject> original, SceneObject& parent);
  // Returns false, and changes nothing, for an object that does not come from this pool.
  static bool Return(Ref<SceneObject> instance);
  // Returns the instance to the pool, or destroys it if it does not come from there.
  static void Release(Ref<SceneObject> instance);

  // Removes destroyed instances, and idle ones whose template is gone.
  static void DropRetired();
  // Drops all idle instances.
  static void TrimUnused();

  static int IdleCount();
  static int TrackedCount();
};

}  // namespace orvessa
