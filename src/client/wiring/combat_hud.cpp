/*
 * Creates the fighting part of the HUD from the HUD and the movement, which must both exist, and
 * joins it to the packets.
 */
#include "client/wiring/combat_hud.h"

#include "client/client_features.h"
#include "controls/control_features.h"
#include "hud/combat_features.h"

namespace orvessa {

void WireCombatHud(ClientFeatures& f) {
  f.fighting = std::make_unique<CombatFeatures>(*f.hud, f.controls->movement);
  f.fighting->Join(f.packets, f.uiPass);
}

}  // namespace orvessa
