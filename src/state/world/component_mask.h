#pragma once

#include "protocol/wire_reader.h"

namespace orvessa {

// The mask that tells which optional components follow in a packet. Component 0 is the highest bit of the first byte.
class ComponentMask {
 public:
  ComponentMask() = default;
  ComponentMask(WireReader& reader, int bytes) {
    for (int i = 0; i < bytes; ++i) bits |= static_cast<std::uint64_t>(reader.C()) << (56 - 8 * i);
  }

  bool Has(int component) const { return component >= 0 && component < 64 && (bits >> (63 - component) & 1); }

 private:
  std::uint64_t bits = 0;
};

}  // namespace orvessa
