#pragma once

namespace orvessa {

struct ClientFeatures;

// Makes the part of the HUD that is about others, and joins it to the interface pass.
void WireOthersHud(ClientFeatures& features);

}  // namespace orvessa
