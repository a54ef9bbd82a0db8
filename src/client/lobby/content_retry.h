#pragma once

#include "session/client_state.h"

namespace orvessa {

class AssetGallery;

// Nobody can leave the lobby for the world without the game's files. While a start-up that has failed keeps them away,
// it is tried again by itself, after longer and longer pauses.
class ContentRetry {
 public:
  static constexpr double PauseSeconds[] = {1, 2, 5, 10, 20, 30};

  ContentRetry(const ClientState& client, AssetGallery& host) : client(client), host(host) {}

  // Once a frame.
  void Observe();

 private:
  const ClientState& client;
  AssetGallery& host;
  std::size_t failures = 0;  // since the player came into the lobby
  double due = 0;            // 0: no pause runs
};

}  // namespace orvessa
