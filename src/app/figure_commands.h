#pragma once

#include "engine/input/input_script.h"

namespace orvessa {

struct ClientFeatures;

// Script commands that wait for the look of a figure. `posed`, `wears` and `dressed` fail if an item cannot be put on.
//   posed [MODEL]   the portrait is shown, with this body
//   wears [ITEM …]  the player's character wears these items and no others
//   plays CLIP      the player's character plays a clip whose name begins with CLIP
//   rides           the player's character sits on the model of its mount
//   dressed N       at least N players are shown, each in his own clothes
void AddFigureCommands(engine::InputScript& script, ClientFeatures& features);

}  // namespace orvessa
