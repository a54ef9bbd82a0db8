#pragma once

#include "runtime/files.h"

namespace orvessa {

struct ClientFeatures;

// Call after the HUD has been created.
void WireAutoHunt(ClientFeatures& features, const runtime::FilePath& dataFolder);

}  // namespace orvessa
