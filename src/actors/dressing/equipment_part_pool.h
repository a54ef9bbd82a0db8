#pragma once

#include "engine/scene/scene_object.h"
#include "settings/base.h"

namespace orvessa {

// Keeps clones of weapons, armor and looks for their next wearer. One for the scene, with which it ends. Main thread.
class EquipmentPartPool {
 public:
  static constexpr int IdleLimit = 64;

  // An inactive instance under `parent`, as the template has it. A template that was trimmed while its wearer waited
  // is an IoError: the next try loads it again.
  static SceneObject& Rent(Ref<SceneObject> original, SceneObject& parent);
  // False, and no change, for what was not rented here.
  static bool Return(Ref<SceneObject> instance);
  // Returns it, or else destroys it.
  static void Release(Ref<SceneObject> instance);

  // Forgets what has been destroyed, and drops the idle instances of templates that are gone.
  static void DropRetired();
  // Drops all idle instances.
  static void TrimUnused();

  static int IdleCount();
  static int TrackedCount();
};

}  // namespace orvessa
