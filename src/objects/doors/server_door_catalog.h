#pragma once

#include <array>
#include <map>
#include <string>

#include "engine/math.h"
#include "settings/base.h"
#include "state/world/world_position.h"

namespace orvessa {

// How a door hangs and swings. Positions are in the server's units and axes; a rotation is pitch, yaw and roll in
// 65536ths of a turn.
struct DoorHinge {
  static constexpr int Grades = 7;

  bool eased = false;
  float moveTime = 1;                        // seconds to open or close
  std::array<std::string, Grades> grades{};  // the model for each grade of damage; the last also when it is destroyed
  Vec3 closedPosition{}, openPosition{}, closedRotation{}, openRotation{}, pivot{}, scale{1};
};

// The box in which a closed door blocks the view, in the server's units.
struct DoorSightBox {
  // Returns where the way enters the box, as a fraction of the way. The box is enlarged by a margin. The ends of the
  // way are in the engine's space.
  std::optional<float> Entry(Vec3 from, Vec3 to, float margin = 0) const;

  Vec3 centre{}, halfSize{};  // width, depth, height
  Vec2 along{1, 0};           // direction of the width
};

struct ServerDoorDefinition {
  int id = 0;
  WorldPosition position{};
  bool wall = false;
  DoorSightBox sight{};
  DoorHinge hinge{};
};

// The doors of the world, by the permanent id that the server gives them.
class ServerDoorCatalog {
 public:
  // Reads the built-in table "WorldDoors". If it is missing or invalid, this is logged, and the catalog is empty.
  static ServerDoorCatalog Load();
  // Throws DataError if a single door is invalid.
  static ServerDoorCatalog Parse(std::string_view json);

  const ServerDoorDefinition* Find(int id) const;

 private:
  std::map<int, ServerDoorDefinition> definitions;
};

}  // namespace orvessa
