/*
 * Answers questions about raid bosses, keeps their deaths and the points players earn from them,
 * and runs timed visits to hunting grounds. A boss's state is worked out on demand from its actor
 * and the recorded deaths. A visit begins in Enter and ends in EndVisit, which Leave reaches by
 * teleporting the player back and so setting off Teleported. Time spent is kept per player and
 * ground, so the next visit starts with what is left.
 */
#include <algorithm>

#include "runtime/text_numbers.h"
#include "sample_game/cast.h"
#include "sample_game/journeys.h"
#include "sandbox/inventory/bag.h"
#include "sandbox/packets/journey_packets.h"
#include "sandbox/packets/message_packets.h"
#include "sandbox/packets/spoken.h"
#include "sandbox/world/postures.h"
#include "state/raids/raid_requests.h"

namespace orvessa::sandbox {
namespace {

constexpr int SecondsInHour = 3600, SecondsInMinute = 60, PointsForABoss = 12;

WorldPosition Of(sample::Point at) { return {at.x, at.y, at.z}; }

// The state of the raid bosses, and the hunting grounds with limited time. The White Wolf is the one on the isle. The
// others are never there: somebody has always just killed them. ".raid" tells when they return.
class Raids final : public Feature {
 public:
  explicit Raids(World& world) : Feature(world) {
    world.On(RaidRequest::SpawnInfo, [this](Request r) { TellSpawns(r); });
    world.On(RaidRequest::BossRecord, [this](Request r) { TellRecord(r.player); });
    world.On(RaidRequest::ZoneList, [this](Request r) { TellZones(r.player); });
    world.On(RaidRequest::ZoneEnter, [this](Request r) { Enter(r, r.fields.D()); });
    world.On(RaidRequest::ZoneLeave,
             [this](Request r) { inside.contains(r.player.Id()) ? Leave(r.player) : r.Refuse(); });
    world.OnBypass("raid", [this](const Command& c) { TellTimes(c.player); });
    // "slay BOSS" kills it for good.
    world.OnCommand("slay", [this](const Command& c) {
      // Noted even if the boss has no actor in the world, so its return time can still be told.
      deaths[c.Number(0)] = ToUnix(this->world.Utc());
      if (Actor* boss = Find(c.Number(0))) {
        // Damage equal to its remaining health, with no killer named, so nobody earns points for
        // it.
        this->world.Hurt(*boss, boss->body.hp, nullptr);
        boss->busyUntil = INFINITY;
      }
    });
  }

 private:
  struct Visit {
    int ground;
    // World time at which the visit ends while the player is in the world; seconds left while he
    // is away. Leaving and Entered convert between the two.
    double until;
    WorldPosition from;
  };

  // Returns the first actor with this template, dead or alive, so callers that need a living boss
  // check for themselves.
  Actor* Find(int boss) {
    for (auto& [id, actor] : world.Actors()) {
      if (actor.body.templateId == boss) return &actor;
    }
    return nullptr;
  }

  // Returns when the boss was killed; 0 while it lives.
  std::int64_t DeathOf(const sample::RaidBoss& boss) {
    // The order matters: a living actor outweighs an older recorded death, so a boss that is back
    // counts as alive.
    if (const Actor* actor = Find(boss.id); actor && !actor->body.dead) return 0;
    if (const auto slain = deaths.find(boss.id); slain != deaths.end()) return slain->second;
    if (boss.id == sample::npcs::WhiteWolf) return 0;  // in a world with few inhabitants
    const std::int64_t now = ToUnix(world.Utc());
    // Bosses with no recorded death seem to have died at the start of the current hour: at 10:47
    // that is 10:00. With a respawn time of 12 hours, TellTimes then shows 11 h 13 min.
    return now - now % SecondsInHour;
  }

  RaidBossSpawn StateOf(const sample::RaidBoss& boss) {
    if (const std::int64_t death = DeathOf(boss)) return {boss.id, RaidBossSpawn::Dead, std::int32_t(death)};
    const Actor* actor = Find(boss.id);
    return {boss.id, actor && actor->foeId != 0 ? RaidBossSpawn::Fighting : RaidBossSpawn::Alive};
  }

  void TellSpawns(Request r) {
    std::vector<RaidBossSpawn> known;
    for (int left = r.fields.Count(RaidRequests::MaximumBosses); left > 0; --left) {
      // The id is read from the packet on each pass, so an unknown boss is left out of the reply
      // without shifting the ids after it.
      const auto boss = std::ranges::find(sample::RaidBosses(), r.fields.D(), &sample::RaidBoss::id);
      if (boss != sample::RaidBosses().end()) known.push_back(StateOf(*boss));
    }
    r.player.Tell(packets::RaidSpawns(known));
  }

  void TellRecord(const Actor& player) {
    std::vector<RaidBossRecord> rows;
    int points = 0;
    for (const auto& [boss, earned] : records[player.Id()]) {
      rows.push_back({boss, earned});
      points += earned;
    }
    player.Tell(packets::RaidRecords(rows.empty() ? 0 : 42, points, rows));
  }

  void TellTimes(const Actor& player) {
    std::string lines;
    for (const sample::RaidBoss& boss : sample::RaidBosses()) {
      // With a death of 0 the remaining time has no meaning; the text below then uses only the
      // name.
      const std::int64_t death = DeathOf(boss), left = death + boss.respawnHours * SecondsInHour - ToUnix(world.Utc());
      const std::string name = packets::Spoken(boss.name.ru);
      Append(lines, Concat("<p>",
                           death == 0 ? packets::Spoken("{0}: на месте.", name)
                                      : packets::Spoken("{0}: вернётся через {1} ч {2} мин.", name,
                                                        left / SecondsInHour, left % SecondsInHour / SecondsInMinute),
                           "</p>"));
    }
    player.Tell(packets::NpcPage(0, Concat("<html><body>", lines, "</body></html>")));
  }

