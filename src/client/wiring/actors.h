#pragma once

namespace orvessa {

struct ClientFeatures;

// Connects the actors to the entries into a world, and their pass to the features built on top of them.
void WireActors(ClientFeatures& features);

}  // namespace orvessa
