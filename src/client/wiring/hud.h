#pragma once

#include "measure/base.h"
#include "runtime/files.h"

namespace orvessa {

struct ClientFeatures;

// Makes the HUD and gives it its blocks.
void WireHud(ClientFeatures& features, const FilePath& dataFolder);

}  // namespace orvessa
