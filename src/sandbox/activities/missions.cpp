/*
 * Counts what players do towards missions and pays the rewards of a finished mission once.
 * Arrivals and kills reach Advance, which raises the matching counters and tells the player how
 * many missions can be claimed. Status is not stored: StatusOf derives it from the counter and the
 * received flag, and the mission list, the claimable count and Claim all rely on it.
 */
#include <algorithm>

#include "sample_game/cast.h"
#include "sample_game/sidebar.h"
#include "sandbox/inventory/bag.h"
#include "sandbox/packets/packet_fields.h"
#include "sandbox/world/world.h"
#include "state/sidebar/sidebar_records.h"
#include "state/sidebar/sidebar_requests.h"

namespace orvessa::sandbox {
namespace {

constexpr int ListKind = 23, Day = 24 * 3600, SpareCounts = 10;
constexpr UtcTicks TicksInSecond = 10'000'000;

class Missions final : public Feature {
 public:
  explicit Missions(World& world) : Feature(world) {
    world.On(SidebarRequest::Missions, [this](Request r) { TellMissions(r.player); });
    world.On(SidebarRequest::MissionClaim, [this](Request r) { Claim(r); });
  }

 private:
  struct Progress {
    int done = 0;
    bool received = false;
  };

  void Entered(Actor& player) override { Advance(player, sample::MissionTask::Arrive); }

  void Died(Actor& victim, Actor* killer) override {
    const Actor* player = world.PlayerBehind(killer);
    if (!player || victim.role != Actor::Role::Beast) return;
    // The White Wolf counts twice: here towards the boss missions and on the next line as a beast
    // like the others.
    if (victim.body.templateId == sample::npcs::WhiteWolf) Advance(*player, sample::MissionTask::DefeatBoss);
    Advance(*player, sample::MissionTask::DefeatBeasts);
  }

  void Advance(const Actor& player, sample::MissionTask task) {
    for (const sample::Mission& mission : sample::Missions()) {
      // Indexing creates a zeroed entry at the first touch, so a new player needs no setup.
      int& done = progress[player.Id()][mission.id].done;
      // The counter stops at the required number: with 3 required, a fourth kill leaves 3. What is
      // done below the minimum level is not counted later either.
      if (mission.task == task && player.body.level >= mission.minLevel) done = std::min(mission.required, done + 1);
    }
    WireWriter w = packets::Begin(SidebarOpcode::ClaimableMissions);
    w.D(0).D(int(std::ranges::count_if(sample::Missions(), [&](const sample::Mission& mission) {
      return StatusOf(player, mission) == MissionStatus::Ready;
    })));
    for (int i = 0; i < SpareCounts; ++i) w.D(0);
    player.Tell(w.Bytes());
  }

  MissionStatus StatusOf(const Actor& player, const sample::Mission& mission) {
    const Progress& own = progress[player.Id()][mission.id];
    // Comes first because the counter stays at the required number after a claim, which would
    // otherwise read as Ready again.
    if (own.received) return MissionStatus::Received;
    return own.done >= mission.required ? MissionStatus::Ready : MissionStatus::Running;
  }

  void TellMissions(const Actor& player) {
    const int sinceMidnight = int(world.Utc() / TicksInSecond % Day);
    WireWriter w = packets::Begin(SidebarOpcode::Missions);
    // Seconds to the next UTC midnight and to the midnights 3 and 17 days after it. At 18:00
    // sinceMidnight is 64800, so the first value is 21600.
    w.D(Day - sinceMidnight).D(4 * Day - sinceMidnight).D(18 * Day - sinceMidnight).C(ListKind);
    w.D(player.body.classId).D(0).D(int(sample::Missions().size()));
    for (const sample::Mission& mission : sample::Missions())
      w.H(mission.id)
          .C(int(StatusOf(player, mission)))
          .C(mission.required > 1)
          .D(progress[player.Id()][mission.id].done)
          .D(mission.required);
    player.Tell(w.Bytes());
  }

  void Claim(Request r) {
    const auto missions = sample::Missions();
    const auto mission = std::ranges::find(missions, r.fields.H(), &sample::Mission::id);
    if (mission != missions.end() && StatusOf(r.player, *mission) == MissionStatus::Ready) {
      // Set before the rewards are given, so that a repeated request finds the mission Received
      // and gets nothing.
      progress[r.player.Id()][mission->id].received = true;
      for (const sample::SidebarItem& reward : mission->rewards)
        world.Get<Bag>().Give(r.player, reward.id, reward.count);
    }
    // Sent after a refused claim too, so the client sees the real state again.
    TellMissions(r.player);
  }

  std::map<std::int32_t, std::map<int, Progress>> progress;  // by player and mission
};

}  // namespace

void AddMissions(World& world) { world.Add<Missions>(); }

}  // namespace orvessa::sandbox
