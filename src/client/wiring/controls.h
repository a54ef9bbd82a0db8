#pragma once

namespace orvessa {

struct ClientFeatures;

// Joins the controls to the entry into the world, to the windows and to the packets.
void WireControls(ClientFeatures& features);

}  // namespace orvessa
