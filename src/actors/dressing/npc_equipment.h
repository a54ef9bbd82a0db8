#pragma once

#include <functional>
#include <memory>
#include <optional>
#include <string>

#include "actors/dressing/avatar_appearance.h"
#include "actors/dressing/held_weapons.h"
#include "host/models/model_lookup.h"
#include "state/world/equipment_appearance.h"

namespace orvessa {

class NpcHands;

// Items in an NPC's hands. An item that cannot be shown is reported once, and does not affect the other.
class NpcEquipment final : public Component, public IWeaponModels {
 public:
  explicit NpcEquipment(Clock& clock = Clock::System());
  ~NpcEquipment() override;

  // `binding` may be null. `contentOwner` tells whether the other arguments still belong to the current content.
  void Initialize(SceneObject& model, LoadPartTemplate loader, WeaponLookup bindings, const WorldNPCBinding* binding,
                  std::function<bool()> contentOwner);
  // Shows the items. Does nothing if they are unchanged, unless a retry is pending.
  void Observe(const NpcEquipmentAppearance& appearance);
  // Removes the items and cancels running loads.
  void Release();

  bool RetryPending() const { return nextRetry && !loading && clock.Now() >= *nextRetry; }
  bool Loading() const { return loading; }
  const std::string& Error() const { return error; }
  int AttachedCount() const { return attached.Count(); }
  int Generation() const override { return generation; }
  SceneObject* WeaponModel(bool left) const override { return attached.Model(left); }

  void OnDisable() override { Release(); }
  void OnDestroy() override { Release(); }

 private:
  Task<> Equip(NpcEquipmentAppearance appearance, CancelToken token);
  void Fail(const std::exception& failure);

  Clock& clock;
  Ref<SceneObject> rig;
  LoadPartTemplate load;
  std::unique_ptr<NpcHands> hands;
  std::function<bool()> ownerCurrent;

  std::optional<NpcEquipmentAppearance> current;
  HeldWeapons attached;
  CancelSource pending;
  std::optional<double> nextRetry;
  int generation = 0, retryCount = 0;
  bool loading = false;
  std::string error, lastReported;
};

}  // namespace orvessa
