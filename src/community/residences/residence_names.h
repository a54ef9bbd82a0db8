#pragma once

#include <cstdint>
#include <string>

namespace orvessa {

// Castles have ids up to 20, clan halls those above.
inline constexpr std::int32_t FirstClanHallId = 21;

constexpr bool IsClanHallId(std::int32_t id) { return id >= FirstClanHallId; }

std::string CastleName(std::int32_t id);
std::string ClanHallName(std::int32_t id);
// -1 for a hall that the game world does not have.
int ClanHallTownIndex(std::int32_t id);
// Empty for such a hall.
std::string ClanHallTownName(std::int32_t id);

// Dates are Unix seconds, and below 1 when nothing is planned.
std::string SiegeDateText(std::int32_t date);
// How long it is until then; empty once it has begun.
std::string SiegeCountdown(std::int32_t date, std::int64_t now);

}  // namespace orvessa
