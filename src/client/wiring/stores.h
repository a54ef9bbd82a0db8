#pragma once

namespace orvessa {

struct ClientFeatures;

// Connects private stores and workshops to what opens them: the world, the shortcut bar and the actions.
void WireStores(ClientFeatures& features);

}  // namespace orvessa
