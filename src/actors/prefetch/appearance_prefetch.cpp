/*
 * Prepares the models of nearby players' outfits before they are needed. Each observed outfit gets
 * a receipt; a plan turns it into model keys, the queue fetches the files behind the keys, and
 * prepared models are then imported as templates. ScheduleAppearancePrefetch drives all this in
 * passes, while the plans run as a task between them. Receipts are the shared state: replacing or
 * removing one cancels its plan, and keys carry the owner generation that they were made for.
 */
#include "actors/prefetch/appearance_prefetch.h"

#include "actors/prefetch/appearance_prefetch_plan.h"
#include "actors/prefetch/appearance_retry.h"
#include "actors/templates/actor_templates.h"
#include "host/content_host.h"
#include "measure/game_performance.h"
#include "models/catalogs/external_model_content.h"
#include "session/client_state.h"

namespace orvessa {
namespace {

constexpr int MostPlanAttempts = 3, FreeSlotsForImport = 2;
constexpr double PlanRetrySeconds = 5;

// Returns the id of the model that a key is for. Its identity is that id, a bar, and the hash of the geometry.
std::string_view ModelIdOf(const AppearancePrefetchKey& key) {
  // Cuts at the last bar, so an id with a bar of its own stays whole: "a|b|hash" gives "a|b". The
  // result points into the key and must not outlive it.
  return std::string_view(key.modelIdentity).substr(0, key.modelIdentity.rfind('|'));
}

}  // namespace

AppearancePrefetch::AppearancePrefetch(const Engine& engine, const ClientState& client, const ActorState& actors,
                                       ContentHost& host, ActorTemplates& templates)
    : engine(engine),
      client(client),
      actors(actors),
      host(host),
      templates(templates),
      queue(std::bind_front(&AppearancePrefetch::PrepareAppearanceModel, this), client.clock) {}

AppearancePrefetch::~AppearancePrefetch() { ResetAppearancePrefetch(); }

void AppearancePrefetch::ResetAppearancePrefetch() {
  // Tasks stop before the receipts go, because a running plan holds a reference to its receipt.
  StopTasks();
  while (!receipts.empty()) RemoveReceipt(receipts.begin()->first);
  owner = nullptr;
  // Keys contain this number, so those made before a reset differ from later ones even if the
  // owner's identity is the same.
  queue.Reset(Concat(++ownerGeneration), "inactive");
  reconciled.clear();
  nextPass = nextReconcile = 0;
}

bool AppearancePrefetch::Allowed() const {
  return !client.applicationPaused && engine.HasFocus() && !client.preparingWorld && !actors.control->GroundBlocked() &&
         !templates.MemoryShort() && host.Appearances().AppearancePreparationAllowed();
}

void AppearancePrefetch::ScheduleAppearancePrefetch() {
  FlushAppearancePrefetch();
  if (!Allowed()) {
    // Losing permission discards all progress instead of pausing it. Without an owner there is no
    // reset, so receipts that arrive in the meantime are kept for the next start.
    if (owner) ResetAppearancePrefetch();
    return;
  }
  if (!owner) {
    owner = host.Appearances().CaptureAppearancePreparation();
    if (!owner) return;
    queue.Reset(Concat(++ownerGeneration), owner->identity);
  }
  if (client.clock.Now() < nextPass) return;
  // Passes are spaced by the interval, but a new receipt from a packet or a finished plan sets the
  // time to 0 and so brings the next one forward.
  nextPass = client.clock.Now() + IntervalSeconds;
  // Selection comes first, because the steps below look up the receipt of each selected id without
  // checking that it exists.
  SelectActors();
  ReconcileAppearancePreparation();
  ReportReady();
  ImportPreparedAppearance();
  // Only one planning task runs at a time. It gets its own copy of the ids, since the next pass
  // rebuilds the selection.
  if (planning.IsCompleted() && std::ranges::any_of(selected, [this](int id) { return NeedsPlan(id); }))
    planning = ResolveAppearancePreparation(selected);
}

// ---- Receipts

bool AppearancePrefetch::ObserveAppearanceReceipt(int objectId) {
  const WorldEntity* actor = client.stores.world.Find(objectId);
  return actor && Observe(*actor, true);
}

// Returns true if the actor has a receipt afterwards. An unchanged outfit and profile keep the old
// receipt with its keys, attempts and start time; any change replaces it under a new generation.
bool AppearancePrefetch::Observe(const WorldEntity& actor, bool fromPacket) {
  if (actor.isNpc || !actor.equipment) return false;
  const std::string_view profile = ActorTemplates::CharacterProfile(ActorTemplates::ResolveCharacterModel(actor));
  if (profile.empty()) return false;
  const auto known = receipts.find(actor.objectId);
  if (known != receipts.end() && known->second.profile == profile &&
      (known->second.equipment == actor.equipment || actor.equipment->Same(known->second.equipment.get())))
    return true;

  RemoveReceipt(actor.objectId);
  // When the list is full, the receipt with the lowest generation, which is the one created first,
  // makes room.
  if (receipts.size() >= AppearancePrefetchQueue::MaximumActors)
    RemoveReceipt(std::ranges::min_element(receipts, {}, [](const auto& one) { return one.second.generation; })->first);
  receipts.emplace(actor.objectId, Receipt{++receiptGeneration, Nanoseconds(), fromPacket, profile, actor.equipment});
  if (fromPacket) nextPass = 0;
  // The right body may already be on show, in which case it is reported at once.
  const ShownActor* shown = actors.Find(actor.objectId);
  if (shown && shown->modelId == templates.AvatarModel(actor).id) AppearanceBodyReady(actor);
  return true;
}

void AppearancePrefetch::RemoveReceipt(int id) {
  if (auto removed = receipts.extract(id)) removed.mapped().plan.Cancel();
}

void AppearancePrefetch::AppearanceBodyReady(const WorldEntity& actor) {
  const auto found = receipts.find(actor.objectId);
  // A body that was built for another outfit must not end the measurement for this one.
  if (found == receipts.end() || !found->second.equipment->Same(actor.equipment.get())) return;
  // The exchange runs first, so the flag is set for every receipt, but only those from packets are
  // measured, and only once.
  if (Receipt& receipt = found->second; !std::exchange(receipt.bodyReported, true) && receipt.fromPacket)
    GamePerformance::Counter("Actors.AppearanceAppliedToBodyReadyUs", PerformanceWallUs(receipt.received));
}

void AppearancePrefetch::SelectActors() {
  selected.clear();
  const int count = std::min(actors.window.Count(), actors.lod.DressedActors() + ActorLodPolicy::PreparedOutfitMargin);
  for (int rank = 0; rank < count; ++rank) {
    const WorldEntity* actor = client.stores.world.Find(actors.window.SelectedAt(rank));
    // An actor that is already dressed has loaded everything. In a crowd such actors constantly come and go.
    const ShownActor* shown = actor ? actors.Find(actor->objectId) : nullptr;
    // Such an actor is not selected, so its receipt is dropped below as well.
    if (shown && shown->view.observedEquipment == actor->equipment) continue;
    if (actor && Observe(*actor, false)) selected.push_back(actor->objectId);
  }
  for (auto receipt = receipts.begin(); receipt != receipts.end();) {
    // The iterator moves on before the removal, which would otherwise invalidate it.
    if (const int id = receipt++->first; !std::ranges::count(selected, id)) RemoveReceipt(id);
  }
  // Observing a later actor may have evicted the receipt of one selected earlier in this pass.
  std::erase_if(selected, [this](int id) { return !receipts.contains(id); });
}

// ---- Plans

bool AppearancePrefetch::NeedsPlan(int id) const {
  const auto found = receipts.find(id);
  return found != receipts.end() && !found->second.keys && found->second.planAttempts < MostPlanAttempts &&
         client.clock.Now() >= found->second.nextPlanAttempt;
}

// Plans run one after another, starting in the next frame. Each id is checked again just before
// its turn, as its receipt may have gone or changed during the waits.
Task<> AppearancePrefetch::ResolveAppearancePreparation(std::vector<int> ids) {
  co_await NextFrame();
  for (const int id : ids) {
    if (NeedsPlan(id)) co_await Plan(id);
  }
}

Task<> AppearancePrefetch::Plan(int id) {
  // The receipt exists as long as its token is not cancelled.
  Receipt& receipt = receipts.at(id);
  // The token and the models are copied before the wait, because a reset during it may remove the
  // receipt and clear the owner. Afterwards the token must be checked before the receipt is
  // touched.
  const CancelToken token = receipt.plan.Token();
  const std::shared_ptr<ExternalModelContent> models = owner->models;
  // Counted before the outcome is known, so failures use up attempts: after the third one the
  // receipt gets no further plan, and only a new receipt starts again from zero.
  ++receipt.planAttempts;
  try {
    const AppearancePrefetchPlan plan = co_await AppearancePrefetchPlan::Resolve(
        host.Lookup().WeaponBindingLookup(), std::bind_front(&ExternalModelContent::ResolveArmor, models),
        std::string(receipt.profile), *receipt.equipment, token);
    if (token.IsCancelled()) co_return;
    std::vector<AppearancePrefetchKey> keys;
    for (const std::string& modelId : plan.models)
      keys.push_back(
          {Concat(ownerGeneration), owner->identity, Concat(modelId, '|', models->Geometry(modelId).sha256)});
    // Set only once the list is complete. If a geometry lookup throws, the receipt stays without
    // keys and is planned again later. An empty list also counts as planned.
    receipt.keys = std::move(keys);
    receipt.missingBindings = plan.missingBindings;
    if (plan.missingBindings > 0)
      GamePerformance::Increment("Actors.AppearancePrefetchBindingMissing", plan.missingBindings);
    nextPass = 0;
  } catch (const std::exception&) {
    if (token.IsCancelled()) co_return;
    receipt.nextPlanAttempt = client.clock.Now() + PlanRetrySeconds;
    GamePerformance::Increment("Actors.AppearancePrefetchPlanFailed");
  }
}

// ---- Files

void AppearancePrefetch::ReconcileAppearancePreparation() {
  // Generations stand for the outfits here. A receipt's keys are set once, so the same set of
  // generations means the same interests.
  planned.clear();
  bool open = false;
  for (const int id : selected) {
    const Receipt& receipt = receipts.at(id);
    if (!receipt.keys) continue;
    planned.push_back(receipt.generation);
    open |= !std::ranges::all_of(*receipt.keys, [this](const auto& key) { return queue.IsPrepared(key); });
  }
  // A mere change of order requires nothing new. But the queue retries failures only when it is updated.
  std::ranges::sort(planned);
  // Selecting generations 7 and 4 after 4 and 7 gives the same sorted list, so the queue is left
  // alone unless a key is still unprepared and the retry delay has passed.
  if (planned == reconciled && (!open || client.clock.Now() < nextReconcile)) return;
  std::vector<AppearancePrefetchInterest> interests;
  for (const int id : selected) {
    const Receipt& receipt = receipts.at(id);
    if (!receipt.keys) continue;
    for (const AppearancePrefetchKey& key : *receipt.keys) interests.push_back({id, receipt.generation, key});
  }
  queue.Reconcile(interests);
  reconciled = planned;
  nextReconcile = client.clock.Now() + AppearancePrefetchQueue::RetryDelaySeconds;
}

Task<std::int64_t> AppearancePrefetch::PrepareAppearanceModel(const AppearancePrefetchKey& key, CancelToken token) {
  const std::string modelId(ModelIdOf(key));
  return host.Appearances().PrepareAppearanceFiles(owner, modelId, owner->models->Geometry(modelId), std::move(token));
}

void AppearancePrefetch::ReportReady() {
  for (auto& [id, receipt] : receipts) {
    // An outfit with missing bindings or without models is never reported as ready, as its time
    // would mean nothing.
    if (receipt.readyReported || receipt.missingBindings > 0 || !receipt.keys || receipt.keys->empty()) continue;
    receipt.readyReported =
        std::ranges::all_of(*receipt.keys, [this](const auto& key) { return queue.IsPrepared(key); });
    if (!receipt.readyReported) continue;
    GamePerformance::Counter(
        receipt.fromPacket ? "Actors.AppearancePrefetchAppliedToReadyUs" : "Actors.AppearancePrefetchObservedToReadyUs",
        PerformanceWallUs(receipt.received));
  }
}

void AppearancePrefetch::FlushAppearancePrefetch() {
  using Kind = AppearancePrefetchEvent::Kind;
  // The gauges below are therefore refreshed only when there are events.
  if (!queue.HasEvents()) return;
  for (const AppearancePrefetchEvent& event : queue.DrainEvents()) {
    switch (event.kind) {
      case Kind::Prepared:
        GamePerformance::Increment("Actors.AppearancePrefetchJobsPrepared");
        GamePerformance::Increment("Actors.AppearancePrefetchVerifiedBytes", event.bytes);
        GamePerformance::Counter("Actors.AppearancePrefetchJobUs", event.durationUs);
        break;
      case Kind::CacheHit: GamePerformance::Increment("Actors.AppearancePrefetchCacheHits"); break;
      case Kind::Failed: GamePerformance::Increment("Actors.AppearancePrefetchFailed"); break;
      case Kind::Cancelled: GamePerformance::Increment("Actors.AppearancePrefetchCancelled"); break;
      case Kind::Stale: GamePerformance::Increment("Actors.AppearancePrefetchStale"); break;
    }
  }
  const AppearancePrefetchSnapshot now = queue.Snapshot();
  GamePerformance::Counter("Actors.AppearancePrefetchQueued", now.queued);
  GamePerformance::Counter("Actors.AppearancePrefetchActive", now.active);
  GamePerformance::Counter("Actors.AppearancePrefetchDroppedEvents", now.droppedEvents);
}

// ---- Templates, one in a pass

void AppearancePrefetch::ImportPreparedAppearance() {
  // Importing gives way to templates that are already waiting, and starts only with two slots
  // free, so it does not take the last one.
  if (templates.Gate().PendingCount() > 0 || templates.Gate().CurrentCount() < FreeSlotsForImport) return;
  for (const int id : std::span(selected).first(std::min<std::size_t>(selected.size(), AppearanceImportActors))) {
    const WorldEntity* actor = client.stores.world.Find(id);
    // The body's model comes before the outfit's, and needs no prepared key. The first import that
    // starts ends the pass.
    if (ImportAppearanceTemplate(ActorTemplates::ResolveCharacterModel(*actor))) return;
    const Receipt& receipt = receipts.at(id);
    if (!receipt.keys) continue;
    for (const AppearancePrefetchKey& key : *receipt.keys) {
      if (queue.IsPrepared(key) && ImportAppearanceTemplate(ModelIdOf(key))) return;
    }
  }
}

bool AppearancePrefetch::ImportAppearanceTemplate(std::string_view modelId) {
  // False covers models that are loaded or loading as well as those that may not be loaded now, so
  // the caller simply tries the next one. A recently trimmed template is left out, or it would be
  // imported again right after its memory was freed.
  if (templates.IsLoaded(modelId) || templates.IsLoading(modelId) || !templates.AvatarLoadDue(modelId) ||
      templates.TrimmedWithin(modelId, PrefetchReimportDelay) || !host.HasNetworkModel(modelId))
    return false;
  GamePerformance::Increment("Actors.AppearancePrefetchImports");
  templates.RequestTemplate(std::string(modelId), ActorTemplates::Priority::Appearance);
  return true;
}

}  // namespace orvessa
