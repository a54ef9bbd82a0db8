#pragma once

namespace orvessa {

struct ClientFeatures;

// Private stores and workshops: what opens them in the world, on the bar and among the actions.
void WireStores(ClientFeatures& features);

}  // namespace orvessa
