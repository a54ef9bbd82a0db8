#pragma once

#include <vector>

#include "sandbox/world/world.h"

namespace orvessa::sandbox {

// Companions that are farther away neither trade nor fight duels.
constexpr double CallingDistance = 1200;

// The characters that the sandbox plays like players, in their current state; far away when they are not in the world.
std::vector<WorldEntity> Companions(World& world);
// The same, followed by as many of the crowd as are needed for `count`.
std::vector<WorldEntity> Companions(World& world, int count);
// Searches as many of them as fill a party. Returns nothing for another name.
std::optional<WorldEntity> FindCompanion(World& world, std::string_view name);

}  // namespace orvessa::sandbox
