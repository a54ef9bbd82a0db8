#pragma once

#include "engine/input/input_script.h"
#include "settings/base.h"

namespace orvessa {

struct ClientFeatures;

// Script commands for the environment. The first three wait until their preview is shown; -1 ends it at once.
//   minute N                the minute of the game's day
//   weather N               0 clear, 1 rain, 2 storm, 3 snow, 4 blizzard
//   sea N                   the roughness of the sea in per cent
//   tracks prints|rings N   waits until there are at least N footprints, or rings on water
//   zoom METRES             sets the camera's distance
void AddSkyCommands(InputScript& script, ClientFeatures& f);

}  // namespace orvessa
