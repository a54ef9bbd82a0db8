#pragma once

#include <cstddef>

#include "state/packet_checks.h"

namespace orvessa {

// For what a server may tell one entry at a time, and the client keeps: a limit that no play comes near, so that a
// hostile one cannot fill the memory.
inline constexpr std::size_t MostSmallEntries = 65'536;

inline void RequireRoom(const auto& kept, const auto& key, std::size_t most = MostSmallEntries) {
  Require(kept.size() < most || kept.contains(key), "More entries than are ever kept");
}

}  // namespace orvessa
