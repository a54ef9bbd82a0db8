/*
 * Keeps one inactive original of each model for actors and equipment to be cloned from, and
 * decides when it is let go. Callers reach Obtain, which hands out a loaded original, waits for a
 * retry to fall due, or joins the one load running for that id. Run drives that load: files first,
 * then a slot of the gate, then the import, and finally Publish or NoteFailure before the waiters
 * wake. Evict and RetireAll pass originals to AvatarTemplateResources. The maps are shared by
 * these coroutines without a lock and may change across a co_await, so state is checked again
 * afterwards.
 */
#include "actors/templates/actor_templates.h"

#include "actors/prefetch/appearance_retry.h"
#include "actors/templates/template_rules.h"
#include "engine/device/device.h"
#include "host/content_host.h"
#include "import/animation/compact_animation_addon.h"
#include "import/pacing/world_import_budget.h"
#include "import/pacing/world_load_priority.h"
#include "measure/crash_reports.h"
#include "measure/game_performance.h"
#include "measure/load_profiler.h"
#include "measure/perf_flags.h"
#include "models/bundles/mobile_resource_manager.h"
#include "models/templates/avatar_template_resources.h"
#include "protocol/localization.h"
#include "runtime/disk_full_error.h"
#include "runtime/log.h"
#include "session/client_state.h"

