// Objects in town that players can use: two doors, a seat and the video screen. For developers: walls of a zone.
#include <numbers>

#include "protocol/deployment.h"
#include "runtime/text_numbers.h"
#include "sample_game/places.h"
#include "sandbox/packets/actor_packets.h"
#include "sandbox/packets/combat_packets.h"
#include "sandbox/packets/message_packets.h"
#include "sandbox/packets/movement_packets.h"
#include "sandbox/packets/npc_packets.h"
#include "sandbox/packets/object_packets.h"
#include "sandbox/world/postures.h"
#include "sandbox/world/world.h"
#include "state/messages/message_ids.h"

namespace orvessa::sandbox {
namespace {

namespace places = sample::places;

constexpr int QuestionMilliseconds = 20'000, DoorHp = 600;
constexpr double Reach = 350, GateShutSeconds = 30, GateReach = 100;
constexpr std::int64_t FilmMilliseconds = 10'000;

WorldPosition PositionOf(sample::Point point) { return {point.x, point.y, point.z}; }

// Keeps four fixtures and their state for all players. A click goes through Chosen, which asks a
// question for a door, and the answer comes back through Confirmed, which calls Set to change the
// door and tell everybody.
class Fixtures final : public Feature {
 public:
  explicit Fixtures(World& world) : Feature(world) {
    world.OnBypass("voiced_dunmartv", [this](const Command& c) { Broadcast(c); });
    world.OnCommand(
        "zone", [](const Command& c) { c.player.Tell(packets::Primitive(Zone(c.player.body.position, c.Number(0)))); });
    // "gate GRADE": how damaged it is, from 0 to 6.
    world.OnCommand("gate", [this](const Command& c) {
      // Any use of the command also shuts the gate and starts its time anew, even if it was shut
      // already.
      gate.state.damageGrade = std::clamp(c.Number(0), 0, 6);
      Set(gate, true);
    });
  }

  void Entered(Actor& player) override {
    for (const Fixture* fixture : all) player.Tell(packets::StaticObject(fixture->state));
  }

  // The first click only makes the fixture the target, and a second one on the same target uses
  // it. False means that the id belongs to no fixture here.
  bool Chosen(Actor& player, std::int32_t objectId) override {
    const Fixture* fixture = Find(objectId);
    if (!fixture) return false;
    if (std::exchange(player.targetId, objectId) != objectId) {
      player.Tell(packets::OwnTarget(objectId, 0, false));
      return true;
    }
    if (fixture == &screen) {
      // Unlike the seat and the doors, the screen answers from any distance.
      player.Tell(packets::NpcPage(objectId, ScreenPage()));
    } else if (fixture == &seat) {
      if (IsNear(player, seat) && !player.body.sitting) Sit(player);
    } else if (IsNear(player, *fixture) && StandUp(world, player)) {
      // Nearness is tested before StandUp, so a player out of reach stays seated. The object id
      // goes along as the requester, by which Confirmed finds the door again.
      player.Tell(packets::Confirmation(
          {.id = fixture->state.closed ? MessageId::OpenDoorQuestion : MessageId::CloseDoorQuestion},
          QuestionMilliseconds, objectId));
    }
    player.Tell(packets::ActionFailed());  // the fixture stays the target: the client expects no other answer
    return true;
  }

  void Confirmed(Actor& player, std::int32_t messageId, std::int32_t requesterId) override {
    Fixture* door = Find(requesterId);
    // The distance is tested again because the player may have walked off while the question was
    // open. The question he answered decides the new state, not the door's present one, so a door
    // that somebody else has changed meanwhile isn't flipped back.
    if (door && door->state.IsDoor() && IsNear(player, *door)) Set(*door, messageId == MessageId::CloseDoorQuestion);
  }

  // Reopens a shut gate after a while. Until then, stops everybody who would pass it.
  void Tick() override {
    if (!gate.state.closed) return;
    if (world.Now() >= gate.changedAt + GateShutSeconds) return Set(gate, false);
    for (auto& [id, actor] : world.Actors()) {
      const WorldEntity& body = world.Find(id)->body;
      // The gate is taken as a line of constant x. With the gate at x = 1000, a walk from 950 to
      // 1050 crosses it and one from 950 to 990 doesn't.
      const bool crosses = (body.position.x < gate.position.x) != (body.destination.x < gate.position.x);
      if (body.moving && crosses && SquaredDistance(body.position, gate.position) < GateReach * GateReach)
        world.Stop(actor);
    }
  }

 private:
  struct Fixture {
    DoorPacket state;
    WorldPosition position;
    // World time of the last call of Set, from which Tick counts the gate's GateShutSeconds.
    double changedAt = 0;
  };

  Fixture Door(int permanentId, sample::Point at, bool closed) {
    return {
        {.objectId = world.NewObjectId(), .permanentId = permanentId, .hp = DoorHp, .maxHp = DoorHp, .closed = closed},
        PositionOf(at)};
  }
  Fixture Static(int permanentId, sample::Point at) {
    return {{.objectId = world.NewObjectId(), .permanentId = permanentId, .type = DoorState::StaticType},
            PositionOf(at)};
  }

