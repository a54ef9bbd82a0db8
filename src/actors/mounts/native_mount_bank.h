#pragma once

#include <map>
#include <string>

#include "engine/scene/scene_object.h"
#include "runtime/semaphore.h"
#include "settings/base.h"

namespace orvessa {

// The few mounts that are part of the program, for content without its own. Each is verified by its hash and imported
// once, one at a time.
class NativeMountBank final : public MainTasks {
 public:
  explicit NativeMountBank(SceneObject& parent);
  // Also destroys all clones.
  ~NativeMountBank();

  // Returns the id of the mount's model; empty for any other NPC.
  static std::string_view ModelId(int npc);
  // An inactive template. DataError for one that is missing or damaged; the next call tries again.
  Task<Ref<SceneObject>> Load(std::string id, CancelToken token);

 private:
  Owned<SceneObject> shelf;
  std::map<std::string, Ref<SceneObject>> templates;
  Semaphore gate{1};
};

}  // namespace orvessa
