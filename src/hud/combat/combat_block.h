#pragma once

#include "controls/movement/swimming.h"
#include "hud/combat/nearby_targets.h"
#include "hud/combat/target_card.h"

namespace orvessa {

// What the thumb fights with: the action button and its neighbours, and the card of the target. It belongs to one stay
// in the world, one language and one hand; CombatHud replaces it when any of them changes.
class CombatBlock {
 public:
  CombatBlock(CombatContext& context, bool leftHanded);

  // False once the layer has been cleared.
  bool Stands() const { return bool(root); }
  // Once a frame.
  void FollowTarget();
  Rect PrimaryActionBounds() const { return attack->PanelRect(); }
  const NearbyTargets& Nearby() const { return nearby; }

 private:
  const WorldEntity* ActionTarget() const;
  bool StoreReady(const WorldEntity* actor) const { return actor && actor == c.Target() && c.combat.StoreTarget(); }
  void Attack();
  void RefreshAttack();
  void PlaceCancelAction();
  void BuildSwimDepthButtons();
  void AddSwimButton(ToolkitUI::Parent group, Swimming::Way way, const ButtonOptions& options);

  enum class Offer { Attack, Talk, Store };

  CombatContext& c;
  HudElement root;  // as large as the layer
  Ref<Element> actions, targetPlace, attack, cancel;
  Ref<ToolkitGlyph> attackGlyph;
  std::optional<Offer> shownOffer;
  NearbyTargets nearby;
  std::int64_t shownTargetRevision = -1;
  std::optional<TargetCard> card;
};

}  // namespace orvessa
