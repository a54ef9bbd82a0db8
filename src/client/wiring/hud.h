#pragma once

namespace orvessa {

struct ClientFeatures;

// Makes the HUD and gives it its blocks.
void WireHud(ClientFeatures& features);

}  // namespace orvessa