namespace orvessa {
namespace {

// The order matters, because the values are matched with WorldEntity::race: Human is 0, Dwarf is
// 4, and any other number has no body.
enum Race { Human, Elf, DarkElf, Orc, Dwarf };

constexpr double RetryPollSeconds = 0.25, MemoryPauseSeconds = 30;
// Bounds filesReady and trimmedAt. Either is emptied as a whole when full; for filesReady this
// costs only another call to prepare the files.
constexpr std::size_t MostRememberedModels = 1024;
constexpr int DeepestCause = 5;

// The ranges include both ends: 18 and 94 are mystics, 19 and 93 are fighters.
bool IsHumanMystic(int classId) { return (classId >= 10 && classId <= 18) || (classId >= 94 && classId <= 98); }
bool IsOrcShaman(int classId) { return (classId >= 49 && classId <= 52) || classId == 115 || classId == 116; }

}  // namespace

// Walks from the outer error to its causes, six errors at most, and the first decisive type wins.
// An error caused by a TimeoutError is temporary, but a DataError caused by an IoError is not,
// since the walk stops at the DataError. Exceptions that are not an Error count as lasting.
bool TransientAvatarFailure(const std::exception& failure) {
  const auto* error = dynamic_cast<const Error*>(&failure);
  for (int depth = 0; error && depth <= DeepestCause && !dynamic_cast<const DataError*>(error); ++depth) {
    if (dynamic_cast<const IoError*>(error) || dynamic_cast<const TimeoutError*>(error)) return true;
    error = ErrorAs<Error>(error->Cause());
  }
  return false;
}

// Shared by Run and all waiters, so that they can still read the failure after Run has removed the
// entry from the map.
struct ActorTemplates::Load {
  CancelSource cancel;
  // RequestTemplate adds to this and never subtracts, so a load it has joined outlives the waiters
  // that give up.
  int wanted = 0;       // number of callers
  bool body = false;    // an actor cannot be shown without it
  bool urgent = false;  // the player is waiting for it
  std::int64_t requested = Nanoseconds();
  TaskSource<> ended{};
  std::exception_ptr failure{};
};

ActorTemplates::ActorTemplates(Engine& engine, const ClientState& client, ActorState& actors, ContentHost& host)
    : bodies(*actors.avatars),
      gaits(engine),
      engine(engine),
      client(client),
      actors(actors),
      host(host),
      shelf(SceneObject::Create("Actor templates", actors.avatars.Get())),
      gate(engine.device.facts.processors) {
  // Imports are parented to the shelf, so it has to be inactive before the first load starts.
  shelf->SetActive(false);
}

ActorTemplates::~ActorTemplates() {
  StopTasks();
  avatarLoads.Cancel();
  gaits.Cancel();
  RetireAll();
}

// ---- Choosing a model

std::string_view ActorTemplates::ResolveCharacterModel(int race, int sex, int classId) {
  // Only 1 selects the female body; every other value gives the male one.
  const auto body = [sex](std::string_view male, std::string_view female) { return sex == 1 ? female : male; };
  switch (race) {
    case Human:
      return IsHumanMystic(classId) ? body("character-mmagic", "character-fmagic")
                                    : body("character-mfighter", "character-ffighter");
    case Elf: return body("character-melf", "character-felf");
    case DarkElf: return body("character-mdarkelf", "character-fdarkelf");
    case Orc:
      return IsOrcShaman(classId) ? body("character-mshaman", "character-fshaman")
                                  : body("character-morc", "character-forc");
    case Dwarf: return body("character-mdwarf", "character-fdwarf");
    default: return {};
  }
}

std::string_view ActorTemplates::ResolveCharacterModel(const WorldEntity& entity) {
  return ResolveCharacterModel(entity.race, entity.sex, entity.classId);
}

std::string_view ActorTemplates::CharacterProfile(std::string_view modelId) {
  return modelId.starts_with(BodyPrefix) ? modelId.substr(BodyPrefix.size()) : modelId;
}

// For example, "character-melf" becomes "character-equipped-melf" if the host has that model. An
// id without the body prefix is returned unchanged.
std::string ActorTemplates::ResolveModel(std::string_view modelId) const {
  if (modelId.starts_with(BodyPrefix)) {
    std::string equipped = Concat(EquippedPrefix, CharacterProfile(modelId));
    if (host.HasNetworkModel(equipped)) return equipped;
  }
  return std::string(modelId);
}

const ActorTemplates::Model& ActorTemplates::AvatarModel(const WorldEntity& entity) {
  // Stores negative results too, so an actor without a model costs one lookup and not one per
  // frame. Both map types keep references valid while others are inserted. The string_view keys of
  // characterModels refer to literals and cannot dangle.
  const auto known = [&](auto& models, auto key, const auto& findId) -> const Model& {
    if (const auto found = models.find(key); found != models.end()) return found->second;
    const std::string modelId = findId();
    return models[key] = {modelId, !modelId.empty() && host.HasNetworkModel(modelId)};
  };
  if (!entity.isNpc)
    return known(characterModels, ResolveCharacterModel(entity), [&] { return WorldCharacterModel(entity); });
  return known(npcModels, entity.templateId,
               [&] { return host.Lookup().NetworkNPCModel(entity.templateId).value_or(""); });
}

// ---- Loading

Task<Ref<SceneObject>> ActorTemplates::LoadTemplate(std::string modelId, CancelToken token, Priority priority) {
  co_await host.StartupEnded().Until(token);
  if (!host.HasNetworkModel(modelId))
    throw InvalidOperationError(Concat(L::T("Модель выбранной расы отсутствует в выпуске ресурсов"), ": ", modelId));
  std::exception_ptr cause;
  try {
    if (const Ref<SceneObject> original = co_await Obtain(modelId, token, priority)) co_return original;
  } catch (const std::exception&) {
    // A caller that has cancelled gets the cancellation and not a message about a failed model.
    token.ThrowIfCancelled();
    cause = std::current_exception();
  }
  // Also reached with an empty cause, when Obtain returned null for a model that was given up.
  const DiskFullError* full = DiskFullIn(cause);
  throw InvalidOperationError(full ? full->Message() : L::T("Не удалось загрузить модель персонажа"), cause);
}

Task<Ref<SceneObject>> ActorTemplates::EquipmentTemplate(std::string modelId, CancelToken token) {
  const std::int64_t started = Nanoseconds();
  GamePerformance::Increment(IsLoaded(modelId) ? "Actors.EquipmentTemplateCacheHits"
                                               : "Actors.EquipmentTemplateCacheMisses");
  const Ref<SceneObject> original = co_await Obtain(modelId, token, Priority::Appearance);
  GamePerformance::Counter("Actors.EquipmentTemplateWaitUs", PerformanceWallUs(started));
  if (!original) throw InvalidOperationError("Weapon model unavailable: " + modelId);
  co_return original;
}

Task<Ref<SceneObject>> ActorTemplates::NpcEquipmentTemplate(std::string modelId, CancelToken token) {
  token.ThrowIfCancelled();
  // DataError is what TransientAvatarFailure treats as lasting, so a caller that asks it will not
  // retry an absent model.
  if (!host.HasNetworkModel(modelId) || IsUnavailable(modelId))
    throw DataError("NPC weapon model absent from current release: " + modelId);
  const Ref<SceneObject> original = co_await Obtain(modelId, token, Priority::Appearance);
  if (!original) throw DataError("NPC weapon model rejected: " + modelId);
  co_return original;
}

Task<> ActorTemplates::LoadStartupBodies(CancelToken token) {
  const std::vector<std::string> bodies = host.Lookup().MobileStartupBodies();
  try {
    // One after the other, so that running out of budget stops the rest. A body that was given up
    // yields null and is passed over; any other failure reaches the caller.
    for (const std::string& modelId : bodies) co_await Obtain(modelId, token, Priority::Body);
  } catch (const ResourceBudgetExceededException&) {
    // The remaining bodies are loaded when they are needed.
  }
}

void ActorTemplates::RequestTemplate(const std::string& modelId, Priority priority) {
  if (!IsLoaded(modelId) && AvatarLoadDue(modelId)) Join(modelId, priority, false);
}

// Returns null for a model that was given up. Throws the failure of a load that it has waited for.
Task<Ref<SceneObject>> ActorTemplates::Obtain(std::string modelId, CancelToken token, Priority priority) {
  // Loops because a load can end with neither a template nor a failure: ResetLoads cancels it, and
  // the next round joins a new one. After a success, the next round finds the template through
  // Use.
  for (;;) {
    token.ThrowIfCancelled();
    // Repeated in each round, since the content may have changed during the wait and its templates
    // must not be returned.
    EnsureAvatarContentOwner();
    if (SceneObject* original = Use(modelId)) co_return original;
    if (IsUnavailable(modelId)) co_return nullptr;
    if (!AvatarLoadDue(modelId)) {
      co_await Delay(RetryPollSeconds, token, client.clock);
      continue;
    }
    // A token that cannot be cancelled does not make a body urgent.
    const std::shared_ptr<Load> load = Join(modelId, priority, token.CanBeCancelled());
    // Runs on every way out, including cancellation and failure. The last caller to leave cancels
    // the load; for one that has already ended this changes nothing.
    const AtExit leave([&] {
      if (--load->wanted == 0) load->cancel.Cancel();
    });
    co_await load->ended.Task().Until(token);
    // All waiters of this load get the same exception. Another attempt takes a new call, which
    // then waits until the retry is due.
    if (load->failure) std::rethrow_exception(load->failure);
  }
}

std::shared_ptr<ActorTemplates::Load> ActorTemplates::Join(const std::string& modelId, Priority priority,
                                                           bool awaited) {
  const auto [entry, isNew] = loading.try_emplace(modelId);
  // Linked to avatarLoads, so that ResetLoads can cancel all loads at once.
  if (isNew) entry->second = std::make_shared<Load>(Load{CancelSource(avatarLoads.Token())});
  const std::shared_ptr<Load> load = entry->second;
  ++load->wanted;
  // The flags are only ever raised: a load begun for equipment becomes a body load when a body is
  // requested, and never the reverse. One that already queues is moved up.
  if (priority == Priority::Body) {
    load->body = true;
    load->urgent |= awaited;
    gate.TryPromoteQueued(modelId);
  }
  // Started after the flags are set, because Import reads them to choose its slot and priority.
  if (isNew) Run(modelId, load).Detach();
  return load;
}

Task<> ActorTemplates::Run(std::string modelId, std::shared_ptr<Load> load) {
  // Runs after the handlers below have stored the failure. The entry is erased before the waiters
  // wake, so that one which loops starts a new load instead of joining this ended one.
  const AtExit end([&] {
    loading.erase(modelId);
    load->ended.SetResult();
  });
  try {
    const Ref<SceneObject> original = co_await Import(modelId, load);
    // A content change during the import makes this call cancel all loads, this one included. The
    // check must therefore follow it, or a model of the former content would be published.
    EnsureAvatarContentOwner();
    if (load->cancel.IsCancelled()) co_return AvatarTemplateResources::Retire(original);
    Publish(modelId, *original);
    GamePerformance::Counter("Actors.TemplateRequestToPublishUs", PerformanceWallUs(load->requested));
  } catch (const std::exception& error) {
    // No failure is noted for a cancelled load, so the model stays due and remaining waiters may
    // try again.
    if (load->cancel.IsCancelled()) co_return;
    load->failure = std::current_exception();
    NoteFailure(modelId, error);
  }
}

Task<Ref<SceneObject>> ActorTemplates::Import(std::string modelId, std::shared_ptr<Load> load) {
  const CancelToken token = load->cancel.Token();
  // Done before a slot is requested, so that a slow download does not hold up other imports.
  co_await PrepareTemplateFiles(modelId, token);

  ++backlog;
  const AtExit done([this] { --backlog; });
  // A third body joins the queue for equipment, and moves up when it is requested again.
  std::optional<AvatarTemplateLoadGate::Lease> lease = load->body ? gate.TryAcquireBody(modelId) : std::nullopt;
  // Taken by equipment and by bodies that got no body slot. The lease lives until this function
  // returns and thus covers the whole import.
  if (!lease) lease.emplace(gate.AcquireAppearance(modelId));
  co_await lease->Granted().Until(token);
  token.ThrowIfCancelled();
  // Counted from the request, so the slot wait includes the time spent on fetching files.
  const std::int64_t waited = PerformanceWallUs(load->requested), started = Nanoseconds();
  GamePerformance::Counter("Actors.TemplateSlotWaitUs", waited);

  // The guards in this block end before the co_await. They apply to starting the import, not to
  // other tasks that run while it is suspended.
  Task<Ref<SceneObject>> import;
  {
    const auto priority = WorldLoadPriority::Use(load->urgent && PerfFlags::bodyFirst ? WorldLoadPriority::Immediate
                                                                                      : WorldLoadPriority::Current());
    const auto owner = CompactAnimationAddon::UseImportOwner(modelId);
    import = host.Models().LoadNetworkAvatar(modelId, shelf, token);
  }
  const Ref<SceneObject> original = co_await import;
  GamePerformance::Counter("Actors.TemplateImportWallUs", PerformanceWallUs(started));
  GamePerformance::Increment("Actors.TemplateImportsCompleted");
  LoadProfiler::SpanSince("avatar", modelId, started, -1, -1, Concat("slotWait=", waited / 1000));
  co_return original;
}

Task<> ActorTemplates::PrepareTemplateFiles(std::string modelId, CancelToken token) {
  if (FilesReady(modelId)) co_return;
  const std::int64_t started = Nanoseconds();
  Permit lane;
  // Joining a download that is already in flight takes none of the lanes. Otherwise the lane is
  // held until this function ends.
  if (!host.Models().NetworkAvatarFilesInFlight(modelId)) {
    GamePerformance::Counter("Actors.TemplateDownloadWaiters", ++downloadWaiters);
    const AtExit admitted([this] { GamePerformance::Counter("Actors.TemplateDownloadWaiters", --downloadWaiters); });
    lane = co_await downloadLanes.Acquire(token);
  }
  co_await host.Models().PrepareNetworkAvatarFiles(modelId, token);
  GamePerformance::Counter("Actors.TemplateDownloadUs", PerformanceWallUs(started));
  if (filesReady.size() >= MostRememberedModels) filesReady.clear();
  // Reached only on success; a failed or cancelled download leaves the model to be prepared again.
  filesReady.insert(modelId);
}

void ActorTemplates::Publish(const std::string& modelId, SceneObject& original) {
  const std::int64_t started = Nanoseconds();
  original.SetActive(false);
  if (trimmedAt.contains(modelId)) GamePerformance::Increment("Actors.TemplateReimports");
  actors.templates[modelId] = original;
  retries.Succeeded(modelId);
  // Marks the newcomer as the latest used and schedules its gait calibration if it needs one. The
  // trim that follows cannot evict it, because its load is still listed and counts as busy.
  Use(modelId);
  TrimTemplateCache();
  GamePerformance::Counter("Actors.TemplatePostImportToPublishUs", PerformanceWallUs(started));
  GamePerformance::Increment("Actors.TemplatesPublished");
}

void ActorTemplates::NoteFailure(const std::string& modelId, const std::exception& error) {
  // The files may be the cause, so the next attempt prepares them again.
  filesReady.erase(modelId);
  // Frees everything idle at once, with a limit of 0, so that a later attempt finds more room.
  if (IsExactly<ResourceBudgetExceededException>(error)) {
    bodies.TrimUnused();
    TrimTemplateCache(0);
    host.Lookup().TrimMobileResources();
  }
  // A cancellation that no caller requested comes from the host, which is changing its content.
  if (TransientAvatarFailure(error) || dynamic_cast<const CancelledError*>(&error)) {
    retries.Failed(modelId, client.clock.Now());
  } else {
    // Stays until ResetLoads or ForgetFailure; meanwhile Obtain returns null without trying.
    unavailable.insert(modelId);
    CrashReports::Report("model-load", "hidden for session: " + modelId, DescribeCauses(error));
  }
  LogWarning("OVAvatarLoad failed · ", modelId, " · ", error.what());
}

SceneObject* ActorTemplates::Use(std::string_view modelId) {
  const auto found = actors.templates.find(modelId);
  if (found == actors.templates.end()) return nullptr;
  if (!found->second) {
    Evict(found->first);  // its owner has destroyed it
    return nullptr;
  }
  // The counter gives a strict order for eviction even within one frame, while the time serves the
  // grace period.
  uses[found->first] = {++useClock, client.clock.Now()};
  if (NeedsGaitCalibration(modelId)) gaits.ScheduleCalibration(*found->second);
  return found->second.Get();
}

bool ActorTemplates::AvatarLoadDue(std::string_view modelId) const {
  return !IsUnavailable(modelId) && retries.Ready(modelId, client.clock.Now());
}

bool ActorTemplates::TrimmedWithin(std::string_view modelId, double seconds) const {
  const auto found = trimmedAt.find(modelId);
  return found != trimmedAt.end() && client.clock.Now() - found->second < seconds;
}

// ---- Releasing

void ActorTemplates::TrimTemplateCache(std::optional<int> retainIdle) {
  const auto scope = GamePerformance::Measure("Actors.TemplateCache.Trim");
  const double now = client.clock.Now();
  // Without an explicit number the limit depends on the device's memory and on a recent memory
  // warning.
  const int limit = retainIdle.value_or(IdleTemplateLimit(engine.device.facts.memoryMb, now, memoryCooldown));
  bodies.DropRetired();
  AvatarTemplateResources::Collect();
  const auto busy = [&](const auto& entry) {
    return IsLoading(entry.first) || AvatarTemplateResources::InUse(entry.second);
  };
  // All busy templates share one new touch. If the counter goes from 40 to 41, they get 41 and
  // idle ones keep 40 or less, so a template that has just become idle is among the last to go.
  ++useClock;
  int idle = 0;
  for (const auto& entry : actors.templates) {
    if (busy(entry))
      uses[entry.first] = {useClock, now};
    else
      ++idle;
  }
  // Leaves before the walk over all actors that NeededModels makes.
  if (idle <= limit) return;

  const std::set<std::string_view> needed = NeededModels();
  std::vector<std::string> candidates;
  for (const auto& entry : actors.templates) {
    const bool onShow = LoadingSituation::Now().lobby && entry.first.starts_with(EquippedPrefix);
    if (!busy(entry) && !onShow && !needed.contains(entry.first)) candidates.push_back(entry.first);
  }
  std::ranges::sort(candidates, {}, [&](const std::string& modelId) { return uses[modelId].touch; });
  const bool aggressive = limit == 0 || MemoryShort();
  // Counts candidates only: needed models and those on show in the lobby are kept on top of the
  // limit.
  auto remaining = std::ssize(candidates);
  for (const std::string& modelId : candidates) {
    if (remaining <= limit) break;
    // Recently used templates are spared up to twice the limit. With a limit of 8 and 20
    // candidates, the oldest 4 go regardless of age; from 16 down to 8, only those unused for 120
    // seconds go. A limit of 0 or a memory shortage ends this grace.
    if (!aggressive && remaining <= 2 * limit && now - uses[modelId].at < GraceSeconds) continue;
    Evict(modelId);
    --remaining;
  }
}

// Models of chosen actors that are not shown with them yet, and every player's plain body.
std::set<std::string_view> ActorTemplates::NeededModels() {
  // The views refer to literals and to ids held in the model maps, so the set must not outlive a
  // clearing of those.
  std::set<std::string_view> needed;
  for (const auto& [id, actor] : client.stores.world.Entities()) {
    // An empty window restricts nothing: all actors except doors then count.
    if (actor->IsDoor() || (actors.window.Count() > 0 && !actors.window.Contains(id))) continue;
    const std::string& modelId = AvatarModel(*actor).id;
    if (const ShownActor* shown = actors.Find(id); !shown || shown->modelId != modelId) needed.insert(modelId);
    if (!actor->isNpc) needed.insert(ResolveCharacterModel(*actor));
  }
  return needed;
}

// Takes the id by value because callers pass the map's own key, which the erase destroys. The
// model must be listed in templates, or at() throws.
void ActorTemplates::Evict(std::string modelId) {
  AvatarTemplateResources::Retire(actors.templates.at(modelId));
  actors.templates.erase(modelId);
  uses.erase(modelId);
  if (trimmedAt.size() >= MostRememberedModels) trimmedAt.clear();
  trimmedAt[std::move(modelId)] = client.clock.Now();
  GamePerformance::Increment("Actors.TemplatesTrimmed");
}

void ActorTemplates::DropLobbyBodyCurves(std::string_view ownModel) {
  // Requires a loaded model, since Evict cannot handle an id without an entry. Running loads are
  // left alone.
  const auto unwanted = [&](const std::string& modelId) {
    return modelId != ownModel && modelId.starts_with(BodyPrefix) && IsLoaded(modelId) && !IsLoading(modelId);
  };
  for (const std::string& modelId : CompactAnimationAddon::Flush(unwanted)) Evict(modelId);
}

void ActorTemplates::AnswerMemoryPressure() {
  // Set before trimming, which reads it both for the limit and for skipping the grace period.
  memoryCooldown = client.clock.Now() + MemoryPauseSeconds;
  bodies.TrimUnused();
  TrimTemplateCache();
}

bool ActorTemplates::MemoryShort() const { return client.clock.Now() < memoryCooldown; }

void ActorTemplates::ResetLoads() {
  bodies.TrimUnused();
  gaits.Cancel();
  retries.Clear();
  unavailable.clear();
  npcModels.clear();
  // The new source is in place before the old one is cancelled, so a load that starts in response
  // belongs to the new source and is not cancelled with the rest.
  std::exchange(avatarLoads, CancelSource()).Cancel();
}

void ActorTemplates::ForgetFailure(std::string_view modelId) {
  // Erases through an iterator, as the set can look up a string_view without building a string.
  if (const auto found = unavailable.find(modelId); found != unavailable.end()) unavailable.erase(found);
  retries.Succeeded(modelId);
}

void ActorTemplates::EnsureAvatarContentOwner() {
  const std::string& identity = host.Lookup().ActiveGameContentIdentity();
  if (identity == contentIdentity && host.NetworkContentReady() == contentReady) return;
  contentReady = host.NetworkContentReady();
  // A change of readiness alone also outdates the remembered `published` flags, though the
  // templates stay.
  npcModels.clear();
  characterModels.clear();
  if (std::exchange(contentIdentity, identity) == identity) return;
  // Listeners are told while the old templates still exist. Loads are then cancelled before the
  // templates are retired.
  ContentChanged.Raise();
  ResetLoads();
  RetireAll();
}

void ActorTemplates::RetireAll() {
  bodies.TrimUnused();
  // The map is emptied before the first original is retired, so nobody can find one that is on its
  // way out.
  for (const auto& [modelId, original] : std::exchange(actors.templates, {})) AvatarTemplateResources::Retire(original);
  uses.clear();
  filesReady.clear();
}

}  // namespace orvessa
