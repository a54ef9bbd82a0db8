/*
 * Builds, moves, clones and destroys the trees of the scene. World matrices are worked out on
 * demand: a change marks the subtree stale, and the next read computes them, parents first.
 * Activity is spread at once instead, and components are told after all flags are set. Cloning and
 * destruction also go in stages: all nodes are copied before the first component, and all are
 * marked as dying before the first callback.
 */
#include "engine/scene/scene_object.h"

#include <algorithm>

#include "engine/engine.h"
#include "engine/scene/object_table.h"
#include "engine/scene/scene.h"
#include "runtime/log.h"

namespace engine {
namespace {

// For matrices whose last row is 0 0 0 1: a quarter less work than the full product.
Mat4 Chain(const Mat4& outer, const Mat4& inner) {
  const auto column = [&](int i) { return outer[0] * inner[i].x + outer[1] * inner[i].y + outer[2] * inner[i].z; };
  // The fourth column of `inner` ends in 1 and the others in 0, so only this one takes the
  // translation of `outer`.
  return {column(0), column(1), column(2), column(3) + outer[3]};
}

// Inverts a placement. A scale of zero cannot be undone: everything is then mapped to the origin.
Mat4 Undo(const Mat4& place) {
  Mat3 axes = glm::inverse(Mat3(place));
  if (!IsFinite(axes[0]) || !IsFinite(axes[1]) || !IsFinite(axes[2])) axes = Mat3(0);
  Mat4 inverse(axes);
  // For a scale of 2 at x = 6, the axes hold 0.5 and the translation becomes -3, so x = 6 leads
  // back to 0.
  inverse[3] = Vec4(axes * -Vec3(place[3]), 1);
  return inverse;
}

Vec3 AxisLengths(const Mat4& place) {
  return {glm::length(Vec3(place[0])), glm::length(Vec3(place[1])), glm::length(Vec3(place[2]))};
}

Vec3 Signs(Vec3 v) { return glm::mix(Vec3(1), Vec3(-1), glm::lessThan(v, Vec3(0))); }

}  // namespace

SceneObject& SceneObject::Create(std::string name, SceneObject* parent) {
  RequireMainThread("Creating a scene object");
  if (parent) parent->RequireAlive();
  std::vector<SceneObject*>& siblings = parent ? parent->children : Engine::Current().scene.roots;
  auto* object = new SceneObject(std::move(name));
  object->parent = parent;
  // Set directly, without RefreshActive, because a new object has no components to tell.
  object->activeInScene = !parent || parent->activeInScene;
  siblings.push_back(object);
  return *object;
}

// Links the clones below this one to their parents, but leaves it to Clone to enter the topmost
// among its siblings. `sources` receives the components depth first, the order in which Clone
// later arranges the copies.
SceneObject& SceneObject::CloneNodes(SceneObject* newParent, CloneMap& map,
                                     std::vector<Ref<Component>>& sources) const {
  auto* clone = new SceneObject(name);
  clone->parent = newParent;
  clone->local = local;
  clone->layer = layer;
  clone->active = active;
  clone->activeInScene = false;  // nothing runs before the whole clone stands
  map.entries[Id()] = {.clone = clone};
  for (Component* component : components) {
    map.entries[component->Id()] = {.target = clone, .state = CloneMap::Entry::Waiting};
    sources.push_back(component);
  }
  clone->children.reserve(children.size());
  for (const SceneObject* child : children) clone->children.push_back(&child->CloneNodes(clone, map, sources));
  return *clone;
}

SceneObject& SceneObject::Clone(SceneObject* newParent, Keep keep) const {
  RequireAlive();
  if (newParent) newParent->RequireAlive();
  CloneMap map;
  std::vector<Ref<Component>> sources;
  SceneObject& clone = CloneNodes(newParent, map, sources);
  clone.Siblings().push_back(&clone);
  // Destroys the half-built clone if anything below throws.
  Owned<SceneObject> unfinished(clone);
  if (keep == Keep::WorldPose) clone.SetLocal(PoseUnder(newParent));

  std::vector<Ref<Component>> copies = map(std::move(sources));
  // A component that another refers to was copied ahead of its turn.
  for (const Ref<Component>& copy : copies) {
    if (!copy) continue;
    std::vector<Component*>& list = copy->Owner().components;
    // Moving each copy to the end, in the order of the sources, restores that order: a list B, A
    // stays so after A's turn and becomes A, B after B's.
    std::erase(list, copy.Get());
    list.push_back(copy.Get());
  }
  unfinished.Release();
  // CloneNodes left activeInScene false everywhere, so an active clone is switched on here, as a
  // whole.
  clone.RefreshActive();
  return clone;
}

void SceneObject::Dispose() {
  // Plain pointers are safe here: what a callback destroys stays hollow until the frame ends.
  std::vector<SceneObject*> nodes;
  std::vector<Component*> parts;
  Collect(nodes, Include::Everything);
  Collect(parts, Include::Everything);
  // From here on Destroy ignores these objects and RequireAlive throws, so a callback can neither
  // destroy a part again nor add to the dying tree.
  for (SceneObject* node : nodes) ObjectTable::MarkDying(*node);
  for (Component* part : parts) ObjectTable::MarkDying(*part);

  // Every part goes through RefreshRunning before the first FinishLife. Refs to the parts stay
  // valid through both rounds, as Retire comes later.
  for (Component* part : parts) part->RefreshRunning();
  for (Component* part : parts) part->FinishLife();

  // Needs `parent` to find the list, so it must precede the loop that clears it.
  LeaveSiblings();
  for (Component* part : parts) ObjectTable::Retire(*part);
  for (SceneObject* node : nodes) {
    node->parent = nullptr;
    node->activeInScene = false;
    node->children.clear();
    node->components.clear();
    ObjectTable::Retire(*node);
  }
}

void SceneObject::RequireAlive() const {
  RequireMainThread("Building the scene");
  if (IsDying()) throw DisposedError(name);
}

void SceneObject::Attach(Component& component, Component::Life life) {
  components.push_back(&component);
  component.BeginLife(*this, life);
}

std::vector<SceneObject*>& SceneObject::Siblings() const {
  return parent ? parent->children : Engine::Current().scene.roots;
}

int SceneObject::Index() const {
  // Searches from the end, because the newest objects come and go most often.
  const std::vector<SceneObject*>& siblings = Siblings();
  // Counts the entries up to and including this one, less 1: for the last of three, 3 - 1 = 2. If
  // it is not found this gives 0 - 1 = -1, which LeaveSiblings checks for.
  return int(siblings.rend() - std::find(siblings.rbegin(), siblings.rend(), this)) - 1;
}

void SceneObject::LeaveSiblings() {
  if (const int index = Index(); index >= 0) Siblings().erase(Siblings().begin() + index);
}

void SceneObject::SetIndex(int index) {
  CheckMainThread("Moving a scene object");
  if (IsDying()) return;
  LeaveSiblings();
  std::vector<SceneObject*>& siblings = Siblings();
  // The index counts without the object itself: in A, B, C, moving A to 2 gives B, C, A. Larger
  // values also put it last.
  siblings.insert(siblings.begin() + std::clamp(index, 0, int(siblings.size())), this);
}

void SceneObject::SetParent(SceneObject* newParent, Keep keep) {
  CheckMainThread("Moving a scene object");
  if (IsDying() || newParent == parent) return;
  if (newParent) {
    newParent->RequireAlive();
    // IsUnder is true for the object itself too, so it cannot become its own parent either. A
    // cycle would make the walks up the parents endless.
    if (newParent->IsUnder(*this)) throw ArgumentError("An object cannot stand below itself", "parent");
  }
  // Must come before `parent` changes: PoseUnder reads the old chain, and LeaveSiblings searches
  // the old list.
  if (keep == Keep::WorldPose) SetLocal(PoseUnder(newParent));
  LeaveSiblings();
  parent = newParent;
  Siblings().push_back(this);
  // SetLocal may not have run, or may have found an equal pose, yet the world matrix depends on
  // the new parent.
  MarkWorldStale();
  RefreshActive();
}

SceneObject& SceneObject::Child(int index) const {
  if (index < 0 || index >= ChildCount()) throw RangeError("There is no such child", "index");
  return *children[std::size_t(index)];
}

SceneObject* SceneObject::AtPath(std::string_view path) const {
  if (path.empty()) return const_cast<SceneObject*>(this);
  // Names are compared whole instead of cutting the path, for a name may hold a slash.
  for (SceneObject* child : children) {
    if (!path.starts_with(child->name)) continue;
    const std::string_view rest = path.substr(child->name.size());
    if (rest.empty()) return child;
    // A failed branch does not end the search: for "a/b", a child "a" without a "b" is passed
    // over, and a sibling named "a/b" can still match.
    if (SceneObject* found = rest.front() == '/' ? child->AtPath(rest.substr(1)) : nullptr) return found;
  }
  return nullptr;
}

bool SceneObject::IsUnder(const SceneObject& root) const {
  const SceneObject* object = this;
  while (object && object != &root) object = object->parent;
  return object != nullptr;
}

void SceneObject::SetActive(bool value) {
  CheckMainThread("Activating a scene object");
  if (active == value) return;
  active = value;
  RefreshActive();
}

void SceneObject::RefreshActive() {
  if (IsDying()) return;
  // All flags first, so that every callback sees the whole change.
  std::vector<Ref<Component>> touched;
  // Collects Refs, because a callback may destroy components that are still waiting for their
  // turn.
  SpreadActive(touched);
  for (const Ref<Component>& component : touched) {
    if (component) component->RefreshRunning();
  }
}

void SceneObject::SpreadActive(std::vector<Ref<Component>>& touched) {
  const bool now = active && (!parent || parent->activeInScene);
  // Objects below depend on this flag and their own, so if it stays the same, nothing below can
  // change.
  if (now == activeInScene) return;
  activeInScene = now;
  touched.insert(touched.end(), components.begin(), components.end());
  for (SceneObject* child : children) child->SpreadActive(touched);
}

void SceneObject::SetLayer(int value, bool withChildren) {
  CheckMainThread("Changing a layer");
  if (value < 0 || value >= LayerCount) throw RangeError("A layer is a number from 0 to 31", "layer");
  layer = value;
  // Called even if the layer is the same as before.
  for (Component* component : components) component->OnMoved();
  if (!withChildren) return;
  for (SceneObject* child : children) child->SetLayer(value, true);
}

void SceneObject::SetLocal(const Pose& pose) {
  CheckMainThread("Changing a pose");
  if (pose == local) return;
  if (!IsFinite(pose)) {
    // The flag is never reset, so each object warns once in its life.
    if (!std::exchange(warnedOfPose, true)) LogWarning("[Scene] a pose of '", name, "' is not finite and was refused");
    return;
  }
  local = pose;
  MarkWorldStale();
}

void SceneObject::SetPosition(Vec3 world) {
  SetLocalPosition(parent ? MovePoint(parent->WorldToLocal(), world) : world);
}

Quat SceneObject::Rotation() const {
  Quat rotation = local.rotation;
  // Parents multiply from the left: 30 degrees about Y below a parent turned by 90 about Y gives
  // 120.
  for (const SceneObject* above = parent; above; above = above->parent) rotation = above->local.rotation * rotation;
  return glm::normalize(rotation);
}

void SceneObject::SetRotation(Quat world) {
  // The conjugate undoes a rotation only at unit length, which Rotation ensures by normalizing.
  // For a world turn of 120 degrees below a parent at 90 about the same axis, 30 remain.
  SetLocalRotation(parent ? glm::conjugate(parent->Rotation()) * world : world);
}

Vec3 SceneObject::WorldScale() const {
  Vec3 scale = AxisLengths(LocalToWorld());
  // Lengths are never negative, so the signs come from the chain: x scales of 3 below -2,
  // unrotated, give a length of 6 and then -6. Two negative scales cancel out.
  for (const SceneObject* object = this; object; object = object->parent) scale *= Signs(object->local.scale);
  return scale;
}

Pose SceneObject::PoseUnder(const SceneObject* other) const {
  const Mat4 relative = other ? Chain(other->WorldToLocal(), LocalToWorld()) : LocalToWorld();
  // Below a negative scale the chain of rotations no longer says where the axes point: only the matrix does.
  for (const SceneObject* above : {other, static_cast<const SceneObject*>(parent)}) {
    for (; above; above = above->parent) {
      if (Signs(above->local.scale) != Vec3(1)) return PoseOf(relative);
    }
  }
  const Quat rotation = other ? glm::conjugate(other->Rotation()) * Rotation() : Rotation();
  // Only the object's own scale can be negative here, so its signs suffice: a length of 2 with a
  // local x scale of -2 gives -2.
  return {Vec3(relative[3]), rotation, AxisLengths(relative) * Signs(local.scale)};
}

void SceneObject::MarkWorldStale() {
  // A stale object has only stale ones below it, so the walk may stop here. This also keeps
  // OnMoved from being called again before the next read.
  if (worldStale) return;
  worldStale = true;
  for (Component* component : components) component->OnMoved();
  for (SceneObject* child : children) child->MarkWorldStale();
}

void SceneObject::RefreshWorld() const {
  CheckMainThread("Reading a pose");
  // Reading the parent's matrix refreshes all stale parents first, so no fresh object stands below
  // a stale one.
  localToWorld = parent ? Chain(parent->LocalToWorld(), Place(local)) : Place(local);
  worldStale = false;
  // Skips 0 when the counter wraps, because inverseRevision uses 0 for an inverse that was never
  // computed.
  if (++poseRevision == 0) poseRevision = 1;
}

const Mat4& SceneObject::WorldToLocal() const {
  // PoseRevision refreshes a stale localToWorld first, so Undo works on the current matrix. The
  // inverse is computed once per revision, and only if asked for.
  if (inverseRevision != PoseRevision()) {
    worldToLocal = Undo(localToWorld);
    inverseRevision = poseRevision;
  }
  return worldToLocal;
}

}  // namespace engine
