#pragma once

namespace orvessa {

struct ClientFeatures;

// Connects the small crests beside names, and the large emblems in the world.
void WireCrests(ClientFeatures& features);

}  // namespace orvessa
