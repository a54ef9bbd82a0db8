#pragma once

namespace orvessa {

struct ClientFeatures;

// Creates the part of the HUD that is about others, and joins it to the interface pass.
void WireOthersHud(ClientFeatures& features);

}  // namespace orvessa
