#pragma once

#include "engine/scene/scene_object.h"
#include "runtime/action.h"
#include "settings/base.h"

namespace orvessa {

// Registry of the clones of every imported template. Clones share its meshes, materials and clips, so the import may be
// freed only when the template is retired and the last clone is gone. Process-wide; main thread.
class AvatarTemplateResources {
 public:
  // `owner` is only compared; it must call CloseOwner before it is destroyed. `release` frees the import, and runs
  // once.
  static void Register(const void* owner, Ref<SceneObject> original, Action release);
  // Also clones templates that are not registered. DisposedError for a retired one.
  static SceneObject& Clone(Ref<SceneObject> original, SceneObject* parent = nullptr,
                            engine::Keep keep = engine::Keep::LocalPose);

  static bool InUse(Ref<SceneObject> original);
  static bool RetainsResources(Ref<SceneObject> original);
  // Number of imports that the owner still holds.
  static int Count(const void* owner);

  // Destroys the template now, and its import as soon as no clone lives.
  static void Retire(Ref<SceneObject> original);
  // Frees the imports that Retire had to keep.
  static void Collect();
  // Destroys the owner's templates with all their clones.
  static void CloseOwner(const void* owner);
};

}  // namespace orvessa
