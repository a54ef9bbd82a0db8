/*
 * Keeps the ships near the player on show, places their passengers, and turns taps on ships into
 * boarding or walking. Update stores the time at which ships and passengers are placed, so it must
 * come before PresentPassenger in a frame. A tap from outside sends the player towards the ship
 * and leaves a pending boarding, which Update turns into a request once he is close and the ship
 * stands still. A tap on his own ship is cut down to the part of the way he can walk, found by
 * casts against the deck.
 */
#include "objects/ships/ships.h"

#include "actors/actor_features.h"
#include "actors/animation/avatar_animation.h"
#include "controls/movement/player_movement.h"
#include "engine/collision/collision_world.h"
#include "engine/scene/scene.h"
#include "runtime/numbers.h"
#include "session/senders/movement_senders.h"
#include "world/drawing/world_entity_render_layer.h"
#include "world/engine_position.h"
#include "world/obstruction/camera_obstruction.h"

namespace orvessa {
namespace {

constexpr std::size_t MostVisuals = 32;
constexpr int CreatedPerFrame = 2;
constexpr double BoardingSeconds = 30;
constexpr Vec3 Up{0, 1, 0};

// A rectangle on the deck, in the server's units.
struct DeckArea {
  // Height is set to 0, the level of the deck: on Deck, the point (400, 600, 50) becomes (280,
  // 500, 0).
  WorldPosition Nearest(WorldPosition point) const {
    return {Clamp(point.x, -halfWidth, halfWidth), Clamp(point.y, bow, stern), 0};
  }
  int halfWidth, bow, stern;
};
// Boarding points keep 80 units from the sides, 170 from the bow and 150 from the stern.
constexpr DeckArea Deck{280, -820, 500}, BoardingPoints{200, -650, 350};
constexpr double BoardingReach = 60, BoardingHeight = 149;

}  // namespace

void Ships::Update() {
  now = c.Now();
  c.client.stores.world.AdvancePassengers(now);
  BoardWhenNear();
  UpdateVisuals();
}

void Ships::BoardWhenNear() {
  if (!boarding) return;
  const WorldEntity* player = c.LivingPlayer();
  const VehicleState* ship = c.client.stores.world.Vehicles().Find(boarding->vehicleId);
  if (now > boarding->until || !player || player->passenger || !ship) return boarding.reset();
  if (ship->moving) return;
  // Measured in the ship's own coordinates. At (330, 0) the nearest edge is (280, 0), 50 away,
  // which is near enough; at (350, 0) it is 70, which is not. Over the deck the distance is 0.
  const WorldPosition at = ship->ToLocal(ToServer(c.LogicalPlayerPosition()), now), edge = Deck.Nearest(at);
  if (std::hypot(double(at.x) - edge.x, double(at.y) - edge.y) >= BoardingReach ||
      std::abs(double(at.z)) > BoardingHeight)
    return;
  // Empties the pending boarding in the same step, so the request is sent once.
  senders::BoardVehicle(*c.client.session, ship->objectId, std::exchange(boarding, std::nullopt)->point).Detach();
}

void Ships::UpdateVisuals() {
  const VehicleMap& ships = c.client.stores.world.Vehicles();
  const auto within = [&](const VehicleState* ship, float range) {
    return ship && c.Player() &&
           glm::distance(EnginePosition(ship->Sample(now)), EnginePosition(c.Player()->position)) <= range;
  };
  // The range is wider than for showing: a ship at 380 keeps its visual but would not get a new
  // one, so a ship at the border does not come and go. Removing first also makes room for others.
  std::erase_if(visuals, [&](const auto& visual) { return !within(ships.Find(visual.first), KeptWithin); });
  int created = 0;
  for (const auto& [id, ship] : ships) {
    if (!visuals.contains(id)) {
      // A ship skipped here is tried again in the next frame. Without the skip, the lookup below
      // would add an empty entry for it.
      if (!within(&ship, ShownWithin) || created == CreatedPerFrame || visuals.size() == MostVisuals) continue;
      ++created;
      visuals[id] = Owned<SceneObject>(SceneObject::Create(Concat("Vehicle #", id), c.actors.avatars.Get()));
      visuals[id]
          ->Add<ServerVehicleVisual>(id)
          .LoadNative(std::bind_front(&ActorAttachments::MountTemplate, &actorFeatures.attachments))
          .Detach();
    }
    // A full turn is 65536, so a heading of 16384 gives 90 degrees.
    const Pose pose{EnginePosition(ship.Sample(now)), TurnAbout(Up, float(ship.DeckHeading()) * 360 / 65536)};
    if (visuals[id]->Local() != pose) visuals[id]->SetLocal(pose);
  }
}

bool Ships::PresentPassenger(WorldEntity& actor, ShownActor& shown) {
  if (!actor.passenger) return false;
  const WorldState& world = c.client.stores.world;
  const std::optional<WorldPosition> position = world.TryPassengerPosition(actor, now);
  // He is still on board, so the answer is true, and he stays where he was last shown.
  if (!position) return true;
  const VehicleState& ship = *world.Vehicles().Find(actor.passenger->vehicleId);
  actor.position = *position;
  shown.position = EnginePosition(*position);
  shown.positionRevision = actor.positionRevision;
  shown.avatar->SetPosition(shown.position);
  shown.avatar->SetRotation(ServerRotation(ship.DeckHeading() + (actor.passenger->heading & 0xFFFF)));

  const bool walks = actor.passenger->IsMoving(now);
  // Uses the speed of his course on the deck: his positions there are whole centimetres, which would make his gait
  // tremble.
  const double step = c.engine.frame.step;
  // Speed in metres per second times the frame's step gives the metres gone in this frame.
  shown.view.animation->ObserveMovement({}, {actor.passenger->speed / ServerUnitsInMetre * step, 0, 0}, step, walks);
  const std::string_view gait = actor.running ? ActorAction::Run : ActorAction::Walk;
  actorFeatures.clips.Animate(actor, shown, actor.dead ? ActorAction::Death : walks ? gait : ActorAction::Wait, now);
  shown.view.animation->SampleVisualLod(actor.objectId, now);
  return true;
}

bool Ships::TryVehicleTap(Vec2 pixels) {
  if (visuals.empty() || !c.Player()) return false;
  const auto hit =
      c.engine.collision.Cast(c.RayThrough(pixels), ControlContext::TapReach, WorldEntityRenderLayer::Mask);
  const ServerVehicleVisual* visual = hit ? ServerVehicleVisual::Of(*hit) : nullptr;
  if (!visual) return false;
  const VehicleState* ship = c.client.stores.world.Vehicles().Find(visual->VehicleId());
  // The tap has hit a ship and is used up, even if nothing can be sent.
  if (!ship || !c.client.session) return true;

  const Vec3 origin = c.LogicalPlayerPosition();
  if (!c.Player()->passenger) {
    const WorldPosition point = BoardingPoints.Nearest(ship->ToLocal(ToServer(hit->point), now));
    WalkAboard(ship->objectId, point, ship->ToLocal(ToServer(origin), now)).Detach();
  } else if (const std::optional<Vec3> goal =
                 IsOwnShip(*hit) ? ResolveVehicleTarget(origin, hit->point) : std::nullopt) {
    movement.DispatchPlayerMove(ToServer(*goal), ToServer(origin)).Detach();
  }
  return true;
}

// The server moves the player to the ship. The request to board is sent when he is near.
Task<> Ships::WalkAboard(int vehicleId, WorldPosition point, WorldPosition from) {
  // Noted before the wait, so that no boarding is left for another character who has entered
  // meanwhile.
  const int playerId = c.Player()->objectId;
  const bool sent = co_await senders::MoveInVehicle(*c.client.session, vehicleId, point, from);
  if (sent && c.client.stores.world.PlayerId() == playerId) boarding = {vehicleId, point, c.Now() + BoardingSeconds};
}

bool Ships::IsOwnShip(const Hit& hit) const {
  const ServerVehicleVisual* visual = ServerVehicleVisual::Of(hit);
  return visual && c.Player() && c.Player()->passenger && c.Player()->passenger->vehicleId == visual->VehicleId();
}

// Finds a floor between 0.45 above the point and 0.75 below it.
std::optional<Vec3> Ships::VehicleFloor(Vec3 point) const {
  constexpr float Above = 0.45f, Reach = 1.2f;
  const auto hit = c.engine.collision.Cast({point + Up * Above, -Up}, Reach, WorldEntityRenderLayer::Mask);
  return hit && IsOwnShip(*hit) ? std::optional(hit->point) : std::nullopt;
}

std::optional<Vec3> Ships::ResolveVehicleTarget(Vec3 origin, Vec3 target) const {
  constexpr float BodyRadius = 0.22f, BodyHeight = 0.8f, WallGap = 0.03f, Stride = 0.25f, HighestStep = 0.35f,
                  ShortestMove = 0.05f;
  const Vec3 way = (target - origin) * Vec3(1, 0, 1), direction = Unit(way);
  float length = glm::length(way);
  std::array<Hit, 16> hits;
  // The body is swept at heights from 0.58 to 1.02 above the origin, so a low step does not stop
  // it.
  const int count = c.engine.collision.SweepAll({origin + Up * BodyHeight, direction}, BodyRadius, length,
                                                WorldEntityRenderLayer::Mask, hits);
  for (const Hit& hit : std::span(hits).first(count)) {
    // Can fall below 0 close to a wall; the loop then does not run and the result is nullopt.
    if (IsOwnShip(hit)) length = std::min(length, hit.distance - WallGap);
  }
  Vec3 reached = origin;
  for (float gone = 0; gone < length;) {
    gone = std::min(gone + Stride, length);
    const Vec3 step = origin + direction * gone;
    // Looks from the height last reached, so that he can follow stairs. A length of 0.6 is tested
    // at 0.25, 0.5 and 0.6.
    const std::optional<Vec3> floor = VehicleFloor({step.x, reached.y, step.z});
    if (!floor || std::abs(floor->y - reached.y) > HighestStep) break;
    reached = *floor;
  }
  return glm::distance(reached, origin) >= ShortestMove ? std::optional(reached) : std::nullopt;
}

float Ships::CameraLimit(Vec3 anchor, Vec3 direction, float distance, float radius) const {
  const auto hit = c.engine.collision.Sweep({anchor, direction}, radius, distance, WorldEntityRenderLayer::Mask);
  // Stays at 0 when a ship is nearer to the anchor than the clearance, so the camera does not pass
  // behind it.
  return hit ? std::max(hit->distance - CameraObstruction::Clearance, 0.f) : distance;
}

const ServerVehicleVisual* Ships::Visual(int id) const {
  const auto found = visuals.find(id);
  return found == visuals.end() ? nullptr : found->second->Find<ServerVehicleVisual>();
}

void Ships::Reset() {
  boarding.reset();
  // Destroying the visuals also cancels the models they are still loading.
  visuals.clear();
}

}  // namespace orvessa
