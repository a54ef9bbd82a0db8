/*
 * Two kinds of packets are decoded here. SystemMessage::Decode demands its opcode and reads a list
 * of typed arguments through ReadArgument, whereas ScreenMessage::Parse returns nothing for a
 * foreign packet, so it can be tried on any of them.
 */
#include "state/messages/system_message.h"

#include "runtime/text.h"
#include "state/messages/message_opcodes.h"
#include "state/packet_checks.h"

namespace orvessa {

namespace {

constexpr int TextLength = 4096;

}  // namespace

SystemMessage SystemMessage::Decode(ByteSpan packet) {
  WireReader reader(packet);
  Demand(reader.C() == MessageOpcode::SystemMessage, "Main system message required");
  SystemMessage message{reader.H()};
  const int count = reader.C();
  Demand(count <= MaximumArguments, "System message argument limit");
  message.arguments.reserve(count);
  // The type is read before ReadArgument starts, since it is an argument of the call.
  for (int i = 0; i < count; ++i) message.arguments.push_back(ReadArgument(reader, reader.C()));
  reader.End();
  return message;
}

SystemMessageArgument SystemMessage::ReadArgument(WireReader& reader, std::int32_t type) {
  using Argument = SystemMessageArgument;
  switch (type) {
    case Argument::Text: return {.type = type, .text = reader.S(TextLength)};
    case Argument::Number: return {.type = type, .number = reader.D()};
    case Argument::Npc:
    case Argument::Item: return {.type = type, .id = reader.D()};
    // Braced initialisers run from left to right, so the order of the fields here is the order of
    // the reads. Swapping them would swap level and sublevel.
    case Argument::Skill: return {.type = type, .id = reader.D(), .level = reader.H(), .subLevel = reader.H()};
    case Argument::Castle: return {.type = type, .id = reader.H()};
    case Argument::LongNumber: return {.type = type, .number = reader.Q()};
    case Argument::Position: return {.type = type, .position = WorldPosition::Read(reader)};
    // The length of an unknown argument is not known, so nothing after it could be read correctly
    // and the whole message is given up.
    default: throw UnsupportedPacketError(Concat("Unsupported system message argument ", type));
  }
}

std::optional<ScreenMessage> ScreenMessage::Parse(ByteSpan packet) {
  if (PacketKey(packet) != MessageOpcode::ScreenMessage) return std::nullopt;
  WireReader reader = BodyOf(packet);
  ScreenMessage message;
  message.type = reader.D();
  message.systemMessageId = reader.D();
  message.position = reader.D();
  message.hide = reader.D() != 0;
  message.small = reader.D() == 1;
  // These 8 bytes are passed over to keep the later fields aligned.
  reader.Skip(8);
  message.effect = reader.D() != 0;
  message.timeMilliseconds = reader.D();
  reader.Skip(8);
  message.text = reader.S(TextLength);  // what follows it is not used
  return message;
}

}  // namespace orvessa
