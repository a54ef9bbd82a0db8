#pragma once

namespace orvessa {

struct ClientFeatures;

// Tells the effects when to load, and when what flies has to go.
void WireEffects(ClientFeatures& features);

}  // namespace orvessa
