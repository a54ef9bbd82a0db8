#pragma once

#include "sandbox/player/sandbox_player.h"
#include "sandbox/sandbox_servers.h"

namespace orvessa {

// Runs a complete visit with a new character: sign in, create, enter, walk, talk, fight, lose the connection during the
// fight, reconnect, win, return to the lobby, leave. Player and servers must outlive the task. Main thread.
Task<> TakeSandboxTour(SandboxPlayer* player, SandboxServers* servers, std::string name);

}  // namespace orvessa
