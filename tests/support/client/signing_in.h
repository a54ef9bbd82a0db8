#pragma once

#include <string_view>

#include "sandbox/sandbox_servers.h"
#include "support/client/client_rig.h"

namespace orvessa {

// Makes the client sign in to these servers as to any host that the player has typed: their accounts are saved.
void PointAt(ClientRig& rig, SandboxServers& servers, SandboxRoad road = SandboxRoad::Direct);
// Fills in the sign-in form and presses its button.
void SubmitCredentials(ClientRig& rig, std::string_view login, std::string_view password);
// Runs frames until the characters are listed and the saved accounts are up to date.
void AwaitLobby(ClientRig& rig);
// Does all three with the servers' first account. The servers must have a single world.
void SignInTo(ClientRig& rig, SandboxServers& servers, SandboxRoad road = SandboxRoad::Direct);

}  // namespace orvessa
