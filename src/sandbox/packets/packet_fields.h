#pragma once

#include <array>
#include <cstdint>
#include <span>

#include "state/opcodes.h"
#include "state/world/world_position.h"

// What the builders of server packets share. They write what they are given and check nothing, so a test can make
// a wrong packet with them as well.
namespace orvessa::packets {

// A writer that holds the opening bytes of the packet with this opcode.
WireWriter Begin(int opcode);

// A packet of nothing but 32-bit fields.
Bytes Words(int opcode, std::initializer_list<std::int32_t> fields);

// For WireWriter::B.
Bytes At(WorldPosition position);
Bytes Ids(std::span<const std::uint16_t> ids);
Bytes Mask(std::span<const int> components, int bytes);

// A number that the state keeps as a double and the wire as 32 bits.
std::int32_t Whole(double value);

}  // namespace orvessa::packets
