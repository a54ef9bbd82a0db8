/*
 * Builds and checks the signed datagrams of the voice chat, and reads the binding that holds their
 * key. A frame is a head of 10 bytes, a numbered body and an HMAC-SHA256 trailer over all that
 * precedes it. Encode and TryDecode share the offsets below, but the two directions differ: only
 * client frames carry a player id. TryRead finds the binding in a comment within a page's text.
 */
#include "audio/voice/voice_protocol.h"

#include <algorithm>

#include "content/trust/sha256_digest.h"
#include "protocol/wire_reader.h"
#include "runtime/text.h"
#include "runtime/text_numbers.h"
#include "settings/sound/voice_chat_preferences.h"
#include "state/messages/message_opcodes.h"

namespace orvessa {
namespace {

using Type = VoiceProtocol::Type;

constexpr std::string_view Magic = "OVVC";
constexpr Byte Version = 2;
constexpr std::size_t VersionAt = 4, TypeAt = 5, ReservedAt = 7, LengthAt = 8, HeadBytes = 10;
// The server's body starts at 10 + 8 = 18, the client's at 10 + 8 + 4 = 22, after the player id.
constexpr std::size_t ServerBodyAt = HeadBytes + sizeof(std::int64_t),
                      ClientBodyAt = ServerBodyAt + sizeof(std::int32_t);
constexpr std::size_t TrailerBytes = sizeof(Hash256), HelloBytes = 5, ControlBytes = 5;
constexpr int RadiusStep = 10, SmallestRadius = 100;

constexpr std::string_view CommentOpens = "<!--QUORREL_VOICE_V3|", CommentCloses = "-->";
constexpr int LongestPage = 8192, LongestComment = 150;

// Control has no case here, since it travels only from server to client.
bool MaySend(Type type, ByteSpan payload) {
  switch (type) {
    case Type::Hello: return payload.size() == HelloBytes;
    case Type::Audio: return !payload.empty() && payload.size() <= VoiceProtocol::MaximumMedia;
    case Type::TalkState: return payload.size() == 1 && payload[0] <= 1;
    default: return false;
  }
}

std::optional<VoiceProtocol::ServerFrame> ReadBody(Type type, ByteSpan body) {
  // The strict comparison demands at least one coded byte after the speaker's id.
  if (type == Type::Audio && body.size() > sizeof(std::int32_t)) {
    VoiceMedia media{ReadLittle<std::int32_t>(body, 0), ToBytes(body.subspan(sizeof(std::int32_t)))};
    if (media.speaker >= 1 && media.coded.size() <= VoiceProtocol::MaximumMedia) return media;
  }
  if (type == Type::Control && body.size() == ControlBytes && body[0] <= 1 && body[1] <= 1) {
    // The last byte counts steps of 10: 15 means a radius of 150, and anything below 10 is
    // refused.
    const VoiceControl control{body[0] == 1, body[1] == 1, body[2], body[3], body[4] * RadiusStep};
    if (control.routes >= 1 && control.routes <= VoiceChatPreferences::AllRoutes && control.volume <= 100 &&
        control.radius >= SmallestRadius)
      return control;
  }
  return {};
}

bool IsBit(std::string_view text) { return text == "0" || text == "1"; }

}  // namespace

Bytes VoiceProtocol::Encode(const VoiceBinding& binding, Type type, std::int64_t sequence, ByteSpan payload) {
  if (sequence < 1 || !MaySend(type, payload)) throw ArgumentError("Invalid voice frame");
  Bytes frame = ToBytes(Magic);
  frame.insert(frame.end(), {Version, Byte(type), 1, 0});
  // Leaves zeroed room for the length, player id and sequence, which are written below.
  frame.resize(ClientBodyAt);
  frame.insert(frame.end(), payload.begin(), payload.end());
  // The length counts everything after the head, including the trailer still to come, and must be
  // in place before signing. A hello gives 27 + 32 - 10 = 49.
  WriteLittle(frame, LengthAt, std::uint16_t(frame.size() + TrailerBytes - HeadBytes));
  WriteLittle(frame, HeadBytes, binding.playerId);
  WriteLittle(frame, HeadBytes + sizeof binding.playerId, sequence);
  const Hash256 trailer = HmacSha256(binding.ticket, frame);
  frame.insert(frame.end(), trailer.begin(), trailer.end());
  return frame;
}

std::optional<VoiceProtocol::ServerFrame> VoiceProtocol::TryDecode(ByteSpan data, const Hash256& key,
                                                                   std::int64_t& lastSequence) {
  // The size is tested first, because the reads after it need at least 18 + 32 = 50 bytes.
  if (data.size() < ServerBodyAt + TrailerBytes || !AsText(data).starts_with(Magic) || data[VersionAt] != Version ||
      data[ReservedAt] != 0 || ReadLittle<std::uint16_t>(data, LengthAt) != data.size() - HeadBytes)
    return {};
  const auto sequence = ReadLittle<std::int64_t>(data, HeadBytes);
  const ByteSpan signedPart = data.first(data.size() - TrailerBytes);
  // Comparing the numbers first spares the HMAC for repeated or late frames.
  if (sequence <= lastSequence || !EqualSecretly(HmacSha256(key, signedPart), data.last(TrailerBytes))) return {};
  std::optional<ServerFrame> frame = ReadBody(Type(data[TypeAt]), signedPart.subspan(ServerBodyAt));
  // A correctly signed frame with an unusable body does not use up its number.
  if (frame) lastSequence = sequence;
  return frame;
}

std::optional<VoiceBinding> VoiceBinding::TryRead(ByteSpan packet, std::int32_t ownPlayerId) {
  if (PacketKey(packet) != MessageOpcode::NpcPage || packet.size() < 1 + sizeof(std::int32_t)) return {};
  WireReader reader(packet.subspan(1));
  if (reader.D() != 0) return {};  // the page of an NPC
  const std::string page = reader.S(LongestPage);
  // If the opening is not found, the second search starts at npos and fails too, so one test
  // covers both.
  const std::size_t opens = page.find(CommentOpens), closes = page.find(CommentCloses, opens);
  if (closes == page.npos) return {};
  const std::string_view comment = std::string_view(page).substr(opens, closes - opens);
  if (Length16(comment) > LongestComment) return {};

  // The order of the fields in the comment, separated by bars.
  enum { Player, Ticket, Route, Flag, Transmit, Listen, FieldCount };
  const std::vector<std::string_view> fields = Split(comment.substr(CommentOpens.size()), '|');
  if (fields.size() != FieldCount) return {};
  VoiceBinding binding{.playerId = ownPlayerId, .transmit = fields[Transmit] == "1", .listen = fields[Listen] == "1"};
  const int route = ParseInteger<int>(fields[Route]).value_or(-1);
  // Route and Flag must be well formed although the binding does not keep them. An unreadable
  // route becomes -1 and fails the range. ParseLowerHex comes last and fills in the ticket.
  const bool isSound = ownPlayerId >= 1 && ParseDigits<std::int32_t>(fields[Player]) == ownPlayerId && route >= 0 &&
                       route <= 255 && std::all_of(fields.begin() + Flag, fields.end(), IsBit) &&
                       ParseLowerHex(ToLower(fields[Ticket]), binding.ticket);
  return isSound ? std::optional(binding) : std::nullopt;
}

}  // namespace orvessa
