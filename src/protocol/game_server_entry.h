#pragma once

#include <string>

namespace orvessa {

// One game world in the login server's list.
struct GameServerEntry {
  int id = 0;
  int port = 0;
  int players = 0;
  int maximumPlayers = 0;
  int characterCount = 0;  // of this account; 0 when the server does not say
  std::string host;        // dotted IPv4 address
  bool up = false;         // the server accepts players

  bool operator==(const GameServerEntry&) const = default;
};

}  // namespace orvessa
