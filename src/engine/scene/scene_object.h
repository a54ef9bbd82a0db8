#pragma once

#include <cstdint>
#include <span>
#include <string>
#include <type_traits>
#include <utility>
#include <vector>

#include "engine/math.h"
#include "engine/scene/clone_map.h"
#include "engine/scene/component.h"
#include "engine/scene/object.h"

namespace engine {

enum class Keep { LocalPose, WorldPose };
enum class Include { ActiveOnly, Everything };

/// A named node of the scene: a pose, children and components.
/// Searches run depth first: parents before children, siblings in their order, components in the order of adding.
class SceneObject final : public Object {
 public:
  static constexpr int LayerCount = 32;

  static SceneObject& Create(std::string name, SceneObject* parent = nullptr);
  /// Copies the subtree. References inside it lead into the clone; meshes, materials and clips are shared.
  SceneObject& Clone(SceneObject* parent = nullptr, Keep keep = Keep::LocalPose) const;

  SceneObject* Parent() const { return parent; }
  /// The object becomes the last child of `parent`. Objects that are being destroyed are not moved.
  void SetParent(SceneObject* parent, Keep keep = Keep::LocalPose);
  int ChildCount() const { return int(children.size()); }
  SceneObject& Child(int index) const;
  /// Valid until the children change.
  std::span<SceneObject* const> Children() const { return children; }
  /// The object at a path of names such as "hips/spine"; itself for an empty path.
  SceneObject* AtPath(std::string_view path) const;
  /// Its index among its siblings.
  int Index() const;
  void SetIndex(int index);
  /// True for the root itself.
  bool IsUnder(const SceneObject& root) const;

  /// The object's own flag, regardless of its parents.
  bool IsActive() const { return active; }
  void SetActive(bool active);
  /// True when the object and all its parents are active.
  bool IsActiveInScene() const { return activeInScene; }
  int Layer() const { return layer; }
  void SetLayer(int layer, bool withChildren = false);

  // A pose with a number that is not finite is refused: one warning, and the old pose stays.
  Pose Local() const { return local; }
  void SetLocal(const Pose& pose);
  Vec3 LocalPosition() const { return local.position; }
  void SetLocalPosition(Vec3 position) { SetLocal({position, local.rotation, local.scale}); }
  Quat LocalRotation() const { return local.rotation; }
  void SetLocalRotation(Quat rotation) { SetLocal({local.position, rotation, local.scale}); }
  Vec3 LocalScale() const { return local.scale; }
  void SetLocalScale(Vec3 scale) { SetLocal({local.position, local.rotation, scale}); }

  Vec3 Position() const { return Vec3(LocalToWorld()[3]); }
  void SetPosition(Vec3 world);
  Quat Rotation() const;
  void SetRotation(Quat world);
  /// The scale along the object's own axes; only approximate for a rotated object under a non-uniform scale.
  Vec3 WorldScale() const;
  Vec3 Right() const { return Rotation() * Vec3(1, 0, 0); }
  Vec3 Up() const { return Rotation() * Vec3(0, 1, 0); }
  Vec3 Forward() const { return Rotation() * Vec3(0, 0, 1); }

  const Mat4& LocalToWorld() const {
    if (worldStale) RefreshWorld();
    return localToWorld;
  }
  const Mat4& WorldToLocal() const;
  /// Changes whenever LocalToWorld may have changed, and is never 0. For values that are computed from the pose and
  /// stored.
  std::uint32_t PoseRevision() const {
    if (worldStale) RefreshWorld();
    return poseRevision;
  }

  /// Adds a component, even if there are others of its type.
  template <class T, class... A>
  T& Add(A&&... arguments) {
    RequireAlive();
    T* component = new T(std::forward<A>(arguments)...);
    Attach(*component, Component::LifeOf<T>());
    return *component;
  }
  /// Valid until the components change.
  std::span<Component* const> Components() const { return components; }

  /// Searches this object only. For all searches here and below, T may be a base class or SceneObject itself.
  template <class T>
  T* Find() const {
    T* found = nullptr;
    VisitOwn<T>([&](T* match) { return (found = match) != nullptr; });
    return found;
  }
  /// Searches this object first, then those below it.
  template <class T>
  T* FindBelow(Include which) const {
    T* found = nullptr;
    VisitBelow<T>(which, [&](T* match) { return (found = match) != nullptr; });
    return found;
  }
  /// Searches this object first, then its parents, whether active or not.
  template <class T>
  T* FindAbove() const {
    for (const SceneObject* object = this; object; object = object->parent) {
      if (T* found = object->Find<T>()) return found;
    }
    return nullptr;
  }
  /// Collects the components of type T here and below; empties the list first.
  template <class T>
  void Collect(std::vector<T*>& found, Include which) const {
    found.clear();
    Append(found, which);
  }

 private:
  friend class Component;
  friend class Scene;

  explicit SceneObject(std::string name) : Object(std::move(name)) {}
  ~SceneObject() override = default;
  void Dispose() override;

  // The visits end as soon as `visit` gives true.
  template <class T, class F>
  bool VisitOwn(const F& visit) const {
    if constexpr (std::is_same_v<std::remove_const_t<T>, SceneObject>) {
      return visit(const_cast<SceneObject*>(this));
    } else {
      for (Component* component : components) {
        if (T* match = dynamic_cast<T*>(component); match && visit(match)) return true;
      }
      return false;
    }
  }
  template <class T, class F>
  bool VisitBelow(Include which, const F& visit) const {
    if (which == Include::ActiveOnly && !activeInScene) return false;
    if (VisitOwn<T>(visit)) return true;
    for (const SceneObject* child : children) {
      if (child->VisitBelow<T>(which, visit)) return true;
    }
    return false;
  }
  template <class T>
  void Append(std::vector<T*>& found, Include which) const {
    VisitBelow<T>(which, [&](T* match) {
      found.push_back(match);
      return false;
    });
  }

  void RequireAlive() const;
  void Attach(Component& component, Component::Life life);
  std::vector<SceneObject*>& Siblings() const;
  void LeaveSiblings();
  void RefreshActive();
  void SpreadActive(std::vector<Ref<Component>>& touched);
  Pose PoseUnder(const SceneObject* other) const;
  void MarkWorldStale();
  void RefreshWorld() const;
  SceneObject& CloneNodes(SceneObject* newParent, CloneMap& map, std::vector<Ref<Component>>& sources) const;

  SceneObject* parent = nullptr;
  std::vector<SceneObject*> children;
  Pose local;
  mutable bool worldStale = true;  // if so, then also everywhere below
  bool active = true, activeInScene = true, warnedOfPose = false;
  mutable std::uint32_t poseRevision = 0, inverseRevision = 0;
  int layer = 0;
  mutable Mat4 localToWorld{1}, worldToLocal{1};
  std::vector<Component*> components;
};

}  // namespace engine
