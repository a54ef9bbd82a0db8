/*
 * Measures how long entering the world and filling the lobby take, and writes one log line per
 * finished clock. A Begin function starts a clock, the matching Observe function advances it from
 * the current state, and the clock is removed when its line is written. Milestones are kept as
 * seconds since the clock's start. The world clock also decides whether the fill burst is on.
 */
#include "client/entry/load_clocks.h"

#include <algorithm>
#include <utility>

#include "import/pacing/world_import_budget.h"
#include "measure/load_profiler.h"
#include "measure/perf_flags.h"
#include "runtime/format.h"
#include "runtime/log.h"
#include "settings/power/thermal_governor.h"

namespace orvessa {
namespace {

// Number of frames that the portrait needs to notice a new list: before that it still shows the old body.
constexpr int FirstLobbyFrame = 3;

// Writes whole milliseconds, or a dash for a time never reached: 1.234 seconds under "view" gives
// " view=1234".
std::string Ms(std::string_view name, std::optional<double> seconds) {
  return Concat(' ', name, '=', seconds ? Format(Culture::Invariant(), "{0:0}", *seconds * 1000) : "-");
}

}  // namespace

LoadClocks::LoadClock LoadClocks::Start(std::string kind, std::string detail) const {
  LoadProfiler::Mark("load." + kind);
  return {.kind = std::move(kind), .detail = std::move(detail), .started = client.clock.Now()};
}

void LoadClocks::Write(const LoadClock& clock, std::string_view outcome, std::string_view figures) {
  const std::string line = Concat("OVLoadTiming kind=", clock.kind, ' ', clock.detail, " outcome=", outcome, figures);
  LogInfo(line);
  LoadProfiler::Mark(Concat("load.", clock.kind, ".done"), line);
}

void LoadClocks::BeginWorldClock(std::string kind, Vec3 at) {
  // A clock that is still running gets its own line before the new one takes its place.
  FinishWorldClock("replaced");
  worldClock = Start(std::move(kind), Format(Culture::Invariant(), "at={0:0},{1:0}", at.x, at.z));
}

// True from the moment the player is let into the world until the view is complete, but only for FillBurstSeconds.
bool LoadClocks::FillBurstDue() const {
  if (!PerfFlags::holeBurst || !worldClock || !worldClock->ready || worldClock->view) return false;
  // Since ready counts from the clock's start, both are subtracted: started at 100, ready after 4,
  // now 106 gives 2 seconds.
  const double sinceReady = client.clock.Now() - worldClock->started - *worldClock->ready;
  return sinceReady < FillBurstSeconds && ThermalGovernor::Level() == 0;
}

void LoadClocks::ObserveWorldClock(int templateLoads) {
  // Set before the early return, so that the burst is switched off even when no clock is left.
  LoadingSituation::Now().fillBurst = FillBurstDue();
  if (!worldClock) return;
  LoadClock& clock = *worldClock;
  const double now = client.clock.Now(), elapsed = now - clock.started;
  if (!clock.ready) {
    const bool arrived = !client.preparingWorld && !client.worldEntry && client.Stage() == SessionStage::InWorld &&
                         client.stores.world.Player();
    // A load error ends the clock only after arrival; until then, the clock keeps running.
    if (arrived && !client.worldLoadError.empty()) return FinishWorldClock("failed");
    if (arrived) clock.ready = elapsed;
  }
  // The first check follows at once when the player is ready, later ones at intervals of
  // CheckInterval.
  if (clock.ready && (clock.checks == 0 || now - clock.lastCheck >= CheckInterval)) {
    clock.lastCheck = now;
    CheckMilestones(clock, templateLoads, elapsed);
  }
  if (clock.view && clock.circle && clock.actors) {
    // The view counts as complete at the latest of the three times: 5, 7 and 6 give 7. Sharpness
    // is then awaited for SharpGrace at most, and the outcome is "ok" with or without it.
    const double complete = std::max({*clock.view, *clock.circle, *clock.actors});
    if (clock.sharp || elapsed - complete > SharpGrace) FinishWorldClock("ok");
  } else if (elapsed > WorldClockLimit) {
    FinishWorldClock("timeout");
  }
}

void LoadClocks::CheckMilestones(LoadClock& clock, int templateLoads, double elapsed) const {
  const WorldBacklog& backlog = world.Backlog();
  clock.viewPeak = std::max(clock.viewPeak, backlog.missingViewChunks);
  clock.circlePeak = std::max(clock.circlePeak, backlog.missingCircleChunks);
  clock.actorsPeak = std::max(clock.actorsPeak, templateLoads);
  // The first check does not count: nothing is missing then, because nothing has been requested yet.
  const bool counts = ++clock.checks > 1;
  // Keeps the first time of the current unbroken stretch. If the view completes at 5, loses a
  // chunk at 6 and is whole again at 8, the milestone ends up as 8.
  const auto follow = [&](LoadClock::Milestone& milestone, bool lost, bool reached) {
    if (lost) milestone.reset();
    if (!lost && reached && counts && !milestone) milestone = elapsed;
  };
  follow(clock.view, backlog.missingViewChunks > 0, true);
  follow(clock.circle, backlog.missingCircleChunks > 0, true);
  follow(clock.actors, templateLoads > 0, true);
  // Only missing circle chunks take this milestone back; later texture uploads leave it standing.
  follow(clock.sharp, backlog.missingCircleChunks > 0, backlog.pendingTextureUploads + backlog.reducedChunks == 0);
}

void LoadClocks::FinishWorldClock(std::string_view outcome) {
  // The clock is taken out first, so finishing without a running clock writes nothing.
  const std::optional<LoadClock> clock = std::exchange(worldClock, std::nullopt);
  if (!clock) return;
  const WorldBacklog& backlog = world.Backlog();
  Write(*clock, outcome,
        Concat(Ms("ready", clock->ready), Ms("view", clock->view), Ms("circle", clock->circle),
               Ms("actors", clock->actors), Ms("sharp", clock->sharp), Ms("total", client.clock.Now() - clock->started),
               " peak_view=", clock->viewPeak, " peak_circle=", clock->circlePeak, " peak_actors=", clock->actorsPeak,
               " reduced=", backlog.reducedChunks, " uploads=", backlog.pendingTextureUploads));
}

void LoadClocks::BeginLobbyClock(std::string kind, std::string detail) {
  // A running clock of the same kind keeps its start time; one of another kind is dropped without
  // a log line.
  if (!lobbyClock || lobbyClock->kind != kind) lobbyClock = Start(std::move(kind), std::move(detail));
}

void LoadClocks::ObserveLobbyClock(const LobbyView& lobby) {
  const bool inWorld = client.Stage() == SessionStage::InWorld, creating = lobby.creating && !inWorld;
  // Reacts only to the moment when creation begins, and replaces whatever lobby clock is running.
  if (!std::exchange(lobbyClockCreating, creating) && creating) lobbyClock = Start("create", "");
  if (!lobbyClock || ++lobbyClock->frames < FirstLobbyFrame) return;

  const double elapsed = client.clock.Now() - lobbyClock->started;
  if (lobby.contentReady && !lobbyClock->content) lobbyClock->content = elapsed;
  const bool pending = lobby.model.empty() || lobby.loading;
  // A pending model keeps the clock going until the time limit or until the player enters the
  // world, which give "timeout" and "left" below.
  if (pending && elapsed < WorldClockLimit && !inWorld) return;

  const LoadClock clock = *std::exchange(lobbyClock, std::nullopt);
  Write(clock, pending ? (inWorld ? "left" : "timeout") : "ok",
        Concat(Ms("content", clock.content), Ms("model", pending ? std::nullopt : std::optional(elapsed)),
               " body=", lobby.model.empty() ? "-" : lobby.model));
}

}  // namespace orvessa
