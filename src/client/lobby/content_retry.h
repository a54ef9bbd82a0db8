#pragma once

#include "session/client_state.h"

namespace orvessa {

class ContentHost;

// Retries a failed start-up of the game's files by itself, after longer and longer pauses: without these files nobody
// can leave the lobby for the world.
class ContentRetry {
 public:
  static constexpr double PauseSeconds[] = {1, 2, 5, 10, 20, 30};

  ContentRetry(const ClientState& client, ContentHost& host) : client(client), host(host) {}

  // Once a frame.
  void Observe();

 private:
  const ClientState& client;
  ContentHost& host;
  std::size_t failures = 0;  // since the player entered the lobby
  double due = 0;            // time of the next attempt; 0: none is scheduled
};

}  // namespace orvessa
