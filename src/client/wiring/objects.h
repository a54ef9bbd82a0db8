#pragma once

namespace orvessa {

struct ClientFeatures;

// Creates the objects of the world, and connects them to the actors and the HUD.
void WireObjects(ClientFeatures& f);

}  // namespace orvessa
