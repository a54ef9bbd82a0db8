#pragma once

#include <utility>
#include <vector>

#include "state/packet_checks.h"

// Helpers that the readers of the sidebar's packets share.
namespace orvessa::sidebar {

inline std::int32_t Nonnegative(std::int32_t value) {
  Demand(value >= 0, "Negative sidebar value");
  return value;
}

inline std::int64_t Nonnegative(std::int64_t value) {
  Demand(value >= 0, "Negative sidebar amount");
  return value;
}

inline std::int32_t Positive(std::int32_t value) {
  Demand(value >= 1, "Invalid sidebar identity");
  return value;
}

inline bool Flag(WireReader& reader) { return CheckedFlag(reader.C(), "Invalid sidebar flag"); }

// Reads a count and as many elements.
template <class F>
auto ReadList(WireReader& reader, int maximum, F element) {
  std::vector<decltype(element(reader))> rows;
  for (int left = reader.Count(maximum); left > 0; --left) rows.push_back(element(reader));
  return rows;
}

inline std::int32_t ReadShortId(WireReader& reader) { return reader.H(); }

}  // namespace orvessa::sidebar
