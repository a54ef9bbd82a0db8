#pragma once

#include <cstdint>
#include <functional>
#include <memory>
#include <optional>
#include <string>

#include "client/sign_in/destination.h"
#include "engine/device/device.h"
#include "runtime/event.h"
#include "session/client_state.h"
#include "ui/base.h"
#include "ui/ui_state.h"

namespace orvessa {

class DeviceNetworkWatch;
class SessionReconnector;
class ToolkitUI;
struct ReconnectResult;

// Brings the player back when the connection fails in the world. The attempts are the SessionReconnector's, and so is
// the only copy of the password; here it is decided when they run, and the new session is put in place of the old one.
class Reconnect final : public MainTasks {
 public:
  // After a longer time in the background the password is forgotten.
  static constexpr double LongestPauseSeconds = 1800;

  // Takes the server's confirmation of the character, and ends when the world is entered or is not going to be.
  using PrepareWorldFunction = std::function<Task<>(Bytes selected)>;

  Reconnect(Device& device, ClientState& client, UiState& ui, ToolkitUI& toolkit, DisconnectFunction disconnect,
            PrepareWorldFunction prepareWorld);
  ~Reconnect();

  // The client's session has taken the place of this one. May be empty.
  std::function<void(const GameSession& failed)> replaced;
  Event<> Lost;    // a recovery begins, and all is still as the lost session left it
  Event<> Mended;  // the player is in the world again

  // For each sign-in, just before its login.
  void RememberReconnectCredentials(GameSession& owner, Destination destination, std::string user, Secret password);
  // Before each entry into the world: from then on a failure is mended, and brings back the character in the stores.
  void BindReconnect();
  // Forgets the credentials, and stops a recovery.
  void WipeReconnect();
  // None while no credentials are remembered.
  const SessionReconnector* Reconnector() const { return reconnector.get(); }

  // ---- For the controller
  void ObserveReconnect();
  void ReconnectPause(bool paused);
  // For the client's session, which has ended. False: it stays ended.
  bool TryBeginReconnect();

  // ---- For the interface
  bool ReconnectVisible() const { return client.reconnecting; }
  void BuildReconnectOverlay(const Ref<Element>& layer);

 private:
  void EnsureNetworkWatch();
  Task<> RunReconnect(std::shared_ptr<GameSession> failed);
  void Adopt(GameSession& failed, const ReconnectResult& result);
  void GiveUp(const std::shared_ptr<GameSession>& ended);
  std::string Title() const;

  Device& device;
  ClientState& client;
  UiState& ui;
  ToolkitUI& toolkit;
  const DisconnectFunction disconnect;
  const PrepareWorldFunction prepareWorld;

  std::shared_ptr<SessionReconnector> reconnector;  // of the current sign-in; a recovery is known by it
  std::shared_ptr<DeviceNetworkWatch> networkWatch;
  std::optional<double> pausedAt;
  std::string titleShown;
};

}  // namespace orvessa
