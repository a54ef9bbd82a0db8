#pragma once

namespace orvessa {

struct ClientFeatures;

// Adds the settings to the panel, and connects their pages to the features that they control.
void WireSettings(ClientFeatures& features);

}  // namespace orvessa
