#pragma once

#include <array>
#include <optional>

#include "state/inventory/inventory_skills_state.h"

namespace orvessa {

// By id.
std::vector<Snapshot<GameMacro>> SortedMacros(const InventorySkillsState& bag);

// A macro as the editor's fields hold it.
struct MacroDraft {
  struct Line {
    std::string text;
    std::optional<MacroCommand> stored;  // kept as it is while the text is still what was shown for it
  };

  MacroDraft() = default;
  explicit MacroDraft(const GameMacro& macro);

  static std::string DisplayMacroCommand(const MacroCommand& command);
  // ArgumentError, whose message is for the player.
  GameMacro ReadMacroDraft(const MacroMap& existing) const;

  std::int32_t id = 0, icon = 0;
  std::string name, description, acronym;
  std::array<Line, GameMacro::MaximumCommands> lines;
};

}  // namespace orvessa
