#pragma once

#include "state/opcodes.h"

namespace orvessa {

// Opcodes of the server's packets with messages.
struct MessageOpcode {
  enum : int {
    Sunrise = 0x12,
    Sunset = 0x13,
    NpcPage = 0x19,
    Chat = 0x4A,
    SystemMessage = 0x62,
    PlaySound = 0x9E,
    ScreenMessage = Extended(0x0039),
    QuestPage = Extended(0x008E),
    PremiumPage = Extended(0x021A),
  };
};

// Opcodes of the client's requests about messages.
struct MessageRequestOpcode {
  enum : int {
    Link = 0x22,
    Bypass = 0x23,  // a command from a page or a window of the server
    Say = 0x49,
    UserCommand = 0xB3,
    Hello = Extended(0x0F00),
  };
};

}  // namespace orvessa
