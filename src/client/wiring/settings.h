#pragma once

namespace orvessa {

struct ClientFeatures;

// Adds the settings to the panel, and hands their pages what they steer.
void WireSettings(ClientFeatures& features);

}  // namespace orvessa
