#pragma once

#include <gmock/gmock.h>

#include "protocol/localization.h"
#include "session/session_reconnector.h"
#include "support/client/signing_in.h"
#include "support/engine/scripted_services.h"
#include "ui/toolkit/toolkit_notice.h"

namespace orvessa {

inline constexpr char TestPassword[] = "Lamp+9-at-dusk!Z";  // as long as a password may be

// The client in front of servers with the accounts "mirta", which has five characters, and "eira", which has none.
struct SignInStage {
  explicit SignInStage(const RigOptions& options = {}, std::vector<SandboxWorld> worlds = {SandboxWorld()})
      : servers(ServerOptions(options.clock, std::move(worlds))), rig(options) {
    PointAt(rig, servers);
    Settle();
  }

  static SandboxOptions ServerOptions(Clock* clock, std::vector<SandboxWorld> worlds) {
    SandboxAccount mirta = SandboxAccount::Own(TestPassword);
    mirta.login = "mirta";
    return {.accounts = {mirta, {"eira", TestPassword}}, .worlds = std::move(worlds), .inhabitants = 0, .clock = clock};
  }

  void Settle() {
    rig.Until([&] { return accounts.IsIdle() && (!client.session || client.session->ReadQueueMetrics().count == 0); });
    rig.player.Frame();
  }
  void Submit(std::string_view login = "mirta", std::string_view password = TestPassword) {
    SubmitCredentials(rig, login, password);
  }
  void ReachLobby(std::string_view login = "mirta") {
    Submit(login);
    AwaitLobby(rig);
  }
  void SignOut() {
    rig.features.disconnect({});
    Settle();
  }
  // Returns the text of the notice; empty while there is none.
  std::string Notice() const {
    const ToolkitNotice& notice = rig.features.loginChrome.Notice();
    return notice.Visible() ? notice.Text() : "";
  }
  void CloseNotice() { rig.player.Get<ToolkitNotice>("#auth-notice")->HideNow(); }
  std::string Field(std::string_view name) const { return rig.player.Get<TextField>(name)->Value(); }
  // Returns the selector of a saved character's row, such as "#saved-character-1-…".
  std::string SavedRow(int index) const {
    const SavedCharacter& character = accounts.Saved().accounts.at(0).characters.at(index);
    return Concat("#saved-character-", character.world, '-', character.objectId);
  }

  SandboxServers servers;
  ClientRig rig;
  ClientState& client = rig.client;
  SavedAccounts& accounts = rig.features.accounts;
  SignIn& signIn = rig.features.signIn;
  Reconnect& reconnect = rig.features.reconnect;
};

}  // namespace orvessa
