#pragma once

#include "engine/input/input_script.h"
#include "ui/base.h"

namespace orvessa {

struct ClientFeatures;

// Script commands for the developers' viewer, whose interface has no elements.
//   menu TEXT   scrolls to the entry with this Russian source text, including placeholders, and presses it
//   model       waits until a model is shown
//   region      waits until a region is shown, with everything in sight
void AddViewerCommands(InputScript& script, ClientFeatures& features);

}  // namespace orvessa
