#pragma once

#include <cmath>
#include <cstddef>
#include <cstdint>

#include "measure/base.h"
#include "protocol/wire_reader.h"
#include "runtime/demand.h"
#include "runtime/numbers.h"

namespace orvessa {

// Thrown for a packet that may be well-formed but uses something that this client does not know.
class UnsupportedPacketError : public DataError {
 public:
  using DataError::DataError;
};

// A frame counts its own two bytes in a 16-bit length.
inline constexpr std::size_t MaximumPacketSize = 65533;

// Like Demand, but throws an UnsupportedPacketError.
void DemandSupported(bool holds, const char* rule);

// For request builders: throws a RangeError that names the parameter.
void RequireArgument(bool inRange, const char* parameter);

// True for a valid speed factor or size: finite and not negative.
inline bool IsMagnitude(double value) { return std::isfinite(value) && value >= 0; }

// Checks a field that must be 0 or 1.
inline bool CheckedFlag(std::int32_t value, const char* rule) {
  Demand(Between(value, 0, 1), rule);
  return value == 1;
}

// Reads an object id, or another id that begins at 1.
inline std::int32_t ReadId(WireReader& reader, const char* rule) {
  const std::int32_t id = reader.D();
  Demand(id >= 1, rule);
  return id;
}

// Returns a reader that stands behind the opcode, and behind the sub-opcode of an extended packet.
WireReader BodyOf(ByteSpan packet);

}  // namespace orvessa
