#pragma once

namespace orvessa {

struct ClientFeatures;

// Makes the fighting side of the HUD and joins it to the interface pass.
void WireCombatHud(ClientFeatures& features);

}  // namespace orvessa
