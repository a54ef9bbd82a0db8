/*
 * Takes a test client from its sign-in form to the list of characters. The steps build on each
 * other: the address must be set before the form is submitted, and the lobby awaited after that.
 */
#include "support/client/signing_in.h"

namespace orvessa {

void PointAt(ClientRig& rig, SandboxServers& servers, SandboxRoad road) {
  rig.Watch(servers);
  rig.client.transport = servers.Transport(road);
  rig.client.host = servers.Host();
  rig.client.port = Concat(servers.Port(road));
}

void SubmitCredentials(ClientRig& rig, std::string_view login, std::string_view password) {
  rig.Until([&] { return rig.features.accounts.IsIdle() && rig.Sees("#auth-login"); });
  rig.player.Get<TextField>("#auth-login")->SetValue(std::string(login));
  rig.player.Get<TextField>("#auth-password")->SetValue(std::string(password));
  rig.Play("tap #auth-enter");
}

void AwaitLobby(ClientRig& rig) {
  const ClientState& client = rig.client;
  rig.Until([&] {
    // The stage is tested first, so `session` is used only once the characters stage is reached.
    // The empty queue then shows that no received packet is still waiting.
    return client.Stage() == SessionStage::Characters && client.session->ReadQueueMetrics().count == 0 &&
           rig.features.accounts.IsIdle();
  });
}

void SignInTo(ClientRig& rig, SandboxServers& servers, SandboxRoad road) {
  PointAt(rig, servers, road);
  SubmitCredentials(rig, servers.Login(), servers.Password());
  AwaitLobby(rig);
}

}  // namespace orvessa
