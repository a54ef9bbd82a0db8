#pragma once

#include "engine/scene/scene_object.h"
#include "runtime/action.h"
#include "settings/base.h"

namespace orvessa {

// Knows the clones of every imported template. They share its meshes, materials and clips, so its import may go only
// when the template is retired and the last clone is gone. Process-wide; main thread.
class AvatarTemplateResources {
 public:
  // `owner` is only compared; it calls CloseOwner before it ends. `release` frees the import, and runs once.
  static void Register(const void* owner, Ref<SceneObject> original, Action release);
  // Also of a template that is not registered. DisposedError for one that is retired.
  static SceneObject& Clone(Ref<SceneObject> original, SceneObject* parent = nullptr,
                            engine::Keep keep = engine::Keep::LocalPose);

  static bool InUse(Ref<SceneObject> original);
  static bool RetainsResources(Ref<SceneObject> original);
  // The imports that it still holds.
  static int Count(const void* owner);

  // Destroys the template now, and its import as soon as no clone lives.
  static void Retire(Ref<SceneObject> original);
  // Finishes what Retire had to leave.
  static void Collect();
  // Destroys its templates with all their clones.
  static void CloseOwner(const void* owner);
};

}  // namespace orvessa
