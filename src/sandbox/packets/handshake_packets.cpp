/*
 * Builds the packets that lead a connection through sign-in, the list of worlds and the lobby, and
 * those that end it. Answers that are a plain row of numbers go through Words, and the others are
 * chained from Begin. An outcome is told either by its own opcode, as with LoginAccepted and
 * LoginRefused, or by the values under a shared one, as with GameKey and VersionRefused.
 */
#include "sandbox/packets/handshake_packets.h"

#include "protocol/game_packet_crypt.h"
#include "runtime/text.h"
#include "runtime/text_numbers.h"
#include "sandbox/packets/packet_fields.h"
#include "state/lobby/character_lobby.h"

namespace orvessa::packets {
namespace {

constexpr std::int32_t LoginRevision = 0xC621;
constexpr int CharacterCountsMarker = 0x00A4;

}  // namespace

Bytes LoginGreeting(std::int32_t sessionId, ByteSpan scrambledModulus, ByteSpan cipherKey) {
  return Begin(0x00).D(sessionId).D(LoginRevision).B(scrambledModulus).Zeros(16).B(cipherKey).Bytes();
}

Bytes SessionChecked(std::int32_t sessionId) { return Words(0x0B, {sessionId}); }
Bytes LoginAccepted(KeyPair keys) { return Words(0x03, {keys.first, keys.second}); }
Bytes LoginRefused(int reason) { return Begin(0x01).C(reason).Bytes(); }
Bytes AccountBlocked(int reason) { return Words(0x02, {reason}); }

Bytes WorldList(std::span<const GameServerEntry> worlds) {
  // This count serves both loops, because the second one, after the marker, writes no count of its
  // own.
  WireWriter w = Begin(0x04).C(worlds.size()).C(0);
  for (const GameServerEntry& world : worlds) {
    w.C(world.id);
    // Each part of the host adds one field, so the host must be a dotted address of four parts, or
    // the port and all that follows would move. A part that does not parse becomes 0.
    for (const std::string_view part : Split(world.host, '.')) w.C(ParseDigits<int>(part).value_or(0));
    w.D(world.port).H(0).H(world.players).H(world.maximumPlayers).C(world.up).Zeros(5);
  }
  w.H(CharacterCountsMarker);
  // The id is repeated here, so a character count can be matched to its world by id.
  for (const GameServerEntry& world : worlds) w.C(world.id).C(world.characterCount);
  return w.Bytes();
}

Bytes PlayAccepted(KeyPair keys) { return Words(0x07, {keys.first, keys.second}); }
Bytes PlayRefused(int reason) { return Begin(0x06).C(reason).Bytes(); }

Bytes GameKey(ByteSpan prefix) { return Begin(0x2E).C(true).B(prefix).D(true).Bytes(); }
// Follows the layout of GameKey, with the flag false and zeros in place of the prefix.
Bytes VersionRefused() { return Begin(0x2E).C(false).Zeros(GamePacketCrypt::PrefixSize).D(false).Bytes(); }
Bytes Admitted() { return Words(0x0A, {-1, 0}); }
// Shares its opcode with Admitted, which sends -1 and 0 where this sends 0 and the reason.
Bytes Kick(int reason) { return Words(0x0A, {0, reason}); }
Bytes Farewell() { return Words(0x20, {}); }

Bytes Templates(std::span<const CharacterTemplate> templates) {
  WireWriter w = Begin(CharacterLobby::TemplateList).D(templates.size());
  for (const CharacterTemplate& kind : templates) {
    w.D(kind.race).D(kind.classId);
    // The three arrays are read in step, so each needs StatCount entries; the order is maximum,
    // value, minimum.
    for (int i = 0; i < CharacterTemplate::StatCount; ++i) w.D(kind.maximum[i]).D(kind.stats[i]).D(kind.minimum[i]);
  }
  return w.Bytes();
}

Bytes CreationAccepted() { return Words(CharacterLobby::CreationAccepted, {1}); }
Bytes CreationRefused(int reason) { return Words(CharacterLobby::CreationRefused, {reason}); }
Bytes DeletionAccepted() { return Words(CharacterLobby::DeletionAccepted, {}); }
Bytes DeletionRefused(int reason) { return Words(CharacterLobby::DeletionRefused, {reason}); }
Bytes SelectionRefused(int reason) { return Words(0x14, {reason}); }
Bytes ReturnAnswer(bool granted) { return Words(0x71, {granted}); }
Bytes PingAnswer() { return Words(0xD9, {0}); }

}  // namespace orvessa::packets
