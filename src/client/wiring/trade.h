#pragma once

namespace orvessa {

struct ClientFeatures;

// Connects the other places from which a trade with a player can begin.
void WireTrade(ClientFeatures& features);

}  // namespace orvessa
