#pragma once

#include <vector>

#include "sandbox/world/world.h"

namespace orvessa::sandbox {

// Whoever is farther away neither trades nor fights a duel.
constexpr double CallingDistance = 1200;

// Those whom the sandbox plays as if persons did: as they are now; or, if they are not in this land, as if far away.
std::vector<WorldEntity> Companions(World& world);
// The same, and behind them as many of the crowd as make up that number.
std::vector<WorldEntity> Companions(World& world, int count);
// Among enough for a full party. None for another name.
std::optional<WorldEntity> FindCompanion(World& world, std::string_view name);

}  // namespace orvessa::sandbox
