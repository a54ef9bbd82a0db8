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

// The game server may send this at any time. Result -1 accepts a handshake; everything else ends the session.
constexpr int GameAuthResult = 0x0A;

// A reader behind the opcode if that is the expected one. Otherwise it throws what the packet stands for: a
// LoginRejectedError for the refusals of both servers, a DataError for anything else.
WireReader Expect(ByteSpan packet, int expected, Peer peer);

// "2A", as error messages name an opcode.
std::string OpcodeText(int opcode);

// The player's text for a refusal of the game server.
std::string GameAuthFailure(int code);

// The reader stands behind the opcode.
std::vector<GameServerEntry> ReadServerList(WireReader reader);

}  // namespace orvessa
