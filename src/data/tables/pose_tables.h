#pragma once

#include <optional>
#include <string_view>

#include "engine/math.h"
#include "state/world/world_position.h"

namespace orvessa {

// How a weapon is held. What is not known is an empty text. For any thread.
struct WeaponPose {
  // The code of the table; -1 for an item that it lacks.
  static int Handness(int item);
  // "Hand", "1HS", "2HS", "Dual", "Pole" or "Bow", by the table alone.
  static std::string_view ColumnFamily(int item);
  // The table may move a weapon between "1HS", "2HS" and "Pole"; otherwise the result is the argument.
  static std::string_view Family(std::string_view visualFamily, int item);
  // The prefix of an idle clip of its own.
  static std::string_view Idle(std::string_view visualFamily, int item);
  static bool Shoots(int item);
};

// Where a piece of head gear sits, seen from the head bone. Main thread.
struct HeadGearPlacement {
  // Names ignore case. FormatError when the table holds a number that is none.
  static std::optional<engine::Mat4> Find(std::string_view mesh);
};

struct WorldSeatDefinition {
  int id = 0, x = 0, y = 0, z = 0, heading = 0;

  WorldPosition Position() const { return {x, y, z}; }
};
void Fields(auto& json, WorldSeatDefinition& seat) {
  json("id", seat.id);
  json("x", seat.x);
  json("y", seat.y);
  json("z", seat.z);
  json("heading", seat.heading);
}

// The seats that the server names as static objects. Main thread.
struct WorldSeatCatalog {
  static const WorldSeatDefinition* Find(int id);
};

}  // namespace orvessa
