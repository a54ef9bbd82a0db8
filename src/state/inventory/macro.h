#pragma once

#include <cstdint>
#include <string>
#include <vector>

#include "measure/base.h"
#include "runtime/bytes.h"
#include "runtime/collections.h"

namespace orvessa {

// One line of a macro.
struct MacroCommand {
  enum Type : std::uint8_t { Text = 0, Skill = 1, Action = 3, Shortcut = 4 };

  std::uint8_t entry = 0;  // line number, from 1
  std::uint8_t type = Text;
  std::int32_t data1 = 0;  // the skill, the action or the shortcut's page
  std::uint8_t data2 = 0;  // the shortcut's position
  std::string text{};
};

struct GameMacro {
  static constexpr int MaximumMacros = 48, MaximumCommands = 20;
  static constexpr int MaximumTextLength = 255;  // of all lines together

  std::int32_t id = 0;  // 0: not yet on the server
  std::int32_t icon = 0;
  std::string name{}, description{}, acronym{};
  std::vector<MacroCommand> commands{};

  // Compares everything but the id and the numbering of the lines.
  bool SameBody(const GameMacro* other) const;
};

using MacroMap = OrderedMap<std::int32_t, Snapshot<GameMacro>>;  // by id

struct MacroRequests {
  // Throws an ArgumentError whose message is for the player. With `existing` it also checks for room and a free name.
  static void Validate(const GameMacro& macro, const MacroMap* existing = nullptr);
  static Bytes Make(const GameMacro& macro);
  static Bytes Delete(std::int32_t id);
};

}  // namespace orvessa
