#pragma once

#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "protocol/game_server_entry.h"
#include "runtime/bytes.h"
#include "runtime/collections.h"
#include "state/lobby/character_slot.h"

namespace orvessa {

enum class SessionStage {
  Disconnected,    // not begun, or disposed
  LoginHandshake,  // connecting to the login server
  LoggingIn,       // credentials sent
  Servers,         // waiting for the choice of a game world
  GameHandshake,   // connecting to the game server
  Characters,      // in the lobby
  Entering,        // a character is chosen; world packets are held back
  InWorld,
  Failed,  // final: only disposal follows
};

constexpr std::string_view StageName(SessionStage stage) {
  constexpr std::string_view Names[] = {"Disconnected", "LoginHandshake", "LoggingIn", "Servers", "GameHandshake",
                                        "Characters",   "Entering",       "InWorld",   "Failed"};
  return Names[static_cast<int>(stage)];
}

// A message from a session to its main thread. Apart from its stage it holds at most one thing: the text of a stage
// change, a lobby notice or a failure; one of the two lists; or a packet, which in Entering is the confirmation of the
// chosen character.
struct SessionEvent {
  SessionStage stage = SessionStage::Disconnected;
  std::optional<std::string> message;
  Bytes packet;
  Snapshot<std::vector<GameServerEntry>> servers;
  Snapshot<std::vector<CharacterSlot>> characters;
  std::optional<double> receivedAt;  // on the session's clock; set when it is queued

  double AgeSeconds(double now) const { return receivedAt && now > *receivedAt ? now - *receivedAt : 0; }
};

struct QueueMetrics {
  int count = 0;
  std::int64_t bytes = 0;
  double oldestAgeSeconds = 0;
};

}  // namespace orvessa
