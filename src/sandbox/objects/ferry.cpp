// The ferry between the town's pier and the isle's.
#include <algorithm>
#include <set>

#include "runtime/numbers.h"
#include "runtime/text.h"
#include "sample_game/footing.h"
#include "sample_game/messages.h"
#include "sample_game/places.h"
#include "sample_game/scenery.h"
#include "sandbox/packets/combat_packets.h"
#include "sandbox/packets/message_packets.h"
#include "sandbox/packets/movement_packets.h"
#include "sandbox/world/postures.h"
#include "sandbox/world/world.h"
#include "state/world/world_opcodes.h"

namespace orvessa::sandbox {
namespace {

namespace places = sample::places;

constexpr int Speed = 300, Southwards = 16384, HalfTurn = 32768, DeckEdge = 250, Gangway = 320, FarthestStep = 900,
              Stopped = 0;
// The parts of the deck where players can step aboard, and the width of the step over the gap.
constexpr int DeckSide = 280, DeckBow = -650, DeckStern = 450, Inboard = 200;
constexpr double Stride = 40;
constexpr double StaySeconds = 90, NoticeSeconds = 10, CallSeconds = 6;
constexpr double PierLength = 1500, Astern = 1500, Turning = 3500;  // the last two are distances from a pier
constexpr WorldPosition Town{places::FerryInTown.x, places::FerryInTown.y, places::FerryInTown.z};
constexpr WorldPosition Isle{places::FerryAtIsle.x, places::FerryAtIsle.y, places::FerryAtIsle.z};

class Ferry final : public Feature {
 public:
  explicit Ferry(World& world) : Feature(world) {
    ship.objectId = world.NewObjectId();
    for (const auto& [opcode, answer] : {std::pair{WorldRequestOpcode::MoveInVehicle, &Ferry::Move},
                                         {WorldRequestOpcode::BoardVehicle, &Ferry::Board},
                                         {WorldRequestOpcode::LeaveVehicle, &Ferry::Leave}}) {
      world.On(opcode, [this, opcode, answer](Request r) {
        const bool ours = r.fields.D() == ship.objectId;
        const bool able = ours && !r.player.body.dead && StandUp(this->world, r.player);
        if (!able) return r.Refuse();
        const WorldPosition point = WorldPosition::Read(r.fields);
        const bool halts = opcode == WorldRequestOpcode::MoveInVehicle && point == WorldPosition::Read(r.fields);
        if (!(halts && Halt(r.player)) && !(this->*answer)(r.player, point)) r.Refuse();
      });
    }
    world.OnBypass("ferry", [this](const Command& c) {
      const bool here = !ship.moving && ship.destination == Town;
      c.player.Tell(
          packets::NpcAnswer(c.player.targetId, here ? "Паром стоит у пирса. Коснись палубы, и ты на борту."
                                                     : "Паром сейчас у острова. Подожди на пирсе: он скоро вернётся."));
    });
    // A button of the game's menu; "cfg news" switches the announcements.
    world.OnBypass("cfg", [this](const Command& c) {
      const std::int32_t id = c.player.Id();
      if (c.Word(0, "") == "news" && !undisturbed.erase(id)) undisturbed.insert(id);
      const bool quiet = undisturbed.contains(id);
      c.player.Tell(packets::NpcPage(
          0, Concat("<html><body>", quiet ? "Объявления гавани выключены." : "Объявления гавани включены.",
                    "<a action=\"bypass -h cfg news\">", quiet ? "Включить" : "Выключить", "</a></body></html>")));
    });
    // "ferry wait" keeps the ferry in town until "ferry go [SPEED]", after which it stays at the other pier.
    world.OnCommand("ferry", [this](const Command& c) {
      c.Word(0) == "go" ? Depart(c.Number(1, Speed)) : Moor(Town);
      stay = leavesAt = INFINITY;
    });
  }

  void Populate() override {
    stay = StaySeconds;
    Moor(Town);
  }

  void Entered(Actor& player) override {
    player.Tell(packets::VehicleInfo(ship.objectId, ship.Sample(world.Now()), ship.heading));
    if (ship.moving) {
      player.Tell(Departure());
      player.Tell(Place());
    }
    for (const auto& [id, rider] : riders)
      player.Tell(packets::GetOnVehicle(id, ship.objectId, rider.onDeck.Sample(world.Now())));
  }

