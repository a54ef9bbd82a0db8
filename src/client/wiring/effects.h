#pragma once

namespace orvessa {

struct ClientFeatures;

// Tells the effects when to load, and when to remove projectiles.
void WireEffects(ClientFeatures& features);

}  // namespace orvessa
