#pragma once

#include "engine/input/input_script.h"

namespace orvessa {

struct ClientFeatures;

// Script commands for the controls of a page. Each waits for its element, and scrolls to it.
//   pick #NAME INDEX      chooses in a drop-down, counted from 0
//   slide #NAME VALUE     moves a slider
void AddFormCommands(engine::InputScript& script, ClientFeatures& features);

}  // namespace orvessa
