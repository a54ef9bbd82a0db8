/*
 * Looks up the copy of an object during cloning, and makes the copy of a component on first
 * request. An entry passes from Waiting through Copying to Done, and an object without an entry
 * stands for itself. CloneTo receives this map, so copying one component can lead to copying
 * others in the middle of it.
 */
#include "engine/scene/clone_map.h"

#include <typeinfo>

#include "engine/scene/scene_object.h"

namespace engine {

Object* CloneMap::CloneOf(Object& source) const {
  const auto found = entries.find(source.Id());
  if (found == entries.end()) return &source;
  Entry& entry = found->second;
  if (entry.state == Entry::Done || !entry.target) return entry.clone.Get();

  if (entry.state == Entry::Copying) {
    // Components that refer to each other: the copy is the one that its CloneTo has added by now.
    for (Component* added : entry.target->Components()) {
      // Relies on later components having greater ids; the exact type tells the copy from other
      // components added meanwhile.
      if (added->Id() > entry.newestBefore && typeid(*added) == typeid(source)) return added;
    }
    return nullptr;
  }

  const auto present = entry.target->Components();
  entry.newestBefore = present.empty() ? 0 : present.back()->Id();
  // Must be set before CloneTo: two components that refer to each other would otherwise copy each
  // other without end.
  entry.state = Entry::Copying;
  const auto& original = static_cast<const Component&>(source);
  Component* copy = original.CloneTo(*entry.target, *this);
  if (copy) {
    copy->name = original.name;
    copy->SetEnabled(original.IsEnabled());
  }
  entry.clone = copy;
  entry.state = Entry::Done;
  return entry.clone.Get();
}

}  // namespace engine
