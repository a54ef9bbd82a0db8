#pragma once

#include <cstddef>

#include "state/packet_checks.h"

namespace orvessa {

// Limit for collections that the server fills one entry at a time. Normal play never comes near it; it keeps a hostile
// server from filling the memory.
inline constexpr std::size_t MostSmallEntries = 65'536;

inline void RequireRoom(const auto& kept, const auto& key, std::size_t most = MostSmallEntries) {
  Demand(kept.size() < most || kept.contains(key), "More entries than are ever kept");
}

}  // namespace orvessa
