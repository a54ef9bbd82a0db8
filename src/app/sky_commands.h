#pragma once

#include "engine/input/input_script.h"
#include "settings/base.h"

namespace orvessa {

struct ClientFeatures;

// The previews of the environment. Each waits until it is seen:
//   minute N       of the game's day; -1 for the server's
//   weather N      0 clear, 1 rain, 2 storm, 3 snow, 4 blizzard; -1 for the server's, without waiting
//   sea N          its roughness in per cent; -1 for its own, without waiting
//   tracks prints|rings N     until there are so many
//   zoom METRES    how far the camera stands back
void AddSkyCommands(InputScript& script, ClientFeatures& f);

}  // namespace orvessa