  Fixture* Find(std::int32_t objectId) {
    const auto found = std::ranges::find(all, objectId, [](const Fixture* fixture) { return fixture->state.objectId; });
    return found == all.end() ? nullptr : *found;
  }

  // The dead are near nothing, so this one test keeps them from the seat and the doors.
  static bool IsNear(const Actor& player, const Fixture& fixture) {
    return !player.body.dead && SquaredDistance(player.body.position, fixture.position) <= Reach * Reach;
  }

  // Every change of a door goes through here, so that its state, its time and what the players see
  // stay together.
  void Set(Fixture& door, bool closed) {
    door.state.closed = closed;
    door.changedAt = world.Now();
    world.TellAll(packets::DoorStatus(door.state));
  }

  void Sit(Actor& player) {
    if (player.body.Mounted()) return player.Tell(packets::ActionFailed());
    world.Stop(player);
    WorldEntity& body = player.body;
    // The destination moves along with the position, or the player would still have a way to go
    // from the seat.
    body.position = body.destination = seat.position;
    // Turns degrees into the 65536 units of a full turn: 90 becomes 16384.
    body.heading = places::Seat.facing * 65536 / 360;
    body.sitting = true;
    world.TellAll(packets::StopMove(player.Id(), body.position, body.heading));
    world.TellAll(packets::WaitType(player.Id(), Posture::Sit, body.position));
    world.TellAll(packets::ChairSit(player.Id(), places::SeatId));
  }

  std::string ScreenPage() const {
    return Concat(
        "<html><body>Городской экран. Сегодня показывают гавань.<br><a action=\"bypass -h voiced_dunmartv switch\">",
        screenOn ? "Выключить" : "Включить", "</a></body></html>");
  }

  // Shows the same short film over and over.
  void Broadcast(const Command& command) {
    if (command.Word(0) == "switch") {
      // There is one switch for the whole world, so this changes the screen for every player,
      // though only the one who pressed the button gets the new page at once.
      screenOn = !screenOn;
      command.player.Tell(packets::NpcPage(screen.state.objectId, ScreenPage()));
    }
    const auto now = std::int64_t(world.Now() * 1000);
    // Film and revision follow the world's clock, so all players are at the same point of the
    // film. At 23.5 s `now` is 23500, which gives revision 3 and position 3500.
    CinemaFrame frame{
        .session = "5ad0b0c5-0000-4000-8000-000000000001", .status = "stopped", .revision = now / FilmMilliseconds + 1};
    if (screenOn) {
      frame.status = "playing";
      frame.track = "harbour";
      frame.url = "https://" + Deployment::Current().publicWebHost + "/harbour.mp4";
      frame.positionMs = now % FilmMilliseconds;
      frame.durationMs = FilmMilliseconds;
      frame.volume = VolumeAt(command.player.body.position);
    }
    command.player.Tell(packets::StaticObject(screen.state));  // clients forget the screen with every teleport
    // The frame goes only to the player who asked, since its volume depends on where he stands.
    command.player.Tell(packets::CinemaFrame(frame));
  }

  // Returns the film's volume, which is 0 far away from the screen.
  int VolumeAt(WorldPosition listener) const {
    // Falls by one for each unit of distance: 350 at a distance of 250, and 0 from 600 on.
    return int(std::max(0.0, 600 - std::sqrt(SquaredDistance(listener, screen.position))));
  }

  // Returns the walls of a zone, or none without a radius.
  static PrimitiveShape Zone(WorldPosition centre, int radius) {
    constexpr int Sides = 24;
    const auto corner = [&](int i) {
      const double angle = 2 * std::numbers::pi * i / Sides;
      return WorldPosition{centre.x + int(radius * std::cos(angle)), centre.y + int(radius * std::sin(angle)),
                           centre.z};
    };
    PrimitiveShape zone{"AutoFarmArea", {}};
    // Each wall spans 15 degrees. The last one ends at corner 24, which is a full turn and so
    // meets corner 0 and closes the ring.
    for (int i = 0; i < Sides && radius > 0; ++i) zone.lines.push_back({corner(i), corner(i + 1)});
    return zone;
  }

  Fixture warehouse = Door(places::WarehouseDoorId, places::WarehouseDoor.at, true);
  Fixture gate = Door(places::WestGateId, places::WestGate.at, false);
  Fixture seat = Static(places::SeatId, places::Seat.at), screen = Static(CinemaStore::PermanentId, places::Screen);
  // Entered and Find know only what is listed here, so a new fixture must be added. The pointers
  // lead to this object's own members, and a copy of the object would still point to the
  // original's.
  const std::array<Fixture*, 4> all{&warehouse, &gate, &seat, &screen};
  bool screenOn = true;
};

}  // namespace

void AddFixtures(World& world) { world.Add<Fixtures>(); }

}  // namespace orvessa::sandbox
