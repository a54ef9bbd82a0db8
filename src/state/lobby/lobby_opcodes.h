#pragma once

#include "state/opcodes.h"

namespace orvessa {

// Opcodes of the server's packets about the lobby.
struct LobbyOpcode {
  enum : int {
    CharacterList = 0x09,
    CharacterSelected = 0x0B,
  };
};

}  // namespace orvessa
