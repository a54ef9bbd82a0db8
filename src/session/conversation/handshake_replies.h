#pragma once

#include <string>
#include <vector>

#include "protocol/game_server_entry.h"
#include "protocol/wire_reader.h"

namespace orvessa {

enum class Peer { LoginServer, GameServer };

struct Refusal {
  enum { LoginRefused = 0x01, AccountBlocked = 0x02, PlayRefused = 0x06, GameRefused = 0x14 };
};

// Opcode of a packet that the game server may send at any time. Any result but -1 ends the session.
constexpr int GameAuthResult = 0x0A;

// Returns a reader behind the opcode if the packet has the expected one. Otherwise throws LoginRejectedError for a
// refusal of either server, and DataError for anything else.
WireReader Expect(ByteSpan packet, int expected, Peer peer);

// Returns the opcode as error messages show it, such as "2A".
std::string OpcodeText(int opcode);

// Returns the message for the player about a refusal of the game server.
std::string GameAuthFailure(int code);

// `reader` is expected right after the opcode.
std::vector<GameServerEntry> ReadServerList(WireReader reader);

}  // namespace orvessa
