#pragma once

#include "state/opcodes.h"

namespace orvessa {

// What the server sends.
struct LobbyOpcode {
  enum : int {
    CharacterList = 0x09,
    CharacterSelected = 0x0B,
  };
};

}  // namespace orvessa
