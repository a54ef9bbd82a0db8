#pragma once

namespace orvessa {

struct ClientFeatures;

// The small pictures beside names, and the large emblems in the world.
void WireCrests(ClientFeatures& features);

}  // namespace orvessa
