#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <vector>

#include "state/world/world_position.h"

namespace orvessa {

// An argument of a system message. Fields that its type does not use are empty.
struct SystemMessageArgument {
  enum Type : std::int32_t { Text, Number, Npc, Item, Skill, Castle, LongNumber, Position };

  std::int32_t type = Text;
  std::int32_t id = 0;                   // of an NPC, item, skill or castle
  std::int32_t level = 0, subLevel = 0;  // of a skill
  std::int64_t number = 0;
  std::string text{};
  WorldPosition position{};

  bool operator==(const SystemMessageArgument&) const = default;
};

// A message that the server names by its id. The text is in the client's tables.
struct SystemMessage {
  static constexpr int MaximumArguments = 16;

  std::int32_t id = 0;
  std::vector<SystemMessageArgument> arguments{};

  static SystemMessage Decode(ByteSpan packet);
  // `reader` is expected right after the field with the type.
  static SystemMessageArgument ReadArgument(WireReader& reader, std::int32_t type);

  bool operator==(const SystemMessage&) const = default;
};

// A large text over the game view.
struct ScreenMessage {
  std::int32_t type = 0, systemMessageId = 0, position = 0;
  bool hide = false, small = false, effect = false;
  std::int32_t timeMilliseconds = 0;
  std::string text;

  // Returns nothing for another packet.
  static std::optional<ScreenMessage> Parse(ByteSpan packet);
};

}  // namespace orvessa
