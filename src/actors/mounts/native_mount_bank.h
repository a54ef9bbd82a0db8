#pragma once

#include <map>
#include <string>

#include "engine/scene/scene_object.h"
#include "runtime/semaphore.h"
#include "settings/base.h"

namespace orvessa {

// The few mounts that come with the program, for content that has none. Each is checked against its hash and imported
// once, one at a time.
class NativeMountBank final : public MainTasks {
 public:
  explicit NativeMountBank(SceneObject& parent);
  // Ends all their clones too.
  ~NativeMountBank();

  // Empty for an NPC that is no such mount.
  static std::string_view Job(int npc);
  // An inactive template. DataError for one that is missing or damaged; the next call tries again.
  Task<Ref<SceneObject>> Load(std::string id, CancelToken token);

 private:
  Owned<SceneObject> shelf;
  std::map<std::string, Ref<SceneObject>> templates;
  Semaphore gate{1};
};

}  // namespace orvessa
