#pragma once

#include <memory>

#include "hud/combat/combat_block.h"
#include "hud/combat/social_retry.h"

namespace orvessa {

class HudFeatures;

// The combat part of the HUD: adds its blocks to the layer, and keeps the state that outlives them.
class CombatHud {
 public:
  CombatHud(HudFeatures& hud, Movement& movement);
  ~CombatHud();

  // Once a frame.
  void Update();
  // After a disconnect.
  void Reset();
  // True when the combat block could not be built: CombatFallback is drawn instead.
  bool FallsBack() const { return fallsBack; }
  // True while an NPC speaks: a button that ends the talk then takes the action button's place.
  bool DialogueCloseWanted() const;
  void BuildDialogueCloseAction(ToolkitUI::Parent modal);

  CombatContext& Context() { return c; }

  SocialRetry gestures;

 private:
  bool Stands() const { return block && block->Stands(); }
  void BuildToolkitCombat();
  void ShowNotice();
  void BuildForceAttackToolbarButton(ToolkitUI::Parent toolbar);

  CombatContext c;
  std::unique_ptr<CombatBlock> block;
  bool fallsBack = false;
  Ref<Element> noticePane;
  Ref<Label> notice;
  Rect primaryActionBounds;  // as last seen without a window over it
};

}  // namespace orvessa
