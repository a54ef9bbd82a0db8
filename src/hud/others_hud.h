#pragma once

#include "hud/combat/combat_hud.h"
#include "hud/nameplates/nameplates.h"
#include "hud/observation/observation.h"
#include "hud/world_actions/nearby_loot.h"
#include "hud/world_actions/world_actions_panel.h"

namespace orvessa {

class UiPass;

// The part of the HUD that is about others: whom to fight, their names, their loot, and what follows a lost fight.
class OthersHud {
 public:
  OthersHud(HudFeatures& hud, Movement& movement);

  void Join(PacketChain& packets, UiPass& uiPass);
  // Call from OnGui. Draws what could not be built of elements. `safe` is in the units of the GUI.
  void DrawFallbacks(const Rect& safe);
  // After a disconnect.
  void Reset();

  CombatHud combat;
  Nameplates nameplates;
  WorldActionsPanel worldActions;
  NearbyLoot loot;
  Observation observation;
};

}  // namespace orvessa
