#pragma once

#include <functional>
#include <map>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "actors/dressing/avatar_appearance.h"
#include "actors/dressing/held_weapons.h"
#include "actors/prefetch/appearance_retry.h"
#include "host/models/model_lookup.h"
#include "state/world/equipment_appearance.h"

namespace orvessa {

struct WorldEntity;

// Weapons in a player's hands, and the clips that go with them.
class AvatarEquipment final : public Component, public IWeaponModels {
 public:
  static constexpr int RightHandSlot = 7, LeftHandSlot = 8;

  // Both functions use the built-in catalog. Returns null for an item without a model.
  static const ExternalWeaponBinding* LocalWeaponBinding(int item);
  static bool IsBowAppearance(const WorldEntity& actor);

  explicit AvatarEquipment(Clock& clock = Clock::System()) : clock(clock) {}

  // Without a lookup the built-in catalog is used.
  void Initialize(SceneObject& model, LoadPartTemplate loader, WeaponLookup appearanceLookup = {});
  // Shows the weapons. Does nothing if they are unchanged, unless a retry is due. DataError for an invalid binding.
  void Observe(const EquipmentAppearance& equipment);
  // Cancels running work and returns the models to their pool.
  void Retire();

  // Prefix of an action's clips with this weapon: "run_2HS_". Valid until the next call.
  const std::string& AnimationPrefix(std::string_view action);
  const std::string& AnimationSelectionKey(std::string_view action);
  void ReportPoseSelection(bool available);

  const std::string& Family() const { return hands.family; }
  const std::string& PoseFamily() const { return hands.poseFamily; }
  // Prefix of the weapon's own idle clip; empty when it has none.
  const std::string& IdlePrefix() const { return hands.idlePrefix; }
  bool Shield() const { return hands.shield; }
  bool CurrentPoseMissing() const { return hands.poseMissing; }

  int Generation() const override { return generation; }
  SceneObject* WeaponModel(bool left) const override { return attached.Model(left); }
  int AttachedCount() const { return attached.Count(); }
  std::vector<Ref<SceneObject>> AttachedParts() const { return attached.Parts(); }

  bool HasFishingRod() const { return hands.rod && hands.rodHand; }
  SceneObject* FishingHandAnchor() const { return HasFishingRod() ? hands.rodHand.Get() : nullptr; }
  // Position of the rod's tip in world space.
  std::optional<Vec3> TryFishingLineOrigin() const;

  bool AppearanceKnown() const { return current.has_value(); }
  bool Loading() const { return loading; }
  bool RetryDue() const { return phase == AvatarAppearancePhase::Failed && retry.Due(clock.Now()); }
  AvatarAppearancePhase Phase() const { return phase; }
  AvatarAppearancePhase FailurePhase() const { return failurePhase; }
  const std::string& Error() const { return error; }
  int ExpectedItems() const { return hands.expectedItems; }
  int ExpectedAttachments() const { return hands.expectedAttachments; }
  int PendingAttachments() const { return loading ? std::max(0, hands.expectedAttachments - AttachedCount()) : 0; }
  int VisualOverrides() const { return hands.visualOverrides; }
  int MissingBindings() const { return hands.missingBindings; }
  bool MissingRightHandBinding() const { return hands.missingRightHandBinding; }

  void OnDestroy() override { Retire(); }

 private:
  using Texts = std::map<std::string, std::string, std::less<>>;

  // Everything that is reset when the appearance changes.
  struct Hands {
    std::string family = "Hand", poseFamily = "Hand", idlePrefix;
    bool shield = false, poseMissing = false, missingRightHandBinding = false;
    int expectedItems = 0, expectedAttachments = 0, visualOverrides = 0, missingBindings = 0;
    Texts prefixes, selectionKeys;
    Ref<SceneObject> rod, rodHand;
    std::optional<Vec3> rodTip;  // in the rod's space
  };

  void Abandon();
  std::vector<ExternalWeaponBinding> Choose();
  std::optional<ExternalWeaponBinding> Look(int item);
  Task<> Attach(std::vector<ExternalWeaponBinding> weapons, CancelToken token);
  Task<> AttachOne(ExternalWeaponBinding weapon, CancelToken token);
  SceneObject& FindBone(bool left, bool shield) const;
  const std::string& Remember(Texts& cache, std::string_view action, std::string text);

  Clock& clock;
  Ref<SceneObject> rig;
  LoadPartTemplate load;
  WeaponLookup lookup;

  std::optional<EquipmentAppearance> current;
  Hands hands;
  HeldWeapons attached;
  std::string uncached;

  CancelSource pending;
  AppearanceRetry retry;
  int generation = 0;
  bool loading = false;
  AvatarAppearancePhase phase{}, failurePhase{};
  std::string error;
};

}  // namespace orvessa
