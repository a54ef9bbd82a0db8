#pragma once

#include <set>

#include "controls/control_context.h"
#include "objects/doors/server_door_catalog.h"

namespace orvessa {

class ActorSpawner;
struct ShownActor;

// Shows the doors, walls and seats that the server has announced near the player, as part of the shown actors. A closed
// door stops the camera, and hides the names behind it.
class ServerDoors {
 public:
  static constexpr float DoorVisibleRange = 250, SeatVisibleRange = 60;
  static constexpr int CreatedPerFrame = 4;

  ServerDoors(const ControlContext& context, ActorSpawner& spawner) : c(context), spawner(spawner) {}

  // Once a frame.
  void UpdateServerDoors();
  void Reset() { closed.clear(); }

  float DoorCameraLimit(Vec3 anchor, Vec3 direction, float distance, float radius) const;
  bool ClosedDoorBlocks(Vec3 from, Vec3 to, int exceptId) const;

  ServerDoorCatalog catalog = ServerDoorCatalog::Load();

 private:
  void UpdateDoor(WorldEntity& door);
  void UpdateServerSeat(const std::shared_ptr<WorldEntity>& seat);
  bool IsNear(const WorldEntity& thing, float range) const;
  ShownActor* Create(std::string_view kind, const WorldEntity& thing);

  const ControlContext c;
  ActorSpawner& spawner;
  struct {
    std::string door, wall, seat;
  } names;
  std::optional<int> namesRevision;  // revision of the language of `names`
  int created = 0;                   // number of objects created in this frame
  std::vector<std::pair<int, DoorSightBox>> closed;
  std::set<int> missingDefinitions;
};

}  // namespace orvessa
