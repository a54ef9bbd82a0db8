/*
 * Supplies the shared pieces of the packet builders: Begin and Words for packets, At, Ids and Mask
 * for fragments that a builder inserts into its own writer.
 */
#include "sandbox/packets/packet_fields.h"

#include "runtime/numbers.h"

namespace orvessa::packets {

// Opcodes from Extended(0) up follow a marker byte as 16 bits; lower ones are a single byte.
WireWriter Begin(int opcode) {
  if (opcode >= Extended(0)) return WireWriter().C(WirePacket::ServerExtended).H(opcode);
  return WireWriter().C(opcode);
}

Bytes Words(int opcode, std::initializer_list<std::int32_t> fields) {
  WireWriter writer = Begin(opcode);
  for (const std::int32_t field : fields) writer.D(field);
  return writer.Bytes();
}

Bytes At(WorldPosition position) {
  WireWriter writer;
  return position.Write(writer).Bytes();
}

Bytes Ids(std::span<const std::uint16_t> ids) {
  WireWriter writer;
  for (const std::uint16_t id : ids) writer.H(id);
  return writer.Bytes();
}

// Component 0 is the highest bit of the first byte. Component 10 goes to byte 10 / 8 = 1 with the
// bit 0x80 >> 2 = 0x20. A component past the last byte makes at() throw.
Bytes Mask(std::span<const int> components, int bytes) {
  Bytes mask(bytes);
  for (const int component : components) mask.at(component / 8) |= 0x80 >> component % 8;
  return mask;
}

std::int32_t Whole(double value) { return TruncateTo<std::int32_t>(value); }

}  // namespace orvessa::packets
