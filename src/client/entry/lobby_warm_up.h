#pragma once

#include <string>
#include <vector>

#include "engine/device/device_facts.h"
#include "session/client_state.h"

namespace orvessa {

class ContentHost;
class CharacterLobbyPanel;
class CharacterPreview;

// Remembers which bodies the lobby has shown, and in the next run loads them while the player is still signing in.
class LobbyWarmUp {
 public:
  static constexpr std::string_view LobbyWarmKey = "lobby.warm", LobbyWarmAllKey = "lobby.warm.all";
  static constexpr std::size_t LobbyWarmEntries = 7, ModelsInLine = 16;

  // Installs its callbacks in the preview until it is destroyed.
  LobbyWarmUp(const engine::DeviceFacts& facts, const ClientState& client, const ContentHost& host,
              CharacterPreview& preview, const CharacterLobbyPanel& lobby);
  LobbyWarmUp(const LobbyWarmUp&) = delete;
  ~LobbyWarmUp();

  // Call once a frame; acts only once in a run.
  void ObserveLobbyWarm();
  // Returns the newest bodies first, as many as the device has memory for.
  std::vector<std::string> LobbyWarmModels() const;
  void RememberLobbyBody(const std::string& body, const std::vector<std::string>& gear) const;

 private:
  const engine::DeviceFacts& facts;
  const ClientState& client;
  const ContentHost& host;
  CharacterPreview& preview;
  const CharacterLobbyPanel& lobby;
  bool lobbyWarmStarted = false;
};

}  // namespace orvessa
