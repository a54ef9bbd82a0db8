#pragma once

#include "runtime/files.h"

namespace orvessa {

struct ClientFeatures;

// Gives the maps their images, the scene's positions and the controls' walks, and the HUD its radar.
void WireMaps(ClientFeatures& features, const runtime::FilePath& dataFolder);

}  // namespace orvessa
