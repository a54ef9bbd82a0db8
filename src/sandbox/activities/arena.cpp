/*
 * Lets a player watch a staged match in the arena or look out from the town wall, and brings him
 * back afterwards. Watch and Climb note in watchers where he stood before they teleport him, and
 * Leave needs that note to return him. The two fighters are spawned when a spectator comes to the
 * arena and none are there, and removed once Leave or Leaving finds no spectator left. In between,
 * Tick keeps them fighting and reports their strength to the spectators.
 */
#include <algorithm>

#include "runtime/text.h"
#include "sample_game/footing.h"
#include "sandbox/activities/season.h"
#include "sandbox/packets/journey_packets.h"
#include "sandbox/packets/message_packets.h"
#include "sandbox/packets/spoken.h"
#include "sandbox/world/population.h"
#include "sandbox/world/postures.h"
#include "state/olympiad/observation_requests.h"

namespace orvessa::sandbox {
namespace {

constexpr sample::Spot Wall{
    {sample::places::WestGate.at.x + 120, sample::places::WestGate.at.y, sample::places::WestGate.at.z}, sample::West};
// Apart is half the distance between the fighters: they stand 60 to either side of the centre, 120
// from each other. EmptyArena is the index of the last arena and also the number of arenas that
// have a pair, so the empty arena must stay last.
constexpr int WallPitch = 25, Apart = 60, OpenArenas = 3, EmptyArena = 2;
constexpr int States[OpenArenas] = {829, 907, 906};  // fighting, about to fight, waiting for an opponent
constexpr double RoundSeconds = 1, WeakShare = 0.35;
constexpr std::size_t Fighters = 2;
constexpr const char* Pairs[EmptyArena][Fighters] = {{"Эйра", "Торвин"}, {"Лада", "Бруно"}};

WorldPosition Standing(sample::Point at) { return {at.x, at.y, int(sample::FloorZ(at.x, at.y, at.z))}; }

// The arena outside the walls, where two fighters fight as long as somebody watches, and a viewpoint on the wall. The
// master's list leads to both; a link "npc_ID_Olympiad 3" requests it.
class Arena final : public Feature {
 public:
  // The bypass names Olympiad and olympiad differ only in the case of the first letter: the one
  // opens the list of matches, the other shows the season's record.
  explicit Arena(World& world) : Feature(world) {
    world.OnBypass("Olympiad", [this](const Command& c) { List(c.player, c.player.targetId); });
    world.OnBypass("arenachange", [this](const Command& c) { Watch(c.player, c.Number(0)); });
    world.OnBypass("observation", [this](const Command& c) { Climb(c.player); });
    world.OnBypass("olympiad", [](const Command& c) {
      const std::string record =
          packets::Spoken("Этот сезон: боёв {0}, побед {1}, очков {2}.", season::Fights, season::Wins, season::Points);
      c.player.Tell(packets::NpcPage(0, Concat("<html><body><p>", record, "</p></body></html>")));
    });
    world.On(ObservationRequest::MatchList, [this](Request r) { List(r.player, 0); });
    world.On(ObservationRequest::OlympiadEnd, [this](Request r) { Leave(r, /*fromArena=*/true); });
    world.On(ObservationRequest::TowerEnd, [this](Request r) { Leave(r, /*fromArena=*/false); });
  }

 private:
  struct Watcher {
    WorldPosition from;
    bool atArena;
  };

  // Sends the list of matches. It has no sender (`master` 0) when the player is already watching.
  void List(const Actor& player, std::int32_t master) const {
    std::string rows;
    for (int arena = 0; arena < OpenArenas; ++arena) {
      Append(rows, Concat("<a action=\"bypass arenachange ", arena, "\">", packets::Spoken("Арена {0}", arena + 1),
                          "</a>&$", States[arena], ";"));
      // Pairs has no row for the empty arena, so reading one here would go past its end.
      if (arena != EmptyArena)
        Append(rows, Concat("<font>", packets::Spoken(Pairs[arena][0]), "&nbsp;/&nbsp;",
                            packets::Spoken(Pairs[arena][1]), "</font><br>"));
    }
    if (master != 0) Append(rows, Concat("<a action=\"bypass -h npc_", master, "_Chat 0\" icon=return>Назад</a>"));
    player.Tell(packets::NpcPage(master, Concat("<html><body>", rows, "</body></html>")));
  }

  void Watch(Actor& player, int arena) {
    // The number comes from the player's link, so it is checked before it can index Pairs. A
    // refusal comes before any change to watchers or the match.
    if (arena < 0 || arena >= EmptyArena || !IsAtPeace(player) || player.body.dead)
      throw ArgumentError("There is nothing to watch");
    // A spectator who switches arenas, or comes from the wall, keeps his first point of departure.
    // Taking his present position instead would make Leave return him to the arena or the wall.
    const WorldPosition from = watchers.contains(player.Id()) ? watchers[player.Id()].from : player.body.position;
    watchers[player.Id()] = {from, /*atArena=*/true};
    CallFighters(arena);
    world.Teleport(player,
                   Standing({sample::places::Arena.x, sample::places::Arena.y + 2 * Apart, sample::places::Arena.z}));
    player.watches = true;
    player.Tell(packets::OlympiadMode(3));
    TellFighters(player);
  }

