#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <string_view>

#include "content/game_update_progress.h"

namespace orvessa::lobby {

// Formats a duration in its two largest units: "6 д 23 ч".
std::string Duration(std::int64_t seconds);
// Drops the part that Duration leaves out: the text changes only when this value does.
std::int64_t ShownSeconds(std::int64_t seconds);
std::string DeleteText(std::int64_t secondsLeft);

// Returns -1 while the percentage is unknown.
int ContentPercent(const std::optional<GameUpdateProgress>& progress);
// `failure`: why the game's files are not arriving; empty while they are.
std::string ContentDetails(const std::optional<GameUpdateProgress>& progress, const std::string& failure = {});

std::string NoSpaces(std::string_view text);

}  // namespace orvessa::lobby
