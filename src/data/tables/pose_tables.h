#pragma once

#include <optional>
#include <string_view>

#include "engine/math.h"
#include "state/world/world_position.h"

namespace orvessa {

// The way in which a weapon is held. Unknown values are empty. Can be used from any thread.
struct WeaponPose {
  // Returns the table's code, or -1 for an item that it does not contain.
  static int Handness(int item);
  // Returns "Hand", "1HS", "2HS", "Dual", "Pole" or "Bow", according to the table alone.
  static std::string_view ColumnFamily(int item);
  // Returns the family of the weapon's model. The table may change it between "1HS", "2HS" and "Pole".
  static std::string_view Family(std::string_view visualFamily, int item);
  // Returns the prefix of the weapon's own idle clip.
  static std::string_view Idle(std::string_view visualFamily, int item);
  static bool Shoots(int item);
};

// The position of head gear relative to the head bone. Main thread.
struct HeadGearPlacement {
  // Names ignore case. Throws FormatError when the table contains an invalid number.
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

// The seats that the server sends as static objects. Main thread.
struct WorldSeatCatalog {
  static const WorldSeatDefinition* Find(int id);
};

}  // namespace orvessa
