#pragma once

namespace orvessa {

struct ClientFeatures;

// Who else begins a trade with a player.
void WireTrade(ClientFeatures& features);

}  // namespace orvessa
