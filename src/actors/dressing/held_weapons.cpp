/*
 * Holds rented weapon models in one list, whose first `shown` entries are visible and whose rest
 * are staged, so that several models can be attached one by one and then appear, or be dropped,
 * together.
 */
#include "actors/dressing/held_weapons.h"

#include "actors/dressing/equipment_part_pool.h"

namespace orvessa {

SceneObject& HeldWeapons::Stage(Ref<SceneObject> original, SceneObject& bone, const std::string& name, bool left,
                                int layer) {
  SceneObject& instance = EquipmentPartPool::Rent(original, bone);
  held.push_back({instance, left});
  instance.name = name + (left ? " left" : " right");
  instance.SetLayer(layer, true);
  return instance;
}

int HeldWeapons::Publish() {
  // With 1 model shown and 3 held, this activates entries 1 and 2 and returns 2.
  const std::size_t first = std::exchange(shown, held.size());
  for (std::size_t at = first; at < shown; ++at) held[at].instance->SetActive(true);
  return int(shown - first);
}

void HeldWeapons::ReleaseStaged() {
  for (; held.size() > shown; held.pop_back()) EquipmentPartPool::Release(held.back().instance);
}

void HeldWeapons::ReleaseAll() {
  // With the border at zero every model counts as staged, so the next call releases them all.
  shown = 0;
  ReleaseStaged();
}

SceneObject* HeldWeapons::Model(bool left) const {
  for (const Held& weapon : held)
    if (weapon.left == left && weapon.instance && weapon.instance->IsActiveInScene()) return weapon.instance.Get();
  return nullptr;
}

std::vector<Ref<SceneObject>> HeldWeapons::Parts() const {
  std::vector<Ref<SceneObject>> parts;
  for (std::size_t at = 0; at < shown; ++at) parts.push_back(held[at].instance);
  return parts;
}

}  // namespace orvessa
