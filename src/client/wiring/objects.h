#pragma once

namespace orvessa {

struct ClientFeatures;

// Makes the things of the world, and gives them their places among the actors and in the HUD.
void WireObjects(ClientFeatures& f);

}  // namespace orvessa
