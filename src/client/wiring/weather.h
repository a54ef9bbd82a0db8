#pragma once

namespace orvessa {

struct ClientFeatures;

// Gives sky and weather the server's clocks, and lets actors leave tracks and carry light.
void WireWeather(ClientFeatures& f);

}  // namespace orvessa
