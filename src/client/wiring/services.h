#pragma once

namespace orvessa {

struct ClientFeatures;

// Hands the windows of the services what stands above them: bodies, and parts of the HUD.
void WireServices(ClientFeatures& features);

}  // namespace orvessa
