#pragma once

#include <unordered_map>
#include <vector>

#include "engine/scene/scene_object.h"
#include "settings/base.h"

namespace engine {
class Renderer;
}

namespace orvessa {

// Keeps the bodies of actors who have left for the next ones of their kind, because cloning one is dear. A body that
// comes back is made exactly what it was as a fresh clone.
class AvatarBodyPool {
 public:
  static constexpr int IdleLimit = 24, IdlePerTemplate = 4;

  explicit AvatarBodyPool(SceneObject& parent);
  ~AvatarBodyPool();

  // Inactive.
  SceneObject& Rent(SceneObject& original, SceneObject& parent);
  // False: it is not taken, and the caller destroys it.
  bool Return(Ref<SceneObject> body);

  // These two also see to the pool of equipment parts.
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
    ObjectId newestNode = 0;  // its own nodes are those from the body's id up to this one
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
