/*
 * Decodes chat packets, keeps a bounded history of lines and builds the requests for speaking.
 * Decode reads the head, then either a system text or a name with its text, then a trailer whose
 * length tells whether a player spoke. Apply and ApplySystem both end in Append, the one place
 * that adds a line, drops the oldest beyond MaximumLines and raises the revision.
 */
#include "state/messages/chat.h"

#include <algorithm>
#include <array>

#include "protocol/localization.h"
#include "runtime/text.h"
#include "state/messages/message_opcodes.h"
#include "state/requests.h"

namespace orvessa {

namespace {

constexpr int LastNumberedChannel = 18;
constexpr int GameMasterRelationship = 0x10;
constexpr std::array SpokenChannels{ChatChannel::Say,  ChatChannel::Shout, ChatChannel::Whisper,  ChatChannel::Party,
                                    ChatChannel::Clan, ChatChannel::Trade, ChatChannel::Alliance, ChatChannel::World};

void ReadZeros(WireReader& reader, int bytes) {
  for (int i = 0; i < bytes; ++i) DemandSupported(reader.C() == 0, "Unsupported chat trailer field");
}

void ReadSpeech(WireReader& reader, ChatMessage& line) {
  // Even an empty name is followed by a marker that is not zero, so four zeros can only begin a system text.
  if (reader.Remaining() >= 8 && WireReader(reader).D() == 0) {
    // The test above read from a copy of the reader, so the zero must still be skipped here.
    reader.Skip(4);
    line.systemMessageId = reader.D();
    Demand(line.systemMessageId >= 0, "Invalid chat system message");
    return;
  }
  line.name = reader.S(128);
  DemandSupported(reader.D() == -1, "Unsupported NPC-string chat marker");
  line.text = reader.S(4096);
}

void ReadPlayerTrailer(WireReader& reader, ChatMessage& line) {
  line.playerSpeaker = true;
  if (line.channel == ChatChannel::Whisper) {
    const int relationship = reader.C();
    line.gmSpeaker = relationship == GameMasterRelationship;
    DemandSupported(relationship == 0 || line.gmSpeaker, "Unsupported whisper relationship");
    // A whisper from a game master carries no level byte, and reading one would shift all later
    // fields.
    if (!line.gmSpeaker) line.speakerLevel = reader.C();
  }
  ReadZeros(reader, line.channel == ChatChannel::Clan || line.channel == ChatChannel::Alliance ? 2 : 1);
  line.castleId = reader.C();
  // A set flag is followed by a location that can't be 0, a cleared one by three zero bytes.
  if (CheckedFlag(reader.C(), "Invalid location sharing flag")) {
    line.sharedLocationId = reader.H();
    Demand(line.sharedLocationId != 0, "Invalid shared location");
  } else {
    ReadZeros(reader, 3);
  }
  ReadZeros(reader, 1);
  line.backgroundStyle = reader.D();
  Demand(line.backgroundStyle >= 0, "Invalid chat background");
}

}  // namespace

ChatMessage ChatMessage::Decode(ByteSpan packet) {
  WireReader reader(packet);
  Demand(reader.C() == MessageOpcode::Chat, "Main SAY2 opcode required");
  ChatMessage line{.objectId = reader.D(), .channel = reader.D()};
  Demand(line.objectId >= 0 && (Between(line.channel, 0, LastNumberedChannel) || line.channel == ChatChannel::World),
         "Invalid chat identity/channel");
  ReadSpeech(reader, line);
  // One byte left means that no player spoke, and it must be 0. Anything else is read as a
  // player's trailer, which has to fill the rest of the packet exactly.
  if (reader.Remaining() == 1) {
    ReadZeros(reader, 1);
  } else {
    ReadPlayerTrailer(reader, line);
  }
  reader.End();
  return line;
}

Snapshot<ChatMessage> ChatStore::Apply(ByteSpan packet) { return Append(ChatMessage::Decode(packet)); }

Snapshot<SystemMessage> ChatStore::ApplySystem(ByteSpan packet) {
  SystemMessage message = SystemMessage::Decode(packet);
  const auto line =
      Append({.channel = ChatChannel::System, .systemMessageId = message.id, .system = std::move(message)});
  // Shares ownership of the whole line while pointing at the message inside it, so the result
  // stays valid after the line leaves the history.
  return {line, &*line->system};
}

Snapshot<ChatMessage> ChatStore::Append(ChatMessage message) {
  messages.push_back(std::make_shared<const ChatMessage>(std::move(message)));
  if (messages.size() > MaximumLines) messages.pop_front();
  ++revision;
  return messages.back();
}

void ChatStore::Reset() {
  messages.clear();
  ++revision;
}

bool ChatRequests::IsLocationCommand(std::string_view text) { return EqualsNoCase(Trim(text), "/loc"); }

bool ChatRequests::IsVoicedCommand(std::string_view text) {
  text = Trim(text);
  // The size test guards the read of the first code point. ".help" passes, while "." and "..."
  // don't.
  return text.size() > 1 && text[0] == '.' && IsLetter(*CodePoints(text.substr(1)).begin());
}

Bytes ChatRequests::Location() { return BeginRequest(MessageRequestOpcode::UserCommand).D(0).Bytes(); }

Bytes ChatRequests::Say(std::string_view text, std::int32_t channel, std::string_view recipient) {
  if (IsBlank(text) || !IsSingleLine(text, MaximumTextLength)) {
    throw ArgumentError(L::T("Введите сообщение до 100 символов"), "text");
  }
  RequireArgument(std::find(SpokenChannels.begin(), SpokenChannels.end(), channel) != SpokenChannels.end(), "channel");
  WireWriter writer = BeginRequest(MessageRequestOpcode::Say);
  writer.S(text).D(channel).C(0);
  // The recipient is checked and sent for whispers only; other channels ignore it.
  if (channel != ChatChannel::Whisper) return writer.Bytes();
  if (IsBlank(recipient) || !IsSingleLine(recipient, MaximumRecipientLength)) {
    throw ArgumentError(L::T("Введите имя получателя"), "recipient");
  }
  return writer.S(recipient).Bytes();
}

}  // namespace orvessa
