#pragma once

namespace orvessa {

struct ClientFeatures;

// Connects the service windows to the features built on top of them: bodies, and parts of the HUD.
void WireServices(ClientFeatures& features);

}  // namespace orvessa
