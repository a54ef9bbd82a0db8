#pragma once

#include "measure/base.h"
#include "runtime/files.h"

namespace orvessa {

struct ClientFeatures;

// Creates the HUD and adds its blocks.
void WireHud(ClientFeatures& features, const FilePath& dataFolder);

}  // namespace orvessa
