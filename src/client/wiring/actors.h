#pragma once

namespace orvessa {

struct ClientFeatures;

// Tells the actors of the entries into a world, and gives their pass what stands above them.
void WireActors(ClientFeatures& features);

}  // namespace orvessa