  // A passenger who leaves the game returns on the nearer pier.
  void Leaving(Actor& player) override {
    if (!riders.erase(player.Id())) return;
    const sample::Point pier = player.body.position.y < (Town.y + Isle.y) / 2 ? places::PierHead : places::IslePier;
    player.body.position = player.body.destination = {pier.x, pier.y, pier.z};
  }

  void Tick() override {
    if (ship.moving && ship.Sample(world.Now()) == ship.destination) {
      Moor(ship.destination);
      for (const auto& [id, rider] : riders)
        Call(*world.Find(id), "Причалили. Подойдите к правому борту, взгляните вниз и коснитесь пристани");
    }
    if (ship.moving && std::exchange(ship.heading, Heading()) != ship.heading) world.TellAll(Place());
    if (!ship.moving && world.Now() >= leavesAt - NoticeSeconds && !std::exchange(noticeGiven, true)) {
      for (const auto& [id, actor] : world.Actors()) {
        if (riders.contains(id) || IsOnPier(actor.body.position)) Call(actor, "Паром отчалит через 10 секунд");
      }
    }
    if (!ship.moving && world.Now() >= leavesAt) Depart(Speed);
    for (auto& [id, actor] : world.Actors()) {
      if (const std::optional<WorldPosition> point = StepAboard(actor)) Board(actor, *point);
    }
    // A passenger who is neither where the ferry has put him nor walking has been teleported.
    std::erase_if(riders, [this](const auto& rider) {
      const WorldEntity& body = world.Find(rider.first)->body;
      return body.position != rider.second.put && body.destination == rider.second.put;
    });
    for (auto& [id, rider] : riders) Keep(*world.Find(id), rider);
  }

 private:
  struct Rider {
    Course onDeck;
    WorldPosition put;
  };

  // The place follows the departure: clients assume that a ship faces its destination, and it corrects that.
  Bytes Departure() const { return packets::VehicleDeparture(ship.objectId, int(ship.speed), 0, ship.destination); }
  Bytes Place() const { return packets::VehiclePosition(ship.objectId, ship.Sample(world.Now()), ship.heading); }

  // At both piers the bow points south. On the way back the ferry leaves and arrives astern, and turns at sea.
  int Heading() const {
    if (ship.destination != Town) return Southwards;
    const int y = ship.Sample(world.Now()).y;
    return Southwards + int(HalfTurn * Clamp((std::min(y - Town.y, Isle.y - y) - Astern) / Turning, 0, 1));
  }

  void Depart(int speed) {
    const WorldPosition goal = ship.destination == Town ? Isle : Town;
    static_cast<Course&>(ship) = {ship.Sample(world.Now()), goal, world.Now(), double(speed), true};
    ship.heading = Heading();
    world.TellAll(Departure());
    world.TellAll(Place());
  }

  void Moor(WorldPosition berth) {
    static_cast<Course&>(ship) = {berth, berth};
    ship.heading = Southwards;
    leavesAt = world.Now() + stay;
    noticeGiven = false;
    world.TellAll(packets::VehicleRunState(ship.objectId, Stopped));
    world.TellAll(Place());
  }

  bool IsOnPier(WorldPosition at) const {
    return HorizontalDistance(at, ship.origin) <= PierLength &&
           std::ranges::any_of(sample::Floors(), [&](const sample::Floor& floor) {
             return floor.kind == sample::FloorKind::Pier && floor.Covers(at.x, at.y) && at.z >= floor.z;
           });
  }

  // Returns the place on the deck for a player who walks from the pier against the ferry's side.
  std::optional<WorldPosition> StepAboard(const Actor& actor) const {
    const bool walks = actor.role == Actor::Role::Player && !actor.body.FlyingMounted() && actor.goal &&
                       actor.foeId == 0 && !actor.errand;
    if (!walks || ship.moving || riders.contains(actor.Id()) || !IsOnPier(actor.origin)) return std::nullopt;
    const double way = std::max(1.0, HorizontalDistance(actor.body.position, *actor.goal));
    const WorldPosition next =
        ship.ToLocal(PointBetween(actor.body.position, *actor.goal, std::min(Stride, way), way), 0);
    if (std::abs(next.x) > DeckSide || next.y < DeckBow || next.y > DeckStern) return std::nullopt;
    return WorldPosition{std::clamp(next.x, -Inboard, Inboard), next.y, 0};
  }

