/*
 * Rebuilds the world around a player who is already in it, after a teleport or on the way across a
 * region border. Both triggers lead to PrepareWorldRegion, which runs Begin, Prepare and CleanUp
 * in turn and sends failures through Fail. Prepare waits for the map gate, stops the player, then
 * either reuses the published world or opens a new one, and Arrive gives control back. A newer
 * preparation may replace a running one at any wait, so the steps check this before they change
 * shared state.
 */
#include "client/entry/world_region_entry.h"

#include "actors/actor_state.h"
#include "client/entry/load_clocks.h"
#include "client/entry/world_entry_watch.h"
#include "client/entry/world_preparation.h"
#include "host/streamed_world.h"
#include "measure/crash_reports.h"
#include "protocol/localization.h"
#include "runtime/log.h"
#include "session/senders/world_senders.h"
#include "state/world/world_opcodes.h"
#include "world/engine_position.h"

namespace orvessa {
namespace {

constexpr int Plans = 3;  // attempts for a character that is still being moved
constexpr float SamePlaceMetres = 1;
constexpr float DeepestGround = 400;  // metres below a swimmer, a ship or a flying mount

}  // namespace

struct WorldRegionEntry::Preparation {
  std::shared_ptr<GameSession> owner;
  // Whether the server expects an answer to a teleport; a border crossing needs none.
  bool appearing;
  CancelSource entry{};
  std::optional<WorldEntryWatch> watch{};
  Permit mapGate{};
};

WorldRegionEntry::WorldRegionEntry(ClientState& client, UiState& ui, ActorState& actors, const Helpers& helpers)
    : client(client),
      ui(ui),
      actors(actors),
      with(helpers),
      world(with.host.World()),
      files(client, ui, with.host, with.load) {}

Vec3 WorldRegionEntry::PlayerPosition() const { return EnginePosition(client.stores.world.Player()->position); }

// ---- What starts a preparation

void WorldRegionEntry::ObserveOwnTeleport(ByteSpan packet) {
  const WorldState& store = client.stores.world;
  if (packet.empty() || packet[0] != WorldOpcode::Teleport || !store.Player()) return;
  // Relies on the store having read this packet already: its last object id tells whose teleport
  // it was.
  if (store.lifecycle.LastObjectId() != store.PlayerId()) return;
  PlayerTeleported.Raise();
  PrepareWorldRegion(true).Detach();
}

void WorldRegionEntry::FollowAcrossBorders() {
  if (!client.stores.world.Player()) return;
  // The server reports a position only at the start of a movement, and a long one may lead deep into the next region.
  // So the displayed figure counts, unless it is held back for lack of ground.
  const ShownActor* figure = actors.Find(client.stores.world.PlayerId());
  const Vec3 position = figure && !actors.control->GroundBlocked() ? figure->position : PlayerPosition();
  if (!world.NetworkRegionChanged(position)) return;
  Vec3 entry = position;
  if (!actors.control->PlayerUsesGround()) {
    // A ship or a flying mount may pass over an area without a map.
    if (world.TryDescribeUnavailableNetworkCoverage(position)) return;
    // A region can only be entered on its ground, which at sea is the bottom.
    entry = world.TryWorldPoint({position, {0, -1, 0}}, DeepestGround).value_or(position);
  }
  // Either a crossing without a loading screen or one that is being held makes a preparation
  // needless. The first is judged by the ground point, the second by the real position.
  if (world.TrySeamlessRegionCrossing(entry) || world.HoldRegionCrossing(position)) return;
  PrepareWorldRegion(false).Detach();
}

void WorldRegionEntry::OnResume() {
  // Retries only what Fail marked as interrupted, and only while its error still stands and
  // nothing else is running.
  if (client.regionRetryOnResume && !client.worldLoadError.empty() && !client.busy && !client.preparingWorld)
    RetryWorldRegion().Detach();
}

void WorldRegionEntry::Reset() { regionAppearingPending = client.regionRetryOnResume = false; }

// ---- The preparation

Task<> WorldRegionEntry::PrepareWorldRegion(bool appearing) {
  if (client.Stage() != SessionStage::InWorld || !client.stores.world.Player()) co_return;
  Preparation run{client.session, appearing};
  try {
    // Inside the try block, because the events that Begin raises may throw too, and by then this
    // run can already be in charge.
    Begin(run);
    co_await Prepare(&run);
  } catch (const std::exception& error) {
    // Tests InCharge instead of IsCurrent, which is false for a cancelled run: a stop by the watch
    // would otherwise go unreported.
    if (client.session == run.owner && InCharge(client, run.entry)) Fail(run, error);
  }
  try {
    CleanUp(run);
  } catch (const std::exception& error) {
    with.recovery.RecoverFaultedWorldLoad("OVWorldRegion", error);
    throw;
  }
}

bool WorldRegionEntry::MayKeepWorldInView(bool appearing) const {
  const WorldState& store = client.stores.world;
  return appearing && !store.Player()->dead && !client.applicationPaused && client.worldLoadError.empty() &&
         (!client.preparingWorld || with.recovery.WorldRegionReuseVisible()) && actors.Avatar(store.PlayerId()) &&
         world.CanKeepPublishedNetworkWorldVisible(PlayerPosition());
}

void WorldRegionEntry::Begin(Preparation& run) {
  // Must be asked before TakeCharge, which sets `preparingWorld` and clears `worldLoadError`, both
  // of which the answer depends on.
  const bool keepInView = MayKeepWorldInView(run.appearing);
  TakeCharge(client, run.entry);
  client.busy = true;
  client.regionRetryOnResume = false;
  // Only adds the flag. If a border crossing replaces an unanswered teleport, the answer is still
  // owed.
  regionAppearingPending |= run.appearing;
  if (keepInView) with.recovery.KeepWorldInView(run.entry);
  run.watch.emplace(client, run.entry);

  const WorldPosition place = client.stores.world.Player()->position;
  CrashReports::Event(Concat("world region load start", run.appearing ? " (teleport/appear)" : "", " at ", place.x, ' ',
                             place.y, ' ', place.z));
  Leaving.Raise();
  with.clocks.BeginWorldClock(run.appearing ? "teleport" : "region", PlayerPosition());
  actors.control->BlockPlayerGround(L::T("Подготовка соседней области…"), {});
  with.load.BeginLoad(LoadingPlan::Region);
  MotionReset.Raise();
}

Task<> WorldRegionEntry::Prepare(Preparation* run) {
  const CancelToken token = run->entry.Token();
  LogInfo("OVWorldRegion · ", L::T("ожидание блокировки карты"));
  // Held until CleanUp, so a cancelled predecessor finishes with the map before this run touches
  // it.
  run->mapGate = co_await with.worldMapGate.Acquire(token);
  RequireCurrent(*run);
  LogInfo("OVWorldRegion · ", L::T("остановка персонажа"));
  if (stopPlayer) co_await stopPlayer(token);
  RequireCurrent(*run);

  // Reuse is for a living character that has teleported. Otherwise the old view is released first,
  // and the world is opened anew.
  if (run->appearing && !client.stores.world.Player()->dead && world.TryReusePublishedNetworkWorld(PlayerPosition())) {
    with.recovery.KeepWorldInView(run->entry);
    ReportPhase(*run, L::T("Поверхность телепорта уже загружена"));
  } else {
    with.recovery.ReleaseWorldFromView(run->entry);
    co_await OpenAroundPlayer(run);
  }
  co_await Arrive(run);
}

Task<> WorldRegionEntry::OpenAroundPlayer(Preparation* run) {
  const auto showPhase = Guarded([this, run](const std::string& phase) { ReportPhase(*run, phase); });
  const auto showShare = Guarded([this, run](float share) {
    if (IsCurrent(*run)) with.load.ReportLoad(LoadingStage::World, share);
  });
  for (int plan = 0; plan < Plans; ++plan) {
    // Remembered to notice movement during the file check, since the files were checked for this
    // place.
    const Vec3 destination = PlayerPosition();
    LogInfo("OVWorldRegion · ", L::F("проверка файлов области, план {0}", plan));
    co_await files.EnsureEntryFiles(destination, "", run->entry);
    RequireCurrent(*run);
    // A move of 5 m during plan 0 leads to plan 1, which checks the new place. In plan 2 the test
    // 3 < 3 fails, so the last plan opens the world wherever the player is by then.
    if (glm::distance(PlayerPosition(), destination) > SamePlaceMetres && plan + 1 < Plans) continue;

    const auto surface =
        actors.control->PlayerUsesGround() ? WorldHost::Surface::Required : WorldHost::Surface::Optional;
    co_await with.host.OpenNetworkWorld(PlayerPosition(), run->entry.Token(), showPhase, showShare, surface);
    RequireCurrent(*run);
    // Someone who flies or sails is done once the world is open. A walker also needs prepared
    // ground at the present position, or the next plan begins.
    if (!actors.control->PlayerUsesGround() || world.TryPreparedNetworkGround(PlayerPosition())) co_return;
  }
  throw InvalidOperationError(
      L::T("Для текущей позиции персонажа ещё нет загруженной поверхности. Повторите загрузку."));
}

Task<> WorldRegionEntry::Arrive(Preparation* run) {
  // The avatar may not exist; the stored position then serves for the camera.
  const SceneObject* avatar = actors.Avatar(client.stores.world.PlayerId());
  actors.cameraAnchor->SetPosition((avatar ? avatar->Position() : PlayerPosition()) +
                                   Vec3(0, ActorState::CameraAnchorHeight, 0));
  if (takeControl) takeControl();
  with.load.ReportLoad(LoadingStage::World, 1);
  // Also answers for an earlier teleport whose own preparation was replaced by this one.
  if (regionAppearingPending) co_await senders::Appearing(*run->owner);
  RequireCurrent(*run);
  // Cleared only after the answer is sent and the run is still current. If it was replaced during
  // the sending, the flag survives and the successor answers again.
  regionAppearingPending = false;
  with.load.CompleteLoad();
  client.message = L::T("В игровом мире");
  CrashReports::Event("world region ready");
}

// Stricter than being in charge: the run must not be cancelled, and the player must still exist,
// since the steps read the player's position without asking.
bool WorldRegionEntry::IsCurrent(const Preparation& run) const {
  return client.session == run.owner && MayReport(client, run.entry) && client.stores.world.Player();
}

void WorldRegionEntry::RequireCurrent(const Preparation& run) const {
  if (!IsCurrent(run)) throw CancelledError(run.entry.Token());
}

void WorldRegionEntry::ReportPhase(const Preparation& run, const std::string& phase) {
  if (!IsCurrent(run)) return;
  client.message = phase;
  LogInfo("OVWorldRegion · ", phase);
}

void WorldRegionEntry::Fail(const Preparation& run, const std::exception& error) {
  const bool stalled = run.watch && run.watch->Fired();
  with.recovery.ObserveWorldRegionFailure(&error);
  with.clocks.FinishWorldClock("failed");
  // A cancellation that did not come from the watch counts as an interruption and may be retried
  // on resume. A stall or any other error may not.
  client.regionRetryOnResume = dynamic_cast<const CancelledError*>(&error) && !stalled;
  client.message = client.worldLoadError = EntryFailure(run.owner.get(), error, stalled);
  // While the app is paused such an interruption is expected, so it is logged as information and
  // no report is made.
  if (client.regionRetryOnResume && client.applicationPaused)
    return LogInfo("OVWorldRegion interrupted · retry on resume · ", ErrorName(error), " · ", error.what());
  LogWarning("OVWorldRegion failed · ", ErrorName(error), " · ", error.what());
  CrashReports::Report("world-load", client.worldLoadError, DescribeError(error));
}

void WorldRegionEntry::CleanUp(Preparation& run) {
  // The watch, the gate and the view belong to this run and are given up in any case. The rest is
  // shared: a replaced run returns before it, or it would clear `busy` and announce the end while
  // its successor is still loading.
  run.watch.reset();
  if (run.mapGate) with.host.CompleteNetworkWorldPreparation();
  run.mapGate.Release();
  with.recovery.ReleaseWorldFromView(run.entry);
  if (!LeaveCharge(client, run.entry)) return;
  client.busy = false;
  MotionReset.Raise();
  Ended.Raise();
}

}  // namespace orvessa
