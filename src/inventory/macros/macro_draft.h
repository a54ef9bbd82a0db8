#pragma once

#include <array>
#include <optional>

#include "state/inventory/inventory_skills_store.h"

namespace orvessa {

// Returns the macros sorted by id.
std::vector<Snapshot<GameMacro>> SortedMacros(const InventorySkillsStore& bag);

// A macro in the form of the editor's fields.
struct MacroDraft {
  struct Line {
    std::string text;
    std::optional<MacroCommand> stored;  // kept unchanged while the text is the one that was shown for it
  };

  MacroDraft() = default;
  explicit MacroDraft(const GameMacro& macro);

  static std::string DisplayMacroCommand(const MacroCommand& command);
  // Throws ArgumentError with a text for the player.
  GameMacro ReadMacroDraft(const MacroMap& existing) const;

  std::int32_t id = 0, icon = 0;
  std::string name, description, acronym;
  std::array<Line, GameMacro::MaximumCommands> lines;
};

}  // namespace orvessa
