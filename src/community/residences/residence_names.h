#pragma once

#include <cstdint>
#include <string>

namespace orvessa {

// Castles have ids up to 20, clan halls higher ones.
inline constexpr std::int32_t FirstClanHallId = 21;

constexpr bool IsClanHallId(std::int32_t id) { return id >= FirstClanHallId; }

std::string CastleName(std::int32_t id);
std::string ClanHallName(std::int32_t id);
// Returns -1 for an unknown hall.
int ClanHallTownIndex(std::int32_t id);
// Returns an empty text for an unknown hall.
std::string ClanHallTownName(std::int32_t id);

// Dates are Unix seconds, and below 1 when nothing is planned.
std::string SiegeDateText(std::int32_t date);
// Returns the time until that date as text; empty once it has passed.
std::string SiegeCountdown(std::int32_t date, std::int64_t now);

}  // namespace orvessa
