#include <algorithm>
#include <cmath>
#include <numbers>

#include "sample_game/footing.h"
#include "sample_game/places.h"
#include "sandbox/packets/actor_packets.h"
#include "sandbox/packets/movement_packets.h"
#include "sandbox/world/postures.h"
#include "sandbox/world/route.h"
#include "sandbox/world/world.h"
#include "state/world/world_opcodes.h"

namespace orvessa::sandbox {
namespace {

// Greatest difference between a client's position and the server's that is not corrected.
constexpr double PositionTolerance = 300;
constexpr double ShortestToldWay = 1000;
// Clients show a player's figure with a delay. After this time it has arrived as well, and does not jump.
constexpr double HaltSeconds = 0.4;
constexpr int ToggleRunAction = 1;

constexpr std::pair<std::string_view, sample::Point> Places[] = {
    {"square", sample::places::Square},   {"gate", sample::places::WestGate.at},   {"pasture", sample::places::Pasture},
    {"quay", sample::places::Quay},       {"steps", sample::places::WaterSteps},   {"pier", sample::places::PierHead},
    {"isle", sample::places::Isle},       {"border", sample::places::BorderStone}, {"bridge", sample::places::Bridge},
    {"towpath", sample::places::Towpath}, {"glade", sample::places::Glade},        {"snow", sample::places::SnowCamp},
};

// Reads the name of a place, X Y, or X Y Z.
WorldPosition PlaceOf(const Command& c) {
  for (const auto& [name, point] : Places) {
    if (name == c.Word(0)) return {point.x, point.y, point.z};
  }
  if (!sample::TileAt(c.Number(0), c.Number(1))) throw ArgumentError("There is no land at that place");
  return c.words.size() > 2 ? WorldPosition{c.Number(0), c.Number(1), c.Number(2)}
                            : FootingAt(c.Number(0), c.Number(1));
}

// Returns the nearest free place: a map does not show walls, so players choose places inside houses.
WorldPosition Beside(WorldPosition place) {
  constexpr int Step = 30, Furthest = 1500;
  constexpr double Directions = 16;
  const auto isFree = [](WorldPosition at) { return !sample::IsBlocked(at.x, at.y, at.z); };
  for (int distance = Step; !isFree(place) && distance <= Furthest; distance += Step) {
    for (double turn = 0; turn < Directions; ++turn) {
      const double angle = 2 * std::numbers::pi * turn / Directions;
      const WorldPosition near =
          FootingAt(place.x + int(distance * std::cos(angle)), place.y + int(distance * std::sin(angle)));
      if (isFree(near)) return near;
    }
  }
  return place;
}

class Walking final : public Feature {
 public:
  explicit Walking(World& world) : Feature(world) {
    world.On(WorldRequestOpcode::Appearing, [](Request) {});
    world.On(WorldRequestOpcode::ValidatePosition,
             [](Request r) { CheckPosition(r.player, WorldPosition::Read(r.fields)); });
    world.On(WorldRequestOpcode::Move, [this](Request r) { Move(r); });
    world.On(WorldRequestOpcode::StopMoving, [&world](Request r) { world.Stop(r.player); });
    world.OnAction(ToggleRunAction, [this](Request r) { ToggleRun(r.player); });
    world.OnCommand("teleport", [&world](const Command& c) { world.Teleport(c.player, Beside(PlaceOf(c))); });
    world.OnCommand("speed", [&world](const Command& c) {
      if (c.Number(0) < 1) throw ArgumentError("A speed is at least 1");
      world.Stop(c.player);
      c.player.body.runSpeed = c.Number(0);
      world.Show(c.player);
    });
    world.OnCommand("walk", [this](const Command& c) { Order(c.player, PlaceOf(c)); });
    world.OnCommand("walkrel", [this](const Command& c) {
      const WorldPosition& from = c.player.body.position;
      Order(c.player, FootingAt(from.x + c.Number(0), from.y + c.Number(1)));
    });
  }

  // This packet is the first to tell the player his heading.
  void Entered(Actor& player) override {
    player.Tell(packets::StopMove(player.Id(), player.body.position, player.body.heading));
  }

