#pragma once

#include "engine/input/input_script.h"

namespace orvessa {

struct ClientFeatures;

// Commands of a script for long pages and their controls. Each waits for its element.
//   scroll WHAT           scrolls it into view, until it can be used
//   pick #NAME INDEX      chooses in a drop-down, counted from 0
//   slide #NAME VALUE     moves a slider
void AddFormCommands(engine::InputScript& script, ClientFeatures& features);

}  // namespace orvessa
