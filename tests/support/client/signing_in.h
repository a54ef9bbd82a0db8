#pragma once

#include <string_view>

#include "sandbox/sandbox_servers.h"
#include "support/client/client_rig.h"

namespace orvessa {

// Makes these servers the typed host, to be entered like any other: their accounts are saved.
void PointAt(ClientRig& rig, SandboxServers& servers, SandboxRoad road = SandboxRoad::Direct);
// Fills in the form and presses its button.
void SubmitCredentials(ClientRig& rig, std::string_view login, std::string_view password);
// Until the characters are listed and the vault has come to rest.
void AwaitLobby(ClientRig& rig);
// All three, with the servers' first account. They have one world.
void SignInTo(ClientRig& rig, SandboxServers& servers, SandboxRoad road = SandboxRoad::Direct);

}  // namespace orvessa