  // The next leg is sent a moment before the last one ends, so that no actor is seen to halt between them.
  void Tick() override {
    for (auto& [id, actor] : world.Actors()) {
      if (!actor.goal) continue;
      const WorldEntity& body = actor.body;
      const bool changed = world.FollowElement(actor);
      if (body.destination == *actor.goal && !body.moving) Arrive(actor);
      const bool due = HorizontalDistance(body.position, body.destination) <= body.MovementSpeed() * World::TickSeconds;
      if (actor.goal && (changed || (due && body.destination != *actor.goal))) world.NextLeg(actor);
    }
    TellHalts();
  }

 private:
  // A second order is carried out from the end of the first. After a long frame a client shows its figure there before
  // it has arrived, and a shortcut from here might lead into a cart.
  void Order(Actor& player, WorldPosition place) {
    if (IsOrdered(player)) {
      order->onward = place;
      return;
    }
    if (!StandUp(world, player)) throw ArgumentError("He keeps a store");
    world.Walk(player, place);
    order = {player.Id(), *player.goal};
  }

  bool IsOrdered(const Actor& actor) const { return order && order->id == actor.Id() && order->goal == actor.goal; }

  void Arrive(Actor& actor) {
    const bool ordered = IsOrdered(actor);
    actor.goal.reset();
    if (const auto rest = std::exchange(actor.onward, std::nullopt)) {
      world.GoTowards(actor, *rest);
      if (ordered) order->goal = *actor.goal;
      return world.NextLeg(actor);
    }
    if (ordered && order->onward) return Order(actor, *order->onward);
    if (actor.role == Actor::Role::Player) halts[actor.Id()] = world.Now() + HaltSeconds;
  }

  // Tells players that they have stopped. Before that, their client does not let them drop anything.
  void TellHalts() {
    std::erase_if(halts, [this](const auto& halt) {
      if (world.Now() < halt.second) return false;
      const Actor* actor = world.Find(halt.first);
      if (actor && !actor->goal && !actor->body.moving)
        world.TellAll(packets::StopMove(actor->Id(), actor->body.position, actor->body.heading));
      return true;
    });
  }

  static bool IsNear(const Actor& player, WorldPosition shown) {
    return SquaredDistance(shown, player.body.position) <= PositionTolerance * PositionTolerance;
  }

  static void CheckPosition(const Actor& player, WorldPosition shown) {
    const WorldEntity& body = player.body;
    if (!IsNear(player, shown)) player.Tell(packets::ValidateLocation(body.objectId, body.position, body.heading));
  }

  void Move(Request r) {
    const WorldPosition destination = WorldPosition::Read(r.fields), shown = WorldPosition::Read(r.fields);
    CheckPosition(r.player, shown);
    if (r.player.body.dead || world.Now() < r.player.castingUntil || !StandUp(world, r.player)) return r.Refuse();
    // The player has released the stick. Take the position that his client shows: a slow client is a step behind, and
    // he would turn round. In shallow water it asks for the surface above him. A falling player goes on falling.
    const WorldPosition foot = Footing(shown, shown.z);
    if (HorizontalDistance(destination, shown) < 1 && IsNear(r.player, shown) &&
        std::abs(foot.z - shown.z) <= sample::HighestStep) {
      r.player.body.position = r.player.body.destination = foot;  // the ferry checks both for who has left
      return world.Stop(r.player);
    }
    world.Walk(r.player, destination);
    // A long way is sent in advance, up to its end, for the map to draw.
    if (HorizontalDistance(r.player.body.position, destination) <= ShortestToldWay) return;
    std::vector<WorldPosition> way{*r.player.goal};
    if (r.player.onward) way.push_back(EndOfWay(way.front(), *r.player.onward));
    r.player.Tell(packets::Route(destination, way));
  }

  void ToggleRun(Actor& player) {
    player.body.running = !player.body.running;
    world.TellAll(packets::MoveType(player.Id(), player.body.running));
    if (player.goal) world.NextLeg(player);
  }

  struct OrderedWalk {
    std::int32_t id;
    WorldPosition goal;
    std::optional<WorldPosition> onward{};
  };
  std::optional<OrderedWalk> order;
  std::map<std::int32_t, double> halts;  // players who have arrived, and when to tell them
};

}  // namespace

void AddWalking(World& world) { world.Add<Walking>(); }

}  // namespace orvessa::sandbox
