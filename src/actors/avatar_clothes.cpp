/*
 * Dresses one body for a portrait and puts its weapons and armour behind a single interface.
 * DressForPortrait adds the dressing components to the body, hands them the appearance and the
 * look, and returns a WornClothes. That object finds the same components on the body, so they must
 * be added first, and it forwards calls to them until its destruction retires both.
 */
#include "actors/avatar_clothes.h"

#include "actors/animation/combat_animation_selection.h"
#include "actors/dressing/actor_dresser.h"
#include "actors/dressing/avatar_armor.h"
#include "actors/dressing/avatar_equipment.h"

namespace orvessa {
namespace {

class WornClothes final : public AvatarClothes {
 public:
  explicit WornClothes(const SceneObject& body)
      : equipment(body.Find<AvatarEquipment>()), armor(body.Find<AvatarArmor>()) {}
  // Returns the parts to their pool, so that they are not destroyed with the body.
  ~WornClothes() override {
    if (equipment) equipment->Retire();
    if (armor) armor->Retire();
  }

  void ObserveLook(CharacterLook look) override { armor->ObserveLook(look); }
  // Either part alone is enough to report loading, and likewise a due retry.
  bool Loading() const override { return equipment->Loading() || armor->Loading(); }
  bool RetryDue() const override { return equipment->RetryDue() || armor->RetryDue(); }
  std::string Error() const override { return equipment->Error() + armor->Error(); }
  int WeaponCount() const override { return equipment->AttachedCount(); }
  int ArmorPartCount() const override { return armor->ActivePartCount(); }

  std::string_view IdleClip(ClipNames names) override {
    const std::string prefix = equipment->AnimationPrefix(ActorAction::Wait);
    const bool paired = WeaponVisualBinding::Paired(equipment->Family());
    const auto clipOf = [&](std::string_view wanted) {
      using Selection = CombatAnimationSelection;
      // Paired weapons accept only a clip of their own family, while other weapons take any clip
      // with the wanted prefix.
      return paired ? Selection::Select(names, wanted, ActorAction::Wait, Selection::Match::RequestedFamilyOnly)
                    : ClipWithPrefix(names, wanted);
    };
    std::string_view idle = clipOf(equipment->IdlePrefix());
    // The equipment's idle prefix has priority; the prefix for waiting is the second try.
    if (idle.empty()) idle = clipOf(prefix);
    // Reported before the throw, so the equipment also learns of a failed choice. For weapons that
    // are not paired, an empty result is allowed and leaves the choice to the caller.
    equipment->ReportPoseSelection(!idle.empty());
    if (idle.empty() && paired) throw DataError("Source paired weapon idle pose is absent: " + prefix);
    return idle;
  }

  std::string Describe() const override {
    return Concat("family=", equipment->Family(), " phase=", NameOf(equipment->Phase()),
                  " expected=", equipment->ExpectedItems(), " missing=", equipment->MissingBindings());
  }
  std::vector<Ref<SceneObject>> Weapons() const override { return equipment->AttachedParts(); }

 private:
  Ref<AvatarEquipment> equipment;
  Ref<AvatarArmor> armor;
};

}  // namespace

std::unique_ptr<AvatarClothes> DressForPortrait(const ContentHost* host, Clock& clock, const DressingOrder& order) {
  SceneObject& body = *order.body;
  AddPlayerDressing(
      body, body,
      {.host = host, .clock = clock, .profile = order.profile, .loadPart = order.loadPart, .mergeSkins = false});
  body.Find<AvatarEquipment>()->Observe(order.appearance);
  body.Find<AvatarArmor>()->ObserveLook(order.look);
  body.Find<AvatarArmor>()->Observe(order.appearance);
  // Holds references to the components, not copies, so later changes of look reach the parts
  // dressed here.
  return std::make_unique<WornClothes>(body);
}

}  // namespace orvessa
