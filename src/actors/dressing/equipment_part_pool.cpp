/*
 * Recycles equipment models, so that dressing an avatar does not have to clone a template each
 * time. Rent hands out an idle instance of the same template or clones a new one, and Return puts
 * an instance back into the state recorded in its Part and parks it under the pool. Storage tracks
 * rented and idle instances alike. Instances whose template or pieces are gone are destroyed
 * instead of reused. Rent returns inactive instances, so the caller has to activate them.
 */
#include "actors/dressing/equipment_part_pool.h"

#include <algorithm>
#include <unordered_map>
#include <vector>

#include "actors/dressing/native_armor_pose_bridge.h"
#include "actors/dressing/scene_wide.h"
#include "engine/render/renderer.h"
#include "measure/game_performance.h"
#include "models/templates/avatar_template_resources.h"

namespace orvessa {
namespace {

// An instance, and how it stood when it was cloned.
struct Part {
  struct Node {
    Ref<SceneObject> object;
    Pose pose;
  };
  struct Skin {
    Ref<SkinnedRenderer> renderer;
    std::vector<Ref<SceneObject>> bones;
    Ref<SceneObject> root;
    Bounds bounds;
  };

  Part(SceneObject& instance, Ref<SceneObject> original);
  // Restores the original state. Returns false when part of the instance is gone.
  bool Restore() const;

  Ref<SceneObject> original;
  std::vector<Node> nodes;
  std::vector<Skin> skins;
  bool idle = false;
};

// Has to run right after cloning, before bones are rebound or nodes moved, since Restore can only
// go back to what is recorded here. Inactive objects are included.
Part::Part(SceneObject& instance, Ref<SceneObject> original) : original(original) {
  std::vector<SceneObject*> objects;
  instance.Collect(objects, Include::Everything);
  for (SceneObject* object : objects) nodes.push_back({object, object->Local()});
  std::vector<SkinnedRenderer*> renderers;
  instance.Collect(renderers, Include::Everything);
  for (SkinnedRenderer* skin : renderers) skins.push_back({skin, skin->bones, skin->rootBone, skin->localBounds});
}

// Can stop halfway and leave the instance partly restored; Return then drops it.
bool Part::Restore() const {
  for (const Skin& skin : skins) {
    if (!skin.renderer) return false;
    Destroy(skin.renderer->Owner().Find<NativeArmorPoseBridge>());
    skin.renderer->bones = skin.bones;
    skin.renderer->rootBone = skin.root;
    skin.renderer->localBounds = skin.bounds;
  }
  for (const Node& node : nodes) {
    if (!node.object) return false;
    node.object->SetLocal(node.pose);
  }
  return true;
}

struct Storage final : Component {
  // Takes the Ref by value, because callers pass elements of the idle list, which the first erase
  // removes. The entry in made stays until DropRetired.
  void Drop(Ref<SceneObject> instance) {
    std::erase(idle, instance);
    parts.erase(instance);
    Destroy(instance);
  }
  void DropDeadIdle() {
    // Runs backwards, because Drop removes the current element and would shift those that are
    // still to be checked.
    for (std::size_t at = idle.size(); at-- > 0;)
      if (!idle[at] || !parts.at(idle[at]).original) Drop(idle[at]);
  }

  std::unordered_map<Ref<SceneObject>, Part> parts;  // rented and idle
  std::vector<Ref<SceneObject>> idle;                // oldest first
  std::vector<Ref<SceneObject>> made;                // all of `parts` and some that are gone; faster to iterate
};

using Pool = SceneWide<Storage>;

}  // namespace

SceneObject& EquipmentPartPool::Rent(Ref<SceneObject> original, SceneObject& parent) {
  // A Ref that was never set passes this check. Its instance is not reused, because Return finds
  // no template for it and drops it.
  if (original.WasSet() && !original) throw IoError("Equipment template was unloaded");
  Storage& pool = Pool::Get("Idle equipment parts");
  pool.DropDeadIdle();
  const auto waiting = std::ranges::find(pool.idle, original, [&](auto idle) { return pool.parts.at(idle).original; });
  if (waiting != pool.idle.end()) {
    SceneObject& instance = **waiting;
    pool.idle.erase(waiting);
    pool.parts.at(instance).idle = false;
    instance.SetParent(&parent);
    GamePerformance::Increment("Actors.EquipmentPoolHits");
    return instance;
  }
  SceneObject& instance = AvatarTemplateResources::Clone(original, &parent);
  instance.SetActive(false);
  pool.parts.try_emplace(instance, instance, original);
  pool.made.push_back(instance);
  GamePerformance::Increment("Actors.EquipmentPoolMisses");
  return instance;
}

bool EquipmentPartPool::Return(Ref<SceneObject> instance) {
  Storage* pool = Pool::Find();
  if (!pool || !pool->parts.contains(instance)) return false;
  Part& part = pool->parts.at(instance);
  // A second Return must not add the instance to the idle list again, or it could be rented to two
  // owners at once.
  if (part.idle) return true;
  if (instance) instance->SetActive(false);
  if (!instance || instance->IsDying() || !part.original || !part.Restore()) {
    pool->Drop(instance);
    return true;
  }
  instance->SetParent(&pool->Owner());
  part.idle = true;
  pool->idle.push_back(instance);
  // Each Return adds one instance, so dropping the oldest is enough to get back to the limit.
  if (std::ssize(pool->idle) > IdleLimit) pool->Drop(pool->idle.front());
  GamePerformance::Counter("Actors.IdleEquipmentParts", std::ssize(pool->idle));
  return true;
}

// Return gives false for an object that the pool does not track, or when there is no pool; such
// objects are destroyed here.
void EquipmentPartPool::Release(Ref<SceneObject> instance) {
  if (!Return(instance)) Destroy(instance);
}

void EquipmentPartPool::DropRetired() {
  Storage* pool = Pool::Find();
  if (!pool) return;
  pool->DropDeadIdle();
  // This pass also finds rented instances that were destroyed elsewhere: they never went through
  // Return, so the idle list does not contain them.
  std::erase_if(pool->made, [&](Ref<SceneObject> instance) {
    if (!instance) pool->parts.erase(instance);
    return !instance;
  });
}

void EquipmentPartPool::TrimUnused() {
  Storage* pool = Pool::Find();
  while (pool && !pool->idle.empty()) pool->Drop(pool->idle.front());
}

int EquipmentPartPool::IdleCount() { return Pool::Find() ? int(Pool::Find()->idle.size()) : 0; }

int EquipmentPartPool::TrackedCount() { return Pool::Find() ? int(Pool::Find()->parts.size()) : 0; }

}  // namespace orvessa