  void Climb(Actor& player) {
    // Somebody who already watches is turned away, because a new entry would replace his point of
    // departure with the spot he watches from.
    if (!IsAtPeace(player) || player.body.dead || watchers.contains(player.Id()))
      throw ArgumentError("He cannot leave");
    watchers[player.Id()] = {player.body.position, /*atArena=*/false};
    const WorldPosition view = Standing(Wall.at);
    world.Teleport(player, view);
    player.watches = true;
    // Turns degrees into units of 65536 to the circle: 90 degrees become 16384.
    player.Tell(packets::ObserverStart(view, Wall.facing * 65536 / 360, WallPitch));
  }

  void Leave(Request r, bool fromArena) {
    const auto watcher = watchers.find(r.player.Id());
    if (watcher == watchers.end() || watcher->second.atArena != fromArena) return r.Refuse();
    // Copied first, because erase ends the life of the entry. The erase in turn precedes
    // SendFightersHome, which would otherwise still count this player as a spectator.
    const WorldPosition from = watcher->second.from;
    watchers.erase(watcher);
    r.player.watches = false;
    r.player.Tell(fromArena ? packets::OlympiadMode(0) : packets::ObserverEnd(from));
    world.Teleport(r.player, from);
    SendFightersHome();
  }

  void Entered(Actor& player) override {
    watchers.erase(player.Id());
    player.watches = false;
  }
  void Leaving(Actor& player) override {
    if (watchers.erase(player.Id()) > 0) SendFightersHome();
  }

  // ---- The match

  // Starts the only match. All spectators see it, whichever arena was chosen last.
  void CallFighters(int arena) {
    // exchange stores the new arena and returns the old one. If 0 was on and 1 is chosen, the old
    // pair goes and the loop below spawns another; if the same one is chosen again, the running
    // fight is left alone.
    if (std::exchange(match, arena) != arena) RemoveFighters();
    if (!fighters.empty()) return;
    for (std::size_t side = 0; side < Fighters; ++side) {
      Actor fighter = CrowdMember(int(side) * 5 + 2);
      fighter.body.objectId = world.NewObjectId();
      fighter.body.name = packets::Spoken(Pairs[arena][side]);
      fighter.body.position = fighter.home = Standing(
          {sample::places::Arena.x + (side == 0 ? -Apart : Apart), sample::places::Arena.y, sample::places::Arena.z});
      // The index in this list is the side: Tick finds the foe at 1 - side, and TellFighters
      // numbers the sides from it.
      fighters.push_back(world.Spawn(std::move(fighter)).Id());
    }
    nextRound = world.Now();
  }

  void SendFightersHome() {
    // Players on the wall do not count, so they cannot keep a match going.
    if (std::ranges::any_of(watchers, [](const auto& entry) { return entry.second.atArena; })) return;
    RemoveFighters();
  }

  void RemoveFighters() {
    for (const std::int32_t id : std::exchange(fighters, {})) world.Remove(id);
  }

  void Tick() override {
    if (fighters.empty() || world.Now() < nextRound) return;
    // Counted from now and not from the planned time, so a late tick is not followed by rounds
    // that catch up.
    nextRound = world.Now() + RoundSeconds;
    for (std::size_t side = 0; side < Fighters; ++side) {
      Actor &fighter = *world.Find(fighters[side]), &foe = *world.Find(fighters[1 - side]);
      // With a maximum of 1000, a fighter at 340 is healed and one at 360 fights on.
      if (fighter.body.hp < WeakShare * fighter.body.maxHp) world.Heal(fighter, fighter.body.maxHp);
      if (fighter.foeId != foe.Id()) world.Fight(fighter, foe);
    }
    for (const auto& [id, watcher] : watchers) {
      if (const Actor* player = world.Find(id); player && watcher.atArena) TellFighters(*player);
    }
  }

  void TellFighters(const Actor& player) {
    for (std::size_t side = 0; side < fighters.size(); ++side) {
      const WorldEntity& body = world.Find(fighters[side])->body;
      player.Tell(packets::OlympiadFighterInfo(int(side) + 1, {.objectId = body.objectId,
                                                               .classId = body.classId,
                                                               .hp = int(body.hp),
                                                               .maxHp = int(body.maxHp),
                                                               .cp = int(body.cp),
                                                               .maxCp = int(body.maxCp),
                                                               .name = body.name}));
    }
  }

  std::map<std::int32_t, Watcher> watchers;  // by player
  std::vector<std::int32_t> fighters;
  int match = 0;  // the arena of the current match
  double nextRound = 0;
};

}  // namespace

void AddArena(World& world) { world.Add<Arena>(); }

}  // namespace orvessa::sandbox
