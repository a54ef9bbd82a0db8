#pragma once

#include <unordered_map>
#include <vector>

#include "engine/scene/scene_object.h"
#include "settings/base.h"

namespace engine {
class Renderer;
}

namespace orvessa {

// Keeps the bodies of removed actors for reuse, because cloning is expensive. A reused body is restored to the state of
// a fresh clone.
class AvatarBodyPool {
 public:
  static constexpr int IdleLimit = 24, IdlePerTemplate = 4;

  explicit AvatarBodyPool(SceneObject& parent);
  ~AvatarBodyPool();

  // Returns an inactive body.
  SceneObject& Rent(SceneObject& original, SceneObject& parent);
  // Returns false when the pool does not take the body; the caller must destroy it.
  bool Return(Ref<SceneObject> body);

  // Both also clean up the pool of equipment parts.
  void TrimUnused();
  void DropRetired();

  int IdleCount() const { return int(idle.size()); }
  int KnownCount() const { return int(entries.size()); }
  bool HasIdle(const SceneObject& original) const;

 private:
  struct Node {
    Ref<SceneObject> object, parent;
    Pose pose;
    bool active;
  };
  struct Entry {
    Ref<SceneObject> original;
    std::vector<Node> nodes;  // parents first
    std::vector<std::pair<Ref<Renderer>, bool>> skins;
    ObjectId newestNode = 0;  // the body's original nodes have ids from its own up to this one
    bool idle = false;
  };

  static Entry Describe(SceneObject& body, SceneObject& original);
  static bool Restore(SceneObject& body, const Entry& entry);
  template <class F>
  void DropIdle(F unwanted);

  Owned<SceneObject> storage;
  std::unordered_map<Ref<SceneObject>, Entry> entries;
  std::vector<Ref<SceneObject>> idle;  // the oldest first
};

}  // namespace orvessa
