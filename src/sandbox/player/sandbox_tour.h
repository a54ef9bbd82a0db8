#pragma once

#include "sandbox/player/sandbox_player.h"
#include "sandbox/sandbox_servers.h"

namespace orvessa {

// The whole road with a new character: sign in, create, enter, walk, talk, fight, lose the connection in the middle of
// the fight, come back, win, return to the lobby, leave. Both must outlive the task. Main thread.
Task<> TakeSandboxTour(SandboxPlayer* player, SandboxServers* servers, std::string name);

}  // namespace orvessa
