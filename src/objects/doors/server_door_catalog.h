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

// What a closed door hides, in the server's units.
struct DoorSightBox {
  // From 0 to 1: where the way enters the box, grown by a margin. The ends are in the engine's space.
  std::optional<float> Entry(Vec3 from, Vec3 to, float margin = 0) const;

  Vec3 centre{}, halfSize{};  // width, depth, height
  Vec2 along{1, 0};           // of its width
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
  // From the built-in table "WorldDoors". One that is missing or bad is logged, and has no doors.
  static ServerDoorCatalog Load();
  // DataError when a single door is wrong.
  static ServerDoorCatalog Parse(std::string_view json);

  const ServerDoorDefinition* Find(int id) const;

 private:
  std::map<int, ServerDoorDefinition> definitions;
};

}  // namespace orvessa
