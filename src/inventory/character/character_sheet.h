#pragma once

#include <string>
#include <vector>

#include "state/world/character_stats.h"

namespace orvessa {

struct SheetCard {
  std::string title;
  std::vector<std::pair<std::string, std::string>> rows;  // name and value
};

// Describes a character's figures in words. Cards and rows are always the same; an unknown figure is shown as a dash.
std::vector<SheetCard> CharacterSheet(const CharacterStatsState& stats);

}  // namespace orvessa
