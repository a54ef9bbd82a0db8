#pragma once

#include <string_view>

#include "protocol/wire_writer.h"
#include "state/opcodes.h"
#include "state/packet_checks.h"

namespace orvessa {

// Returns a writer that holds the opening bytes of the request with this opcode.
inline WireWriter BeginRequest(int opcode) {
  WireWriter writer;
  if (opcode >= Extended(0)) {
    writer.C(WirePacket::ClientExtended).H(opcode);
  } else {
    writer.C(opcode);
  }
  return writer;
}

// Returns whether the text has no NUL and no line break, and at most `maximumLength` 16-bit units.
bool IsSingleLine(std::string_view text, int maximumLength);

}  // namespace orvessa
