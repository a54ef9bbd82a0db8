#pragma once

#include <cstdint>
#include <span>

#include "measure/base.h"
#include "protocol/game_server_entry.h"
#include "runtime/bytes.h"
#include "state/lobby/character_template.h"

// The servers' packets outside the world: the sign-in, the lobby, and the ends of a connection.
namespace orvessa::packets {

// Two numbers that a client must repeat at its next step.
struct KeyPair {
  std::int32_t first = 0, second = 0;

  bool operator==(const KeyPair&) const = default;
};

Bytes LoginGreeting(std::int32_t sessionId, ByteSpan scrambledModulus, ByteSpan cipherKey);
Bytes SessionChecked(std::int32_t sessionId);
Bytes LoginAccepted(KeyPair keys);
Bytes LoginRefused(int reason);
Bytes AccountBlocked(int reason);
Bytes WorldList(std::span<const GameServerEntry> worlds);
Bytes PlayAccepted(KeyPair keys);
Bytes PlayRefused(int reason);

Bytes GameKey(ByteSpan prefix);
Bytes VersionRefused();
Bytes Admitted();
// Refuses admission, or revokes it later.
Bytes Kick(int reason);
Bytes Farewell();

Bytes Templates(std::span<const CharacterTemplate> templates);
Bytes CreationAccepted();
Bytes CreationRefused(int reason);
Bytes DeletionAccepted();
Bytes DeletionRefused(int reason);
Bytes SelectionRefused(int reason);
Bytes ReturnAnswer(bool granted);
Bytes PingAnswer();

}  // namespace orvessa::packets
