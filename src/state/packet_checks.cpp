/*
 * Turns failed checks into their specific error types, and places a reader at the start of a
 * packet's body.
 */
#include "state/packet_checks.h"

#include <string>

#include "protocol/wire_packet.h"

namespace orvessa {

void DemandSupported(bool holds, const char* rule) {
  if (!holds) throw UnsupportedPacketError(rule);
}

void RequireArgument(bool inRange, const char* parameter) {
  if (!inRange) throw RangeError(std::string("Out of range: ") + parameter, parameter);
}

WireReader BodyOf(ByteSpan packet) {
  WireReader reader(packet);
  // Without this, handlers of extended packets would read the sub-opcode as their first field.
  if (reader.C() == WirePacket::ServerExtended) reader.H();
  return reader;
}

}  // namespace orvessa
