#pragma once

#include "hud/combat/combat_block.h"

namespace orvessa {

// Keeps a combat block in the HUD layer for as long as the player is in the world.
class CombatHud {
 public:
  explicit CombatHud(CombatContext context);
  ~CombatHud();

  // Once a frame.
  void Update(bool inWorld);
  void BuildForceAttackToolbarButton(ToolkitUI::Parent toolbar);
  // While an NPC speaks, the action button's place ends the talk.
  bool DialogueCloseWanted() const;
  void BuildDialogueCloseAction(ToolkitUI::Parent modal);

  const CombatContext& Context() const { return c; }

 private:
  struct BuiltFor {
    std::shared_ptr<const void> stay;
    int language = 0;
    bool leftHanded = false;
    bool operator==(const BuiltFor&) const = default;
  };

  CombatContext c;
  BuiltFor builtFor;
  std::optional<CombatBlock> block;
};

}  // namespace orvessa
