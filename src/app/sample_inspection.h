#pragma once

#include "ui/base.h"

namespace orvessa {

class HostConfiguration;

// Has the host take every role of the sample game for itself, as the developers' panels want it, and none as a game.
// The network must reach the sample game's origin.
void InspectSampleGame(HostConfiguration& host);

}  // namespace orvessa
