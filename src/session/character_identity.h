#pragma once

#include "session/client_state.h"

namespace orvessa {

// Identifies a character among those of all servers and game worlds.
struct CharacterIdentity {
  CharacterIdentity() = default;
  // Identifies the character that is in the world.
  explicit CharacterIdentity(const ClientState& client)
      : host(client.host), world(client.selectedAccountWorld), id(client.stores.world.PlayerId()) {}

  auto operator<=>(const CharacterIdentity&) const = default;

  std::string host;
  int world = 0;
  std::int32_t id = 0;
};

}  // namespace orvessa
