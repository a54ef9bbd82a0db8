#pragma once

#include <string>
#include <vector>

#include "state/world/character_stats.h"

namespace orvessa {

struct SheetCard {
  std::string title;
  std::vector<std::pair<std::string, std::string>> rows;  // name and value
};

// The figures of a character in words. Cards and rows are the same whatever is known; what is not is a dash.
std::vector<SheetCard> CharacterSheet(const CharacterStatsState& stats);

}  // namespace orvessa
