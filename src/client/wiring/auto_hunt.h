#pragma once

#include "runtime/files.h"

namespace orvessa {

struct ClientFeatures;

// After the HUD.
void WireAutoHunt(ClientFeatures& features, const runtime::FilePath& dataFolder);

}  // namespace orvessa