  void Died(Actor& victim, Actor* killer) override {
    const auto boss = std::ranges::find(sample::RaidBosses(), victim.body.templateId, &sample::RaidBoss::id);
    if (boss == sample::RaidBosses().end()) return;
    // Recorded whoever the killer was. Points need a player behind the kill and add up over
    // repeated kills.
    deaths[boss->id] = ToUnix(world.Utc());
    if (const Actor* player = world.PlayerBehind(killer)) records[player->Id()][boss->id] += PointsForABoss;
  }

  // ---- Hunting grounds

  int LeftFor(const Actor& player, const sample::TimedGround& ground) {
    // Reads as 0 for a ground not visited before. A ground of 60 minutes with 3000 seconds spent
    // has 600 left.
    const int spent = this->spent[{player.Id(), ground.id}];
    return std::max(0, ground.minutes * SecondsInMinute - spent);
  }

  void TellZones(const Actor& player) {
    std::vector<TimedHuntingZone> zones;
    for (const sample::TimedGround& ground : sample::TimedGrounds())
      zones.push_back({.zoneId = ground.id,
                       .entryItemId = Bag::Money,
                       .minLevel = ground.minLevel,
                       .maxLevel = ground.maxLevel,
                       .initialSeconds = ground.minutes * SecondsInMinute,
                       .remainingSeconds = LeftFor(player, ground),
                       .entryFee = ground.fee,
                       .hasFee = ground.fee > 0,
                       .daily = ground.daily,
                       .canEnterNow = player.foeId == 0});
    player.Tell(packets::HuntingZones(zones));
  }

  void Enter(Request r, int id) {
    const auto ground = std::ranges::find(sample::TimedGrounds(), id, &sample::TimedGround::id);
    Actor& player = r.player;
    // The fee is taken by the last condition, so nobody pays for an entry refused on other
    // grounds. New conditions belong before it.
    if (ground == sample::TimedGrounds().end() || inside.contains(player.Id()) || !IsAtPeace(player) ||
        player.watches || !Between(player.body.level, ground->minLevel, ground->maxLevel) ||
        LeftFor(player, *ground) == 0 || (ground->fee > 0 && !world.Get<Bag>().Take(player, Bag::Money, ground->fee)))
      return r.Refuse();
    const int left = LeftFor(player, *ground);
    const WorldPosition from = player.body.position;
    // The way back is saved before the move. The visit is stored only after it, because Teleported
    // ends any visit it finds and would remove the new one at once.
    world.Teleport(player, Of(ground->at));
    inside[player.Id()] = {id, world.Now() + left, from};
    player.Tell(packets::HuntingZoneEntered(id, left));
  }

  // Leaves the map entry to Teleported. The player must have a visit, as at() throws otherwise;
  // the callers make sure of it.
  void Leave(Actor& player) { world.Teleport(player, inside.at(player.Id()).from); }

  // Whoever returns to the town, for example after his death, has left the ground.
  void Teleported(Actor& player) override { EndVisit(player); }
  // The time that is left waits for him. Who is dead will be back on the square.
  void Leaving(Actor& player) override {
    // Done first, while until is still a world time, as EndVisit needs it. For a living player,
    // 500 at world time 200 becomes 300, and returning at 1000 makes it 1300.
    if (player.body.dead) EndVisit(player);
    if (const auto visit = inside.find(player.Id()); visit != inside.end()) visit->second.until -= world.Now();
  }
  void Entered(Actor& player) override {
    const auto visit = inside.find(player.Id());
    if (visit == inside.end()) return;
    // Told before the world time is added, while until still holds the seconds left.
    player.Tell(packets::HuntingZoneEntered(visit->second.ground, int(visit->second.until)));
    visit->second.until += world.Now();
  }

  void EndVisit(const Actor& player) {
    // extract takes the entry out of the map but keeps its data usable below. Without a visit it
    // yields an empty node, so an ordinary teleport changes nothing.
    const auto visit = inside.extract(player.Id());
    if (!visit) return;
    const auto ground = std::ranges::find(sample::TimedGrounds(), visit.mapped().ground, &sample::TimedGround::id);
    const int left = std::max(0, int(visit.mapped().until - world.Now()));
    // Replaces the old value instead of adding to it, since the visit began with the time then
    // left. For 60 minutes with 600 seconds left, 3000 are stored.
    spent[{player.Id(), ground->id}] = ground->minutes * SecondsInMinute - left;
    player.Tell(packets::HuntingZoneLeft(ground->id));
  }

  void Tick() override {
    // Collected first, because leaving removes entries from the map that the loop walks through. A
    // stored remainder of an absent player can look late too; it is passed over if no actor is
    // found.
    std::vector<std::int32_t> late;
    for (const auto& [id, visit] : inside)
      if (world.Now() >= visit.until) late.push_back(id);
    for (const std::int32_t id : late) {
      if (Actor* player = world.Find(id)) Leave(*player);
    }
  }

  std::map<int, std::int64_t> deaths;                  // Unix seconds, by boss
  std::map<std::int32_t, std::map<int, int>> records;  // points, by player and boss
  std::map<std::int32_t, Visit> inside;                // by player
  std::map<std::pair<std::int32_t, int>, int> spent;   // seconds, by player and ground
};

}  // namespace

void AddRaids(World& world) { world.Add<Raids>(); }

}  // namespace orvessa::sandbox
