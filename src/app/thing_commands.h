#pragma once

#include "engine/input/input_script.h"
#include "settings/base.h"

namespace orvessa {

struct ClientFeatures;

// For the things of the world:
//   things WHAT N    waits until there are just so many: doors (with their models), shut (doors), ships (with their
//                    models), passengers, drops, statues, walls, lines (of fishers), films
//   owns ITEM        waits until it is in the bag
//   drop-models 0|1  the setting
void AddThingCommands(InputScript& script, ClientFeatures& f);

}  // namespace orvessa