  void Call(const Actor& passenger, std::string text, double seconds = CallSeconds) const {
    if (undisturbed.contains(passenger.Id())) return;
    constexpr int NearTheTop = 2;
    passenger.Tell(packets::ScreenText(
        {.position = NearTheTop, .timeMilliseconds = int(seconds * 1000), .text = std::move(text)}));
  }

  void Carry(Actor& actor, Rider& rider) const {
    actor.body.position = actor.body.destination = rider.put =
        ship.ToWorld(rider.onDeck.Sample(world.Now()), world.Now());
  }

  // Keeps passengers on deck, even if they pursue a foe ashore or were ordered to move before they were aboard.
  void Keep(Actor& actor, Rider& rider) const {
    const bool strays = actor.body.destination != rider.put;
    Carry(actor, rider);
    if (!strays) return;
    if (actor.foeId != 0 || actor.errand) actor.Tell(sample::message::TooFar);
    world.Stop(actor);
  }

  // Walks on the deck. A player who is not aboard yet walks along the pier, which is to the west.
  bool Move(Actor& player, WorldPosition point) {
    const auto rider = riders.find(player.Id());
    if (rider == riders.end()) {
      if (!ship.moving) world.Walk(player, {ship.origin.x - Gangway, PierY(ship.ToWorld(point, 0).y), ship.origin.z});
      return !ship.moving;
    }
    Course& way = rider->second.onDeck;
    way = {way.Sample(world.Now()), point, world.Now(), player.body.MovementSpeed(), true};
    world.TellAll(packets::MoveOnDeck(player.Id(), ship.objectId, point, way.origin));
    return true;
  }

  // Stops a passenger who has released the stick. His client asks for the place where it shows him; a slow client is a
  // step behind, and he would turn round.
  bool Halt(Actor& player) {
    const auto rider = riders.find(player.Id());
    return rider != riders.end() && Move(player, rider->second.onDeck.Sample(world.Now()));
  }

  int PierY(int wanted) const { return std::clamp(wanted, ship.origin.y - Gangway, ship.origin.y + Gangway); }

  bool Board(Actor& player, WorldPosition point) {
    if (ship.moving || riders.contains(player.Id()) ||
        SquaredDistance(player.body.position, ship.origin) > FarthestStep * FarthestStep)
      return false;
    world.Stop(player);
    const WorldPosition from = ship.ToLocal(player.body.position, 0),
                        edge{std::clamp(from.x, -DeckEdge, DeckEdge), from.y, 0};
    Carry(player, riders[player.Id()] = {{edge, edge}, {}});
    world.FollowElement(player);  // he may have boarded from the water
    world.TellAll(packets::GetOnVehicle(player.Id(), ship.objectId, edge));
    Call(player, "Паром скоро отчалит", Clamp(leavesAt - world.Now(), 1, CallSeconds));
    return Move(player, point);
  }

  bool Leave(Actor& player, WorldPosition point) {
    const bool dry = std::abs(sample::FloorZ(point.x, point.y, point.z) - ship.origin.z) <= sample::HighestStep;
    if (ship.moving || !dry || SquaredDistance(point, player.body.position) > FarthestStep * FarthestStep ||
        !riders.erase(player.Id()))
      return false;
    player.body.position = player.body.destination = point;
    world.TellAll(packets::GetOffVehicle(player.Id(), ship.objectId, point));
    return true;
  }

  VehicleState ship;
  double stay = StaySeconds, leavesAt = 0;
  bool noticeGiven = false;
  std::map<std::int32_t, Rider> riders;
  std::set<std::int32_t> undisturbed;  // players who have switched the announcements off
};

}  // namespace

void AddFerry(World& world) { world.Add<Ferry>(); }

}  // namespace orvessa::sandbox
