#pragma once

#include "state/opcodes.h"

namespace orvessa {

// Opcodes of the server's packets about companions.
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

// Opcodes of the client's requests to companions.
struct PetRequestOpcode {
  enum : int {
    TakePetItem = 0x2C,
    NamePet = 0x93,
    UsePetItem = 0x94,
    GivePetItem = 0x95,
  };
};

}  // namespace orvessa
