/*
 * Builds the packets that show or play something to a player: chat, system messages, questions,
 * screen texts, sounds and pages. System messages and questions share one writer for the values of
 * their arguments, and an NPC's answers and cinema frames are both sent as NpcPage. What is
 * written often depends on the record, so a reader must know the earlier fields to find the later
 * ones.
 */
#include "sandbox/packets/message_packets.h"

#include <limits>

#include "runtime/text.h"
#include "sandbox/packets/packet_fields.h"
#include "sandbox/packets/spoken.h"
#include "state/messages/message_opcodes.h"
#include "state/world/world_opcodes.h"

namespace orvessa::packets {

namespace {

// Passed with texts that may be long, such as chat lines and pages; names are written without it.
constexpr int AnyLength = std::numeric_limits<std::int16_t>::max();

// Writes only the value. The caller writes the type first, because SystemMessage and Confirmation
// use different fields for it.
void WriteArgument(WireWriter& w, const SystemMessageArgument& a) {
  using Argument = SystemMessageArgument;
  // clang-format off
  switch (a.type) {
    case Argument::Text: w.S(a.text, AnyLength); break;
    case Argument::Number: w.D(a.number); break;
    case Argument::Skill: w.D(a.id).H(a.level).H(a.subLevel); break;
    case Argument::Castle: w.H(a.id); break;
    case Argument::LongNumber: w.Q(a.number); break;
    case Argument::Position: a.position.Write(w); break;
    // A type without a case of its own is written as its id.
    default: w.D(a.id); break;
  }
  // clang-format on
}

}  // namespace

Bytes Chat(const ChatMessage& line) {
  WireWriter w = Begin(MessageOpcode::Chat).D(line.objectId).D(line.channel);
  // A line with a system message id sends 0 and that id, and its name and text are left out.
  line.systemMessageId ? w.D(0).D(line.systemMessageId) : w.S(line.name).D(-1).S(line.text, AnyLength);
  // Other speakers end here, so a castle, location or style set on such a line is not sent.
  if (!line.playerSpeaker) return w.C(0).Bytes();
  // A whisper from a GM sends the mark alone, without the level; other players send 0 and then
  // their level.
  if (line.channel == ChatChannel::Whisper) line.gmSpeaker ? w.C(0x10) : w.C(0).C(line.speakerLevel);
  if (line.channel == ChatChannel::Clan || line.channel == ChatChannel::Alliance) w.C(0);
  w.C(0).C(line.castleId);
  line.sharedLocationId ? w.C(1).H(line.sharedLocationId) : w.C(0).Zeros(3);
  return w.C(0).D(line.backgroundStyle).Bytes();
}

Bytes SystemMessage(const orvessa::SystemMessage& message) {
  WireWriter w = Begin(MessageOpcode::SystemMessage).H(message.id).C(message.arguments.size());
  for (const SystemMessageArgument& argument : message.arguments) WriteArgument(w.C(argument.type), argument);
  return w.Bytes();
}

Bytes Confirmation(const orvessa::SystemMessage& message, std::int32_t milliseconds, std::int32_t requesterId) {
  // The id, count and types use D here, where SystemMessage uses H and C, so the two layouts
  // cannot be swapped.
  WireWriter w = Begin(WorldOpcode::Confirmation).D(message.id).D(message.arguments.size());
  for (const SystemMessageArgument& argument : message.arguments) WriteArgument(w.D(argument.type), argument);
  return w.D(milliseconds).D(requesterId).Bytes();
}

Bytes ScreenText(const ScreenMessage& m) {
  WireWriter w = Begin(MessageOpcode::ScreenMessage);
  w.D(m.type).D(m.systemMessageId).D(m.position).D(m.hide).D(m.small).D(0).D(0).D(m.effect).D(m.timeMilliseconds);
  return w.D(0).D(0).S(Spoken(m.text), AnyLength).Bytes();
}

Bytes PlaySound(const orvessa::PlaySound& cue) {
  WireWriter w = Begin(MessageOpcode::PlaySound);
  return w.D(cue.type).S(cue.name).D(cue.bindToObject).D(cue.objectId).B(At(cue.position)).D(cue.playingTime).Bytes();
}

Bytes NpcPage(std::int32_t objectId, std::string_view html, std::int32_t itemId, bool large) {
  return Begin(MessageOpcode::NpcPage).D(objectId).S(Spoken(html), AnyLength).D(itemId).D(0).C(large).Bytes();
}

Bytes NpcAnswer(std::int32_t objectId, std::string_view words, std::string_view link, std::string_view caption) {
  // Without a link there is no second anchor, and the caption is ignored.
  const std::string onwards = link.empty() ? "" : Concat("<a action=\"bypass -h ", link, "\">", caption, "</a>");
  return NpcPage(objectId, Concat("<html><body><p>", words, "</p>", onwards,
                                  "<a action=\"bypass -h npc_page\" icon=return>Назад</a></body></html>"));
}

Bytes CinemaFrame(const orvessa::CinemaFrame& f) {
  // The frame travels as a page of object 0, with one key=value line for each setting between the
  // prefix and the suffix.
  return NpcPage(0, Concat(f.Prefix, "session=", f.session, "\nrevision=", f.revision, "\nstatus=", f.status,
                           "\ntrack=", f.track, "\npositionMs=", f.positionMs, "\ndurationMs=", f.durationMs,
                           "\nurl=", f.url, "\nvolume=", f.volume, "\n", f.Suffix));
}

}  // namespace orvessa::packets
