/*
 * Turns the world's entities into a ranked window of actors and feeds the template loader from it.
 * A selection refills actors.window; the load scheduler then walks that window in load order and
 * asks about an id whether its model is missing and whether it is near enough to import or should
 * just have its files prepared. The flag modelsMissing links the two halves: a selection sets it,
 * and the scheduler clears it once no chosen actor waits for a model. Actors that stay out of the
 * window go to the spawner for removal, and the NPC counts gathered on the way feed the log
 * report.
 */
#include "actors/presence/actor_selection.h"

#include <array>

#include "actors/presence/actor_spawner.h"
#include "actors/presence/npc_logical_anchor.h"
#include "actors/templates/actor_templates.h"
#include "actors/templates/template_rules.h"
#include "engine/device/device.h"
#include "engine/render/camera.h"
#include "engine/scene/scene.h"
#include "host/content_host.h"
#include "measure/game_performance.h"
#include "measure/perf_flags.h"
#include "runtime/log.h"
#include "session/client_state.h"
#include "settings/graphics/game_graphics_settings.h"

namespace orvessa {
namespace {

constexpr ByMemory LegacyActorCapacity{80, 128, 160};
constexpr double ViewHalfAngle = 65, ReportSeconds = 5, DeferredRetrySeconds = 30;
// Applies separately to template requests and to file preparations, so one frame can start up to
// two of each.
constexpr int StartsPerFrame = 2;
constexpr std::size_t MostDeferredPreparations = 3, MostMissingSamples = 16;

}  // namespace

ActorSelection::ActorSelection(const Engine& engine, const ClientState& client, ActorState& actors,
                               const ContentHost& host, ActorTemplates& templates, ActorSpawner& spawner)
    : engine(engine), client(client), actors(actors), host(host), templates(templates), spawner(spawner) {}

// deferredPreparing is left alone here, because a running preparation erases its own entry when
// its coroutine ends.
void ActorSelection::Reset() {
  StopTasks();
  actors.window.Clear();
  npcs = {};
  deferredRetryAt.clear();
  nextSelection = nextReport = 0;
}

// ---- Selection

void ActorSelection::SelectVisibleActors() {
  templates.EnsureAvatarContentOwner();
  const double now = client.clock.Now();
  if (now < nextSelection) return;
  // Counted from the present time and not from the previous deadline, so a long frame is not
  // followed by a burst of selections.
  nextSelection = now + IntervalSeconds;
  // PublishedActor fills these counts while Select runs, so they must be cleared before it.
  // Without a player Select asks about no entity and they stay at zero.
  npcs.known = npcs.published = 0;
  npcs.missingSample.clear();
  const WorldState& world = client.stores.world;
  const int capacity = host.Lookup().HasMobileCrowd() ? WorldActorWindow::Capacity
                                                      : LegacyActorCapacity.For(engine.device.facts.memoryMb);
  actors.window.Select(world.Entities(),
                       {.player = world.Player(),
                        .targetId = client.stores.TargetId(),
                        .published = [this](const WorldEntity& actor) { return PublishedActor(actor); },
                        .visible = [this](int id) { return actors.visible.Contains(id); },
                        .maximum = GameGraphicsSettings::EffectiveCharacterLimit(capacity),
                        .now = now,
                        .view = ActorViewHint()});
  // Needs the window that was just chosen, since membership in it decides who is outside.
  RemoveOutsiders(now);
  modelsMissing = true;
}

// Includes NPCs without a model, since they still have a name and can be spoken to.
bool ActorSelection::PublishedActor(const WorldEntity& actor) {
  // Doors leave before the counting. Three NPCs, of which one is published and two share the
  // unpublished template 7, give known = 3, published = 1 and a sample of just {7}.
  if (actor.IsDoor()) return false;
  const bool published = templates.AvatarModel(actor).published;
  if (!actor.isNpc) return published;
  ++npcs.known;
  npcs.published += published;
  std::vector<int>& sample = npcs.missingSample;
  if (!published && sample.size() < MostMissingSamples && !std::ranges::count(sample, actor.templateId))
    sample.push_back(actor.templateId);
  return true;
}

WorldViewHint ActorSelection::ActorViewHint() const {
  const Camera* camera = engine.scene.mainCamera.Get();
  if (!PerfFlags::cameraLoadPriority || !camera || !camera->IsRunning()) return {};
  const Vec3 forward = camera->Owner().Forward();
  // Weigh compares this hint with differences of entity x and y, so the engine's direction is
  // converted: x changes its sign and z takes the place of y. A camera looking straight down has
  // no length in this plane, which makes the hint invalid.
  return {-forward.x, forward.z, ViewHalfAngle};
}

// The first selection that finds an actor outside starts its clock, and a return to the window
// resets it. Actors absent from the world are passed over here, since DrainActorRemovals takes
// care of them.
void ActorSelection::RemoveOutsiders(double now) {
  std::vector<int> outsiders;
  for (auto& [id, shown] : actors.visible) {
    const WorldEntity* actor = client.stores.world.Find(id);
    if (!actor || actor->IsDoor() || actors.window.Contains(id))
      shown.outsideSince.reset();
    else if (!shown.outsideSince)
      shown.outsideSince = now;
    else if (now - *shown.outsideSince >= OutsideSeconds)
      outsiders.push_back(id);
  }
  // Done after the loop because RemoveVisible erases from the map that the loop walks.
  for (const int id : outsiders) spawner.RemoveVisible(id);
}

// ---- Models

// Returns the id of the model that the actor is waiting for; null when there is none.
const std::string* ActorSelection::MissingModel(int id) {
  const WorldEntity* actor = client.stores.world.Find(id);
  if (!actor) return nullptr;
  const ActorTemplates::Model& model = templates.AvatarModel(*actor);
  const ShownActor* shown = actors.Find(id);
  // An avatar already shown with the model counts as having it, even if the template is no longer
  // loaded. A placeholder does not count, because its modelId differs.
  const bool has = (shown && shown->modelId == model.id) || templates.IsLoaded(model.id);
  // A model whose load is not yet due is reported as not missing. modelsMissing can therefore
  // become false while it waits, and the next selection raises the question again. The pointer
  // refers into the Model, so callers copy the id before they start work with it.
  return model.published && !has && templates.AvatarLoadDue(model.id) ? &model.id : nullptr;
}

bool ActorSelection::IsTooFarToImport(int id) const {
  // An id outside the window yields an empty optional, which compares as less than the limit and
  // so is not too far.
  return PerfFlags::cameraLoadPriority && actors.window.TryLoadKey(id) > WorldActorWindow::ImportLoadKey;
}

bool ActorSelection::NeedsActorTemplate(int id) {
  const std::string* modelId = MissingModel(id);
  // A model that is already loading is requested again if its queued load can be promoted.
  return modelId && !IsTooFarToImport(id) &&
         (!templates.IsLoading(*modelId) || templates.Gate().CanPromoteQueued(*modelId));
}

bool ActorSelection::NeedsDeferredFiles(int id) {
  // The counterpart of NeedsActorTemplate: it accepts just the actors that are too far to import.
  // With cameraLoadPriority off nobody is too far, and no files are prepared ahead.
  const std::string* modelId = IsTooFarToImport(id) ? MissingModel(id) : nullptr;
  if (!modelId || templates.IsLoading(*modelId) || templates.FilesReady(*modelId) ||
      deferredPreparing.contains(*modelId))
    return false;
  const auto retry = deferredRetryAt.find(*modelId);
  return retry == deferredRetryAt.end() || client.clock.Now() >= retry->second;
}

void ActorSelection::ScheduleVisibleActorLoads() {
  // Once all models are present, only the next selection can add an actor that lacks one.
  if (modelsMissing) modelsMissing = actors.window.First([this](int id) { return MissingModel(id) != nullptr; }) != 0;
  if (!modelsMissing) return;
  for (int i = 0; i < StartsPerFrame && templates.Gate().BodyOutstanding() < AvatarTemplateLoadGate::BodyCapacity;
       ++i) {
    const int id = actors.window.First([this](int one) { return NeedsActorTemplate(one); });
    if (id == 0) break;
    templates.RequestTemplate(std::string(*MissingModel(id)), ActorTemplates::Priority::Body);
  }
  for (int i = 0; i < StartsPerFrame && deferredPreparing.size() < MostDeferredPreparations; ++i) {
    const int id = actors.window.First([this](int one) { return NeedsDeferredFiles(one); });
    if (id == 0) break;
    PrepareDeferredFiles(*MissingModel(id)).Detach();
  }
}

// Takes the id by value, because the coroutine may still run after the caller's string is gone.
Task<> ActorSelection::PrepareDeferredFiles(std::string modelId) {
  // The entry keeps NeedsDeferredFiles from choosing the model again and counts towards
  // MostDeferredPreparations. AtExit erases it on success, cancellation and failure alike.
  deferredPreparing.insert(modelId);
  const AtExit done([&] { deferredPreparing.erase(modelId); });
  try {
    co_await templates.PrepareTemplateFiles(modelId, templates.OwnerToken());
    GamePerformance::Increment("Actors.DeferredFilesPrepared");
  } catch (const CancelledError&) {
  } catch (const std::exception& error) {
    // A failure at 100 s bars the model until 130 s. Cancellation sets no such time, so the model
    // may be chosen again at once.
    deferredRetryAt[modelId] = client.clock.Now() + DeferredRetrySeconds;
    if (engine.device.facts.isDevelopmentBuild)
      LogWarning("OVActorFiles deferred prepare failed · ", modelId, " · ", error.what());
  }
}

void ActorSelection::ReportActorDiagnostics() {
  if (client.clock.Now() < nextReport) return;
  nextReport = client.clock.Now() + ReportSeconds;
  constexpr std::array NamedReasons{NpcLogicalAnchor::BindingUnavailable, NpcLogicalAnchor::NotPublished,
                                    NpcLogicalAnchor::LoadFailed};
  // The extra slot collects reasons that are not named above, such as Loading.
  std::array<int, NamedReasons.size() + 1> reasons{};
  int rendered = 0, anchors = 0;
  for (const auto& [id, shown] : actors.visible) {
    rendered += shown.view.npc.WasSet();
    if (!shown.view.anchor) continue;
    ++anchors;
    // find returns the end for an unnamed reason, which is index 3. One anchor without a binding
    // and two that are loading are logged as 1/0/0/2.
    ++reasons[std::ranges::find(NamedReasons, shown.view.anchor->Reason()) - NamedReasons.begin()];
  }
  LogInfo("OVActors · known=", client.stores.world.Entities().size(), " · npc_known=", npcs.known,
          " · npc_published=", npcs.published, " · npc_rendered=", rendered, " · npc_logical_only=", anchors,
          " · selected=", actors.window.Count(), " · missing_model=", npcs.known - npcs.published,
          " · missing_ids=", Join(npcs.missingSample, ","), " · logical_reasons=", Join(reasons, "/"),
          " · loading=", templates.LoadsRunning(), " · retry=", templates.RetriesWaiting());
}

}  // namespace orvessa
