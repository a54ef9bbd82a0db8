#pragma once

#include <functional>
#include <memory>

#include "hud/combat/combat_block.h"
#include "hud/combat/social_retry.h"

namespace orvessa {

class HudFeatures;

// The fighting side of the HUD: it adds its blocks to the layer, and keeps what outlives them.
class CombatHud {
 public:
  CombatHud(HudFeatures& hud, Movement& movement);
  ~CombatHud();

  // Once a frame.
  void Update();
  // After a disconnect.
  void Reset();
  // The block could not be built: CombatFallback is to be drawn.
  bool FallsBack() const { return fallsBack; }
  // While an NPC speaks, the action button's place ends the talk.
  bool DialogueCloseWanted() const;
  void BuildDialogueCloseAction(ToolkitUI::Parent modal);

  CombatContext& Context() { return c; }

  // Whether a finger there may also turn the camera, beside the targets nearby. May be empty.
  std::function<bool(const Ref<Element>& picked)> passesThrough;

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
  Rect primaryActionBounds;  // as it was last seen
};

}  // namespace orvessa
