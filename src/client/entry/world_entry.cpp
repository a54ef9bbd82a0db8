/*
 * Carries one character from the lobby into the world, with a wait for the server between the two
 * halves. EnterLobbyCharacter makes sure that the choice still holds, gets the files and sends the
 * selection. PrepareWorld then takes the confirmation through game content, map, model and
 * controls, in that order, and reports to the server last. After its waits the code checks again
 * that its session and its preparation still count, because either can be replaced meanwhile. The
 * stores, the busy flag and the message in ClientState are shared with the other preparations.
 */
#include "client/entry/world_entry.h"

#include <algorithm>

#include "actors/templates/actor_templates.h"
#include "client/entry/load_clocks.h"
#include "client/entry/world_entry_watch.h"
#include "client/entry/world_preparation.h"
#include "host/content_host.h"
#include "measure/load_profiler.h"
#include "protocol/localization.h"
#include "runtime/log.h"
#include "state/combat/combat_store.h"
#include "state/packet_checks.h"
#include "world/engine_position.h"

namespace orvessa {
namespace {

constexpr double ContentPollSeconds = 0.1;

}  // namespace

// The character that the player chose, and the lobby in which it was chosen.
struct WorldEntry::Choice {
  // Keeps the session alive during the waits, and allows the comparison with the client's current
  // one.
  std::shared_ptr<GameSession> session;
  std::int64_t revision;
  int objectId, slot;
};

// One run of the second half of an entry.
struct WorldEntry::Preparation {
  std::shared_ptr<GameSession> owner;
  CancelSource entry;
  // The last reported phase, kept for the log line of a failure.
  std::string phase;
  std::optional<WorldEntryWatch> watch;
  Permit mapGate;
};

// `files` is built from members of `with`, so `with` must stay declared before it.
WorldEntry::WorldEntry(ClientState& client, UiState& ui, ActorState& actors, const Helpers& helpers)
    : client(client), ui(ui), actors(actors), with(helpers), files(client, ui, with.world, with.load) {}

std::string WorldEntry::BodyOrFail(const WorldEntity& character) const {
  std::string modelId = with.templates.WorldCharacterModel(character);
  if (modelId.empty()) throw InvalidOperationError(L::T("Модель выбранной расы отсутствует в выпуске ресурсов"));
  return modelId;
}

// ---- The first half: in the lobby

Task<> WorldEntry::ChooseCharacter() {
  // Without a session or a valid row there is nothing to enter, and the returned task is already
  // finished.
  if (!client.session) return Task<>::Done();
  const Snapshot<CharacterLobby> lobby = client.session->Lobby();
  if (client.selected < 0 || client.selected >= std::ssize(*lobby->Slots())) return Task<>::Done();
  const CharacterSlot& chosen = (*lobby->Slots())[client.selected];
  return EnterLobbyCharacter(client.session, lobby->Revision(), chosen.objectId, chosen.slot);
}

// Checks the choice against the present lobby and returns the slot only if everything still
// matches. It is asked before the entry starts, when the files are chosen and once more after they
// have arrived. The object id is compared too, since the same slot number could by then hold
// another character.
std::optional<CharacterSlot> WorldEntry::CurrentSlot(const Choice& choice) const {
  const GameSession* session = choice.session.get();
  if (!session || client.session != choice.session || session->Stage() != SessionStage::Characters) return {};
  const Snapshot<CharacterLobby> lobby = session->Lobby();
  if (lobby->Revision() != choice.revision || session->LobbyBusy() || session->SelectionPrompt()) return {};
  const CharacterSlot* slot = lobby->FindSlot(choice.slot);
  if (!slot || slot->objectId != choice.objectId || !slot->CanEnter()) return {};
  return *slot;
}

Task<> WorldEntry::EnterLobbyCharacter(std::shared_ptr<GameSession> expectedSession, std::int64_t expectedRevision,
                                       int expectedObjectId, int expectedSlot) {
  const Choice choice{expectedSession, expectedRevision, expectedObjectId, expectedSlot};
  // `lobbyEntryOwner` blocks a second entry for the same session, even if `busy` is cleared
  // elsewhere during the wait.
  if (client.busy || lobbyEntryOwner == expectedSession || !CurrentSlot(choice)) co_return;
  lobbyEntryOwner = expectedSession;
  client.busy = true;
  const AtExit idle([&] {
    if (lobbyEntryOwner == expectedSession) lobbyEntryOwner = nullptr;
    // The server's confirmation may have started the second half before this coroutine resumes.
    if (client.session == expectedSession && !client.preparingWorld) client.busy = false;
  });
  with.recovery.ObserveWorldRegionFailure(nullptr);
  try {
    co_await SelectLobbyCharacter(choice);
  } catch (const std::exception& error) {
    // A failure that belongs to a replaced session must not overwrite the message of the new one.
    if (client.session != expectedSession) co_return;
    with.recovery.ObserveWorldRegionFailure(&error);
    client.message = EntryFailure(expectedSession.get(), error);
  }
}

Task<> WorldEntry::SelectLobbyCharacter(Choice choice) {
  // Without game delivery there are no files to fetch, so the load is begun and handed off at
  // once; PrepareWorldCore continues it.
  if (!with.world.UsesGameDelivery()) {
    with.load.BeginLoad(LoadingPlan::Entry);
    with.load.HandOff();
  } else if (const std::optional<CharacterSlot> slot = CurrentSlot(choice)) {
    // The lobby has no world entity yet. Race, sex and class are filled in to look up the body,
    // and the other fields keep their defaults.
    WorldEntity probe;
    probe.race = slot->race;
    probe.sex = slot->sex;
    probe.classId = slot->classId;
    co_await files.PrepareLobbyEntryFiles(EnginePosition(slot->position), BodyOrFail(probe));
  }
  // The file wait may have outlasted the choice. The entry then ends quietly, before anything is
  // sent.
  if (!CurrentSlot(choice)) co_return;

  const Snapshot<std::vector<CharacterSlot>> slots = choice.session->Lobby()->Slots();
  // Moves the selection to the row that is really being entered: an object found in the third row
  // gives 2.
  const auto row = std::ranges::find(*slots, choice.objectId, &CharacterSlot::objectId);
  if (row != slots->end()) client.selected = int(row - slots->begin());
  client.worldLoadError.clear();
  co_await choice.session->SelectCharacter(choice.slot);
}

// ---- The second half: from the server's confirmation on

Task<> WorldEntry::PrepareWorld(Bytes packet) {
  // Failures of the steps are handled inside PrepareWorldCore. What arrives here was thrown
  // outside that handling, such as by a missing session or by the clean-up itself.
  try {
    co_await PrepareWorldCore(std::move(packet));
  } catch (const std::exception& error) {
    with.recovery.RecoverFaultedWorldLoad("OVWorldEntry", error);
    throw;
  }
}

Task<> WorldEntry::PrepareWorldCore(Bytes packet) {
  if (!client.session) throw InvalidOperationError("World entry needs a session");
  Preparation run{.owner = client.session, .phase = L::T("Подготовка персонажа")};
  client.busy = true;
  // From here on an older preparation is cancelled, and the checks of this one succeed.
  TakeCharge(client, run.entry);
  with.load.ContinueLoad(LoadingPlan::Entry);
  try {
    co_await AwaitGameContent(&run);
    // The watch starts after the wait for game content, so that wait does not count towards its
    // limits. The wait for the map gate does.
    run.watch.emplace(client, run.entry);
    run.mapGate = co_await with.worldMapGate.Acquire(run.entry.Token());
    co_await BuildWorld(&run, std::move(packet));
    co_await ConfirmEntry(&run);
  } catch (const std::exception& error) {
    // A run that was replaced fails silently: its successor owns the message and the session.
    if (IsCurrent(run)) Fail(run, error);
  }
  // Outside the try block, so it follows success and handled failure alike.
  CleanUp(run);
}

// Waits for the game's files. A failed start-up is tried once more.
Task<> WorldEntry::AwaitGameContent(Preparation* run) {
  ContentHost& host = with.host;
  if (host.GameContentReady()) co_return;
  ReportPhase(*run, L::T("Подготовка игровых файлов…"));
  // Polls until the content is ready. The first pass that finds a failed start-up restarts it and
  // sets `retried`; a later pass that finds one again throws the host's notice.
  for (bool retried = false; !host.GameContentReady();) {
    if (host.GameContentCanRetry()) {
      if (std::exchange(retried, true)) throw InvalidOperationError(host.GameContentNotice());
      host.RetryGameContentStartup().Detach();
    }
    with.load.ReportContentLoad(host.GameContentProgress());
    co_await Delay(ContentPollSeconds, run->entry.Token(), client.clock);
    RequireCurrent(*run);
  }
}

Task<> WorldEntry::BuildWorld(Preparation* run, Bytes packet) {
  RequireCurrent(*run);
  const CancelToken token = run->entry.Token();
  WorldStores& stores = client.stores;

  ReportPhase(*run, L::T("Подготовка персонажа…"));
  WireReader reader = BodyOf(packet);
  // Fills the store with the player's own character. The position, the model and the player's id
  // below are read from it, so this must come first.
  stores.world.Selected(reader);
  if (characterSelected) characterSelected();
  const Vec3 position = EnginePosition(stores.world.Player()->position);
  with.clocks.BeginWorldClock("entry", position);
  ReportStage(*run, LoadingStage::Content, 1);

  const std::string modelId = BodyOrFail(*stores.world.Player());
  co_await files.EnsureEntryFiles(position, modelId, run->entry);
  RequireCurrent(*run);
  // Clears what is remembered of an earlier failure of this model before LoadTemplate asks for it
  // again.
  with.templates.ForgetFailure(modelId);
  with.templates.DropLobbyBodyCurves(modelId);

  co_await with.world.OpenNetworkWorld(
      position, token, Guarded([this, run](const std::string& phase) { ReportPhase(*run, phase); }),
      Guarded([this, run](float share) { ReportStage(*run, LoadingStage::World, share); }));
  RequireCurrent(*run);
  ReportStage(*run, LoadingStage::World, 1);

  ReportPhase(*run, L::T("Загрузка модели персонажа…"));
  co_await with.templates.LoadTemplate(modelId, token);
  RequireCurrent(*run);
  ReportStage(*run, LoadingStage::Character, 1);
  if (with.host.Lookup().HasMobileVisuals()) {
    ReportPhase(*run, L::T("Подготовка мобильных моделей игроков…"));
    co_await with.templates.LoadStartupBodies(token);
    RequireCurrent(*run);
  }

  // The ground is open and the body loaded by now. The figure is spawned first, then the combat
  // store gets the player's id, and control is taken last, when all of it exists.
  actors.cameraAnchor->SetPosition(position + Vec3(0, ActorState::CameraAnchorHeight, 0));
  if (spawnPlayer) spawnPlayer(modelId);
  stores.combat = std::make_unique<CombatStore>(stores.world.PlayerId());
  if (takeControl) takeControl();
  ReportStage(*run, LoadingStage::Bodies, 1);
}

Task<> WorldEntry::ConfirmEntry(Preparation* run) {
  RequireCurrent(*run);
  ReportPhase(*run, L::T("Вход в мир сервера…"));
  // Must precede EnterWorld, so that a connection lost during that wait already has a character to
  // return to.
  if (bindReconnect) bindReconnect();
  co_await run->owner->EnterWorld();
  // If the session ended during the entry, its own last event says why.
  if (client.session != run->owner || run->owner->Stage() != SessionStage::InWorld) co_return;
  if (!IsCurrent(*run)) co_return;  // a teleport among the server's first packets has taken over
  with.load.CompleteLoad();
  ReportPhase(*run, L::T("Персонаж готов"));
  LoadProfiler::Mark("world.ready");
}

// Leaves cancellation out on purpose: a run cancelled by its watch is still current, so its
// failure is shown. RequireCurrent adds the cancellation, because such a run must not go on.
bool WorldEntry::IsCurrent(const Preparation& run) const {
  return client.session == run.owner && InCharge(client, run.entry);
}

void WorldEntry::RequireCurrent(const Preparation& run) const {
  if (run.entry.IsCancelled() || !IsCurrent(run)) throw CancelledError(run.entry.Token());
}

void WorldEntry::ReportPhase(Preparation& run, std::string phase) {
  if (!MayReport(client, run.entry)) return;
  client.message = run.phase = std::move(phase);
  LogInfo("OVWorldEntry · ", run.phase);
  LoadProfiler::Mark("entry", run.phase);
}

void WorldEntry::ReportStage(const Preparation& run, LoadingStage stage, float local) {
  if (MayReport(client, run.entry)) with.load.ReportLoad(stage, local);
}

void WorldEntry::Fail(const Preparation& run, const std::exception& error) {
  with.recovery.ObserveWorldRegionFailure(&error);
  // The text is made before Dispose, because EntryFailure reads the stage and the last failure
  // from the session.
  client.message = EntryFailure(run.owner.get(), error, run.watch && run.watch->Fired());
  run.owner->Dispose();
  with.clocks.FinishWorldClock("failed");
  LogWarning("OVWorldEntry failed · ", run.phase, " · ", ErrorName(error), " · ", error.what());
}

void WorldEntry::CleanUp(Preparation& run) {
  // The watch ends first, so it can no longer cancel anything. The world is told of the end only
  // if the gate was obtained, and before the next waiting preparation can get it. `busy` stays set
  // if another run has taken charge.
  run.watch.reset();
  if (run.mapGate) with.world.CompleteNetworkWorldPreparation();
  run.mapGate.Release();
  if (LeaveCharge(client, run.entry)) client.busy = false;
}

}  // namespace orvessa
