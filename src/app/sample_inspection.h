#pragma once

#include "ui/base.h"

namespace orvessa {

class HostConfiguration;

// Makes the host deliver every role of the sample game by itself, as the developers' panels need it, and not as a game.
// The network must reach the sample game's origin.
void InspectSampleGame(HostConfiguration& host);

}  // namespace orvessa
