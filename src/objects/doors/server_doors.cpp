/*
 * Keeps the shown doors, walls and seats in line with the server's entities, and answers whether
 * closed doors block a view. Each update walks the entities, takes position and name from the
 * definitions, and creates, refreshes or removes the shown actors. It also rebuilds the list of
 * closed boxes, which the camera and sight queries read, so their answers are those of the last
 * update.
 */
#include "objects/doors/server_doors.h"

#include "actors/presence/actor_spawner.h"
#include "actors/presence/npc_logical_anchor.h"
#include "data/tables/pose_tables.h"
#include "objects/doors/server_door_visual.h"
#include "protocol/localization.h"
#include "runtime/log.h"

namespace orvessa {
namespace {

constexpr float CameraMargin = 5;  // server units
// Bounds both the log and the set of ids already warned about.
constexpr std::size_t MostWarnings = 1024;

void Settle(WorldEntity& thing, WorldPosition position, const std::string& name) {
  thing.position = thing.destination = position;
  if (thing.name != name) thing.name = name;
}

}  // namespace

void ServerDoors::UpdateServerDoors() {
  created = 0;
  closed.clear();
  // The revision is empty at first, so the first update always fills in the names.
  if (std::exchange(namesRevision, L::Revision()) != L::Revision())
    names = {L::T("Дверь"), L::T("Стена"), L::T("Стул")};
  for (const auto& [id, entity] : c.client.stores.world.Entities()) {
    if (entity->door) entity->door->IsStatic() ? UpdateServerSeat(entity) : UpdateDoor(*entity);
  }
}

bool ServerDoors::IsNear(const WorldEntity& thing, float range) const {
  return c.Player() && glm::distance(EnginePosition(c.Player()->position), EnginePosition(thing.position)) < range;
}

ShownActor* ServerDoors::Create(std::string_view kind, const WorldEntity& thing) {
  // Without an object, the caller gives up for this frame and tries again in the next. Ten new
  // doors nearby thus appear over three frames, as 4, 4 and 2.
  if (created == CreatedPerFrame) return nullptr;
  ++created;
  ShownActor& shown = c.actors.visible[thing.objectId];
  const std::string name = Concat("Server ", kind, " ", thing.door->permanentId, " #", thing.objectId);
  shown.avatar = Owned<SceneObject>(SceneObject::Create(name, c.actors.avatars.Get()));
  return &shown;
}

void ServerDoors::UpdateDoor(WorldEntity& door) {
  const int id = door.objectId, permanentId = door.door->permanentId;
  const ServerDoorDefinition* definition = catalog.Find(permanentId);
  // The position must be settled before IsNear below, which measures the distance to it.
  if (definition)
    Settle(door, definition->position, definition->wall ? names.wall : names.door);
  else if (missingDefinitions.size() < MostWarnings && missingDefinitions.insert(permanentId).second)
    LogWarning("Missing server door definition: ", permanentId);
  if (!definition || !door.door->hasState || !IsNear(door, DoorVisibleRange)) return spawner.RemoveVisible(id);

  ShownActor* shown = c.actors.Find(id);
  ServerDoorVisual* visual = shown && shown->avatar ? shown->avatar->Find<ServerDoorVisual>() : nullptr;
  // An object id can turn up with another permanent id; the visual holds the old door's hinge, so
  // it is built anew.
  if (!visual || visual->PermanentId() != permanentId) {
    spawner.RemoveVisible(id);
    if (!(shown = Create("door", door))) return;
    visual = &shown->avatar->Add<ServerDoorVisual>(*definition);
  }
  shown->position = EnginePosition(door.position);
  visual->ObserveAt(door, c.Now());
  // Reached only by doors that have a visual, so distant ones or those still waiting for creation
  // block nothing. The server's state counts here, not how far the door has swung.
  if (door.door->closed && !door.dead) closed.emplace_back(id, definition->sight);
}

void ServerDoors::UpdateServerSeat(const std::shared_ptr<WorldEntity>& seat) {
  const WorldSeatDefinition* definition = WorldSeatCatalog::Find(seat->door->permanentId);
  if (definition) {
    Settle(*seat, definition->Position(), names.seat);
    seat->heading = std::max(definition->heading, 0);
  }
  if (!definition || !seat->door->targetable || !IsNear(*seat, SeatVisibleRange))
    return spawner.RemoveVisible(seat->objectId);

  ShownActor* shown = c.actors.Find(seat->objectId);
  // The entry under this id may lack an anchor, in which case it is replaced as a whole.
  if (!shown || !shown->view.anchor) {
    spawner.RemoveVisible(seat->objectId);
    if (!(shown = Create("seat", *seat))) return;
    shown->view.anchor = shown->avatar->Add<NpcLogicalAnchor>();
  }
  shown->view.anchor->Refresh(seat, "seat");
  shown->position = EnginePosition(seat->position);
}

float ServerDoors::DoorCameraLimit(Vec3 anchor, Vec3 direction, float distance, float radius) const {
  // The radius comes in metres, but the boxes are in server units.
  const float margin = std::max(radius, 0.0f) * ServerUnitsInMetre + CameraMargin;
  // The nearest door wins: at a distance of 4, entries at 0.5 and 0.25 leave the camera 1.
  float share = 1;
  for (const auto& [id, box] : closed) {
    // A door does not restrict a camera that starts inside it.
    if (const auto entry = box.Entry(anchor, anchor + direction * distance, margin); entry > 0)
      share = std::min(share, *entry);
  }
  return distance > 0 ? distance * share : distance;
}

bool ServerDoors::ClosedDoorBlocks(Vec3 from, Vec3 to, int exceptId) const {
  // Unlike the camera limit, this counts an entry at 0 as well, since it tests whether there is an
  // entry and not its value.
  return std::ranges::any_of(closed,
                             [&](const auto& door) { return door.first != exceptId && door.second.Entry(from, to); });
}

}  // namespace orvessa
