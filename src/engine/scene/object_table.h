#pragma once

#include <string>
#include <vector>

#include "engine/scene/object.h"

namespace engine {

/// Registers and destroys objects, for the engine itself and for trees that are destroyed as a whole. Process-wide.
class ObjectTable {
 public:
  /// Makes Destroy ignore the object; the caller then has to Retire it.
  static void MarkDying(Object& object) { object.dying = true; }
  /// Empties every Ref to it and keeps the hollow object for FreeHollow. A second call does nothing.
  static void Retire(Object& object);
  static void FreeHollow();

  /// Destroys whatever is alive, at the end of an engine.
  static void DestroyAll();
  /// Names of the objects that the last DestroyAll found and that no Owned has released since: nobody has destroyed
  /// them.
  static std::vector<std::string> Forgotten();

 private:
  friend class Object;
  friend void Destroy(Ref<Object> object);
  friend void detail::SetOwned(Ref<Object> object, bool owned);

  static void Enter(Object& object);
  static bool Leave(Object& object);
  static void Dispose(Object& object);
  static void SetOwned(Object& object, bool owned) { object.heldByOwned = owned; }
};

}  // namespace engine
