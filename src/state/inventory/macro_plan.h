#pragma once

#include <cstdint>
#include <functional>
#include <string>
#include <string_view>
#include <vector>

#include "state/inventory/macro.h"

namespace orvessa {

class InventorySkillsStore;

enum class MacroOperation : std::int32_t { Delay, Skill, Item, Action, Target, Attack, Chat };

struct MacroStep {
  MacroOperation operation = MacroOperation::Delay;
  std::int32_t id = 0;  // id of the skill or action; object id of the item or target
  std::int32_t delayMilliseconds = 0;
  std::int32_t channel = 0;
  std::string text{}, recipient{};

  bool operator==(const MacroStep&) const = default;
};

// The functions of the rest of the client that a macro needs. Each may be left empty.
struct MacroSurroundings {
  std::function<std::string(std::int32_t skillId)> skillName{};
  std::function<std::int32_t(std::string_view name)> targetByName{};  // an object id; 0 or less for none
  std::int32_t selectedTarget = 0;
  std::function<bool(std::int32_t actionId)> actionSupported{};
};

struct MacroPlan {
  // Checks every line against what is known now. Throws an ArgumentError whose message is for the player.
  static std::vector<MacroStep> Compile(const GameMacro& macro, const InventorySkillsStore& store,
                                        const MacroSurroundings& surroundings = {});
};

}  // namespace orvessa
