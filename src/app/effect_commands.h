#pragma once

#include "engine/input/input_script.h"
#include "ui/base.h"

namespace orvessa {

struct ClientFeatures;

// For scripts:
//   shows WHAT [AGE] [by COMMAND; COMMAND...]
// waits until that is drawn, and is at least so many seconds old. With commands it has the sandbox cause it, and again
// whenever a slow frame has missed it. WHAT is the name of a layer's component, or one of: arrow, radiance, cubic,
// hero, level, spoil, die, site.
//   still NAME   a picture for which the fight stands still
//   calm    waits until no layer has a particle left
void AddEffectCommands(InputScript& script, ClientFeatures& features);

}  // namespace orvessa
