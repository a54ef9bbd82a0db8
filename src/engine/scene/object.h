#pragma once

#include <compare>
#include <cstddef>
#include <cstdint>
#include <functional>
#include <string>
#include <type_traits>
#include <utility>

#include "engine/base.h"

namespace engine {

/// Ids count up from 1 in the order of creation, and are never reused in a process. 0 means no object.
using ObjectId = std::uint32_t;

template <class T>
class Ref;

/// Base of everything that can be destroyed while others still refer to it. Created with `new` on the main thread,
/// destroyed with Destroy.
class Object {
 public:
  Object(const Object&) = delete;
  Object& operator=(const Object&) = delete;

  ObjectId Id() const { return objectId; }
  /// True from the moment in which its destruction begins.
  bool IsDying() const { return dying; }

  std::string name;

 protected:
  explicit Object(std::string name = {});
  /// Runs at the end of the frame in which the object was destroyed.
  virtual ~Object();
  /// Runs once inside Destroy, while Refs still lead here: the place to free GPU memory, large arrays and children.
  virtual void Dispose() {}

 private:
  template <class>
  friend class Ref;
  friend class ObjectTable;

  ObjectId objectId = 0;
  std::uint32_t objectSlot = 0;
  bool dying = false;
  bool heldByOwned = false;
};

namespace detail {

/// Slots are used again, ids are not: a Ref is alive while its slot still shows its id.
struct ObjectSlot {
  Object* object = nullptr;
  ObjectId id = 0;
};
extern ObjectSlot* objectSlots;

[[noreturn]] void ThrowObjectGone(ObjectId id);

template <class From, class To>
concept LeadsTo = std::is_same_v<To, Object> || std::is_convertible_v<From*, To*>;

}  // namespace detail

/// A weak reference to an object. It can be copied, compared and hashed on any thread, but dereferenced only on the
/// main thread.
template <class T>
class Ref {
 public:
  Ref() = default;
  Ref(T* object) {
    if (const Object* base = object) {
      slot = base->objectSlot;
      id = base->objectId;
    }
  }
  Ref(std::nullptr_t) {}
  Ref(T& object) : Ref(&object) {}
  template <detail::LeadsTo<T> U>
  Ref(const Ref<U>& other) : slot(other.slot), id(other.id) {}

  /// Null when the reference was never set or the object has been destroyed.
  T* Get() const { return static_cast<T*>(Follow()); }
  explicit operator bool() const { return Follow() != nullptr; }
  /// Throws DisposedError instead of giving nothing.
  T* operator->() const { return &**this; }
  T& operator*() const {
    T* object = Get();
    if (!object) detail::ThrowObjectGone(id);
    return *object;
  }
  /// Does not change when the object is destroyed, so an entry can still be found and erased by it.
  ObjectId Id() const { return id; }
  bool WasSet() const { return id != 0; }

  friend bool operator==(const Ref& a, const Ref& b) { return a.id == b.id; }
  friend std::strong_ordering operator<=>(const Ref& a, const Ref& b) { return a.id <=> b.id; }
  template <class U>
  bool operator==(const Ref<U>& other) const {
    return id == other.Id();
  }

 private:
  template <class>
  friend class Ref;

  Object* Follow() const {
    CheckMainThread("Following a Ref");
    const detail::ObjectSlot& found = detail::objectSlots[slot];
    return found.id == id ? found.object : nullptr;
  }

  std::uint32_t slot = 0;
  ObjectId id = 0;
};

/// Empty when the object is gone or is no T.
template <class T, class U>
Ref<T> RefAs(const Ref<U>& ref) {
  return dynamic_cast<T*>(ref.Get());
}

/// Destroys the object at once; only the emptied C++ object stays until the frame ends. Ignores objects that are
/// already destroyed.
void Destroy(Ref<Object> object);

int LiveObjectCount();

namespace detail {
void SetOwned(Ref<Object> object, bool owned);
void DropOwned(Ref<Object> object) noexcept;
}  // namespace detail

/// Destroys what it holds. May be dropped on any thread: off the main thread the destruction is posted there.
template <class T>
class Owned {
 public:
  Owned() = default;
  Owned(std::nullptr_t) {}
  explicit Owned(T* object) : Owned(Ref<T>(object)) {}
  explicit Owned(T& object) : Owned(Ref<T>(object)) {}
  explicit Owned(Ref<T> object) : ref(object) { detail::SetOwned(ref, true); }
  Owned(Owned&& other) noexcept : ref(std::exchange(other.ref, {})) {}
  template <detail::LeadsTo<T> U>
  Owned(Owned<U>&& other) noexcept : ref(std::exchange(other.ref, {})) {}
  Owned& operator=(Owned other) noexcept {
    std::swap(ref, other.ref);
    return *this;
  }
  ~Owned() { Reset(); }

  T* Get() const { return ref.Get(); }
  explicit operator bool() const { return bool(ref); }
  T* operator->() const { return &*ref; }
  T& operator*() const { return *ref; }
  ObjectId Id() const { return ref.Id(); }
  template <class U>
    requires detail::LeadsTo<T, U>
  operator Ref<U>() const {
    return ref;
  }

  /// Hands the duty to destroy it over to the caller.
  Ref<T> Release() {
    detail::SetOwned(ref, false);
    return std::exchange(ref, {});
  }
  void Reset() noexcept {
    if (ref.WasSet()) detail::DropOwned(std::exchange(ref, {}));
  }

 private:
  template <class>
  friend class Owned;

  Ref<T> ref;
};

template <class T, class... A>
Owned<T> MakeOwned(A&&... arguments) {
  return Owned<T>(new T(std::forward<A>(arguments)...));
}

}  // namespace engine

template <class T>
struct std::hash<engine::Ref<T>> {
  std::size_t operator()(const engine::Ref<T>& ref) const noexcept { return ref.Id(); }
};
