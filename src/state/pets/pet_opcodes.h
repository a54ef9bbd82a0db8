#pragma once

#include "state/opcodes.h"

namespace orvessa {

// What the server sends.
struct PetOpcode {
  enum : int {
    PetShow = 0xB1,
    PetInfo = 0xB2,
    PetItemList = 0xB3,
    PetInventoryUpdate = 0xB4,
    PetStatus = 0xB6,
    PetRemoved = 0xB7,
    SummonTime = 0xD1,
  };
};

// What the client sends.
struct PetRequestOpcode {
  enum : int {
    TakePetItem = 0x2C,
    NamePet = 0x93,
    UsePetItem = 0x94,
    GivePetItem = 0x95,
  };
};

}  // namespace orvessa
