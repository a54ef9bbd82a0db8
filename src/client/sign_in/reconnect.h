#pragma once

#include <cstdint>
#include <functional>
#include <memory>
#include <optional>
#include <string>

#include "client/sign_in/destination.h"
#include "engine/device/device.h"
#include "session/client_state.h"
#include "ui/base.h"
#include "ui/ui_state.h"

namespace orvessa {

class DeviceNetworkWatch;
class SessionReconnector;
class ToolkitUI;
struct ReconnectResult;

// Brings the player back when the connection fails in the world. SessionReconnector makes the attempts and holds the
// only copy of the password; this class decides when they run, and replaces the old session with the new one.
class Reconnect final : public MainTasks {
 public:
  // After a longer time in the background the password is forgotten.
  static constexpr double LongestPauseSeconds = 1800;

  // Takes the server's confirmation of the character; completes when the world is entered, or the entry has failed.
  using PrepareWorldFunction = std::function<Task<>(Bytes selected)>;

  Reconnect(Device& device, ClientState& client, UiState& ui, ToolkitUI& toolkit, DisconnectFunction disconnect,
            PrepareWorldFunction prepareWorld);
  ~Reconnect();

  // Called after the client's session has replaced `failed`. May be empty.
  std::function<void(const GameSession& failed)> replaced;

  // Call for each sign-in, just before its login.
  void RememberReconnectCredentials(GameSession& owner, Destination destination, std::string user, Secret password);
  // Call before each entry into the world: from then on a lost connection is restored, with the character in the
  // stores.
  void BindReconnect();
  // Forgets the credentials, and stops a running recovery.
  void WipeReconnect();
  // Null while no credentials are remembered.
  const SessionReconnector* Reconnector() const { return reconnector.get(); }

  // ---- For the controller
  void ObserveReconnect();
  void ReconnectPause(bool paused);
  // Call when the client's session has ended. Returns false if it is not going to be restored.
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

  std::shared_ptr<SessionReconnector> reconnector;  // belongs to the current sign-in, and so identifies a recovery
  std::shared_ptr<DeviceNetworkWatch> networkWatch;
  std::optional<double> pausedAt;
  std::string titleShown;
};

}  // namespace orvessa
