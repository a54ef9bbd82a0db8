#pragma once

#include "engine/input/input_script.h"
#include "ui/base.h"

namespace orvessa {

struct ClientFeatures;

// For the developers' viewer, which has no elements:
//   menu TEXT   presses what has this Russian text, placeholders and all, and scrolls to it first
//   model       waits until one is shown
//   region      the same, with all of it that is in sight
void AddViewerCommands(InputScript& script, ClientFeatures& features);

}  // namespace orvessa
