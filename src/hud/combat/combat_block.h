#pragma once

#include "controls/movement/swimming.h"
#include "hud/combat/combat_ring.h"
#include "hud/combat/nearby_targets.h"
#include "hud/combat/target_card.h"

namespace orvessa {

// The combat controls for the thumb: the action button and its neighbours, and the card of the target. Lives from one
// build of the layer to the next.
class CombatBlock {
 public:
  explicit CombatBlock(CombatContext& context);

  // False once the layer has been cleared.
  bool Stands() const { return bool(root); }
  // Once a frame.
  void FollowTarget();
  Rect PrimaryActionBounds() const { return attack->PanelRect(); }
  NearbyTargets& Nearby() { return nearby; }
  const CombatRing& Ring() const { return ring; }

 private:
  enum class Offer { Attack, Talk, Store };

  Ref<Element> BuildPrimaryButton();
  Ref<Element> BuildCancelActionButton();
  void BuildSwimDepthButtons();
  void AddSwimButton(ToolkitUI::Parent group, Swimming::Way way, const ButtonOptions& options);
  const WorldEntity* ActionTarget() const;
  Offer OfferFor(const WorldEntity* actor) const;
  void Attack();
  void RefreshAttack();

  CombatContext& c;
  HudElement root;
  Ref<Element> attack;
  Ref<ToolkitGlyph> attackGlyph;
  HudElement cancel;
  CombatRing ring;
  NearbyTargets nearby;
  std::optional<Offer> shownOffer;
  std::int64_t shownTargetRevision = -1;
  std::optional<TargetCard> card;
  bool showsDemo = false, held = false;
};

}  // namespace orvessa
