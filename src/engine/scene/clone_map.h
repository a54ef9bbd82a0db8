#pragma once

#include <unordered_map>
#include <vector>

#include "engine/scene/object.h"

namespace engine {

class Component;
class SceneObject;

/// Maps the objects and components of a subtree to their copies, while the subtree is cloned.
class CloneMap {
 public:
  /// Returns the copy of `source`. References to objects outside the subtree stay as they are; references to a
  /// component that is not copied become empty.
  template <class T>
  Ref<T> operator()(Ref<T> source) const {
    T* object = source.Get();
    return object ? Ref<T>(static_cast<T*>(CloneOf(*object))) : source;
  }
  template <class T>
  std::vector<Ref<T>> operator()(std::vector<Ref<T>> sources) const {
    for (Ref<T>& ref : sources) ref = (*this)(ref);
    return sources;
  }

 private:
  friend class SceneObject;

  struct Entry {
    Ref<Object> clone;
    Ref<SceneObject> target;  // components only: object that the copy is added to
    ObjectId newestBefore = 0;
    enum { Waiting, Copying, Done } state = Done;
  };

  /// Copies a component when it is first asked for, so that references between components need no second round.
  Object* CloneOf(Object& source) const;

  mutable std::unordered_map<ObjectId, Entry> entries;
};

}  // namespace engine
