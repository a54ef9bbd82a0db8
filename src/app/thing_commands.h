#pragma once

#include "engine/input/input_script.h"
#include "settings/base.h"

namespace orvessa {

struct ClientFeatures;

// Script commands for the things of the world.
//   things WHAT N    waits until there are exactly N doors (with their models), shut (doors), ships (with their
//                    models), passengers, drops, statues (models of drops), walls, lines (of fishers) or films
//   owns ITEM        waits until the item is in the bag
//   drop-models 0|1  sets whether drops are shown as models
void AddThingCommands(InputScript& script, ClientFeatures& f);

}  // namespace orvessa
