/*
 * Decode reads the fields of one packet in wire order, and checks their values only after the last
 * one has been read.
 */
#include "state/messages/play_sound.h"

#include "runtime/text.h"
#include "state/messages/message_opcodes.h"
#include "state/packet_checks.h"

namespace orvessa {

PlaySound PlaySound::Decode(ByteSpan packet) {
  WireReader reader(packet);
  Demand(reader.C() == MessageOpcode::PlaySound, "Main 520 PlaySound opcode required");
  PlaySound cue;
  cue.type = reader.D();
  cue.name = reader.S(1024);
  const std::int32_t bind = reader.D();
  // The raw number is kept for the range check below, because the flag alone would turn a 2 into
  // false.
  cue.bindToObject = bind == 1;
  cue.objectId = reader.D();
  cue.position = WorldPosition::Read(reader);
  cue.playingTime = reader.D();
  reader.End();
  Demand(
      Between(cue.type, 0, 2) && Between(bind, 0, 1) && cue.objectId >= 0 && cue.playingTime >= 0 && !cue.name.empty(),
      "Invalid PlaySound fields");
  for (const char32_t c : CodePoints(cue.name)) Demand(!IsControl(c), "Invalid PlaySound name");
  return cue;
}

}  // namespace orvessa
