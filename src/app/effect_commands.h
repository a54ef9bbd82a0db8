#pragma once

#include "engine/input/input_script.h"
#include "ui/base.h"

namespace orvessa {

struct ClientFeatures;

// Script commands for effects.
//   shows WHAT [AGE] [by COMMAND; COMMAND...]
// waits until the effect is drawn, and is at least AGE seconds old. The sandbox commands cause the effect; they are
// repeated whenever a slow frame has missed it. WHAT is the name of a layer's component, or one of: arrow, radiance,
// cubic, hero, level, spoil, die, site.
//   still NAME   takes a picture while the fight is paused
//   calm         waits until no layer has a particle left
void AddEffectCommands(InputScript& script, ClientFeatures& features);

}  // namespace orvessa
