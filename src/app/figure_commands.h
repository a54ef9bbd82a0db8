#pragma once

#include "engine/input/input_script.h"

namespace orvessa {

struct ClientFeatures;

// Commands of a script that wait for what a figure shows. Each fails when something could not be put on.
//   posed [JOB]     the portrait, with that body
//   wears [ITEM …]  the own figure, with these items and no others
//   plays CLIP      the own figure, a clip whose name begins so
//   rides           the own figure, the model of its mount
//   dressed N       at least so many players, each in his own clothes
void AddFigureCommands(engine::InputScript& script, ClientFeatures& features);

}  // namespace orvessa
