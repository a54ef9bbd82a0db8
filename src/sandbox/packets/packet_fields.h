#pragma once

#include <array>
#include <cstdint>
#include <span>

#include "state/opcodes.h"
#include "state/world/world_position.h"

// Functions that the builders of server packets share. They write their arguments without any check, so that a test can
// also build invalid packets.
namespace orvessa::packets {

// Returns a writer that holds the opening bytes of the packet with this opcode.
WireWriter Begin(int opcode);

// Returns a packet that consists of 32-bit fields only.
Bytes Words(int opcode, std::initializer_list<std::int32_t> fields);

// Both return fields to be written with WireWriter::B.
Bytes At(WorldPosition position);
Bytes Ids(std::span<const std::uint16_t> ids);
Bytes Mask(std::span<const int> components, int bytes);

// Converts a number that the state keeps as a double and packets hold as 32 bits.
std::int32_t Whole(double value);

}  // namespace orvessa::packets
