/*
 * Connects the features that show actors and runs their steps in each frame. Packets reach
 * removal, motion and prefetch through ObservePacket, and the frame steps then apply the removals,
 * choose the actors and schedule their loads. The features share ActorState and the templates,
 * both owned elsewhere. RemoveEverybody is the common way to drop all bodies: the destructor,
 * Reset and a change of the template content use it.
 */
#include "actors/actor_features.h"

#include "actors/dressing/merged_meshes.h"
#include "actors/motion/streamed_actor_ground.h"
#include "host/content_host.h"
#include "import/pacing/glb_read_buffers.h"
#include "import/pacing/world_import_budget.h"
#include "measure/game_performance.h"
#include "measure/memory_pressure.h"
#include "measure/perf_flags.h"
#include "measure/run_step.h"
#include "models/catalogs/external_model_content.h"
#include "session/client_state.h"
#include "settings/graphics/game_graphics_settings.h"
#include "state/world/world_opcodes.h"

namespace orvessa {
namespace {

constexpr double TrimSeconds = 1;

// Runs the crowd tier in the engine's late update, as a component on the parent of all avatars. It
// keeps a reference to the tier, so the owning member is declared after `crowd` and is destroyed
// before it.
class CrowdTierDriver final : public Component {
 public:
  static constexpr int Order = 20;

  explicit CrowdTierDriver(CrowdTier& crowd) : crowd(crowd) {}
  void OnLateUpdate() override { crowd.Update(); }

 private:
  CrowdTier& crowd;
};

template <class F>
void MeasuredStep(std::string_view name, F step) {
  // The scope lives until the function returns, so the measured time covers the whole step.
  const auto scope = GamePerformance::Measure(name);
  RunStep(name, step);
}

}  // namespace

// Members are built in the order of their declaration, whatever this list says. `ground` must stay
// ahead of `heights` and `motion`, which dereference it in their initializers, and `heights` ahead
// of `shade`. Moving a declaration in the class can therefore break construction.
ActorFeatures::ActorFeatures(Engine& engine, const ClientState& client, ActorState& state, ActorTemplates& templates,
                             ContentHost& host, StreamedWorld& world)
    : engine(engine),
      client(client),
      host(host),
      state(state),
      templates(templates),
      ground(std::make_unique<StreamedActorGround>(world)),
      dresser(host, client.clock, std::bind_front(&ActorTemplates::EquipmentTemplate, &templates),
              std::bind_front(&ActorTemplates::NpcEquipmentTemplate, &templates)),
      skillClips(client.clock, host.paths.PersistentRoot()),
      crowd(engine, host.paths.PersistentRoot()),
      shade(engine, client.stores.world, state, heights),
      crowdDriver(state.avatars->Add<CrowdTierDriver>(crowd)) {
  // Runs in the body because the callbacks refer to members such as `emblems` and `prefetch`,
  // which are complete only now.
  Connect();
}

// The avatars' components refer to the features, so they must go first.
ActorFeatures::~ActorFeatures() { RemoveEverybody(); }

void ActorFeatures::Connect() {
  // Set here and not in the constructor call, because the dresser is built before the emblems.
  dresser.showEmblem = std::bind_front(&WorldEmblems::Register, &emblems);
  crowd.baker.modelHash = [this](const SceneObject& original) {
    const std::shared_ptr<ExternalModelContent>& models = host.Lookup().ExternalModels();
    return models && models->ContainsModel(original.name) ? models->Geometry(original.name).sha256 : "";
  };
  // Shown bodies are clones of templates, so after a content change they are removed rather than
  // left with the former content.
  subscriptions.push_back(templates.ContentChanged.Subscribe([this] { RemoveEverybody(); }));
  subscriptions.push_back(
      spawner.BodyReady.Subscribe(std::bind_front(&AppearancePrefetch::AppearanceBodyReady, &prefetch)));
  subscriptions.push_back(MemoryPressure::Trim().Subscribe([this] { AnswerMemoryPressure(); }));
  subscriptions.push_back(PerfFlags::Changed().Subscribe([this](std::string_view key) {
    // Heights that were cached before the flag changed are dropped, so none of them is used under
    // the new setting.
    if (key == "groundcache") heights.Clear();
  }));
}

void ActorFeatures::Join(PacketChain& chain) {
  chain.Set(PacketObserver::MotionPresentation, std::bind_front(&ActorFeatures::ObservePacket, this));
}

// The object ids come from the world store and not from the packet, so the store must have handled
// the packet before this observer runs.
void ActorFeatures::ObservePacket(const WorldPacket& packet) {
  const WorldState& world = client.stores.world;
  // The body is not removed here but queued; ChooseActors drains the queue at the start of its
  // step.
  if (PacketKey(packet.bytes) == WorldOpcode::DeleteObject) spawner.DeferRemoveVisible(world.lifecycle.LastObjectId());
  motion.ObserveMotionPresentation(packet);
  if (prefetch.ObserveAppearanceReceipt(world.lastAppearanceObjectId)) selection.Invalidate();
}

// Keeps the bodies, unlike Reset. Only the prefetch and the motion presentation start afresh.
void ActorFeatures::Pause() {
  RunStep("reset prefetch", [&] { prefetch.ResetAppearancePrefetch(); });
  RunStep("reset motion", [&] { motion.ResetMotionPresentation(); });
}

void ActorFeatures::Reset() {
  RunStep("remove bodies", [&] { RemoveEverybody(); });
  RunStep("end model loads", [&] { templates.ResetLoads(); });
  // Comes after the bodies are removed, because a mesh that is still worn would count as used and
  // stay.
  RunStep("drop merged meshes", [] { MergedMeshes::TrimUnused(); });
  state.localFacing.Reset();
  heights.Clear();
}

void ActorFeatures::RemoveEverybody() {
  prefetch.ResetAppearancePrefetch();
  selection.Reset();
  spawner.RemoveAll();
  attachments.ResetAttachments();
  // Comes last, when no removed body can still need its baked data.
  crowd.baker.ReleaseUnused();
}

void ActorFeatures::AnswerMemoryPressure() {
  templates.AnswerMemoryPressure();
  host.Lookup().TrimMobileResources();
  prefetch.ResetAppearancePrefetch();
}

// The world must already have a player, since the pointer is dereferenced. The camera anchor is
// placed after the spawn, so that the body already exists.
void ActorFeatures::SpawnPlayer(const std::string& modelId) {
  motion.ResetMotionPresentation();
  spawner.Spawn(*client.stores.world.Player(), modelId, ActorSpawner::Ground::Prepared);
  motion.PlaceCameraAnchor();
}

// ---- The frame

void ActorFeatures::BeginFrame() {
  RunStep("actor fades", [&] { fades.StepActorFades(); });
  // Starting from 0, the first frame trims at once. A trim at 12.3 s puts the next one in the
  // first frame from 13.3 s on; missed intervals are not made up.
  if (engine.frame.now >= nextTrim) {
    nextTrim = engine.frame.now + TrimSeconds;
    RunStep("template trimming", [&] { templates.TrimTemplateCache(); });
    if (templates.LoadsRunning() == 0) GlbReadBuffers::Clear();  // the loads that needed the buffers are done
  }
  state.lod.SetDetailedActorsLimit(GameGraphicsSettings::EffectiveAnimationDetail());
  LoadingSituation::Now().backlog = templates.Backlog();
  LoadingSituation::Now().entryScreen = client.preparingWorld;
  // BeginFrame also runs without a session, and then no skill clips are requested.
  if (const std::optional<ReleaseSource>& source = host.GameDelivery(); source && client.session)
    RunStep("skill clips", [&] { skillClips.RequestSkillClips(*source, host.configuration.Settings().network); });
}

void ActorFeatures::UpdateAttachments() {
  RunStep("mounts", [&] { attachments.UpdateAttachments(); });
}

void ActorFeatures::ChooseActors() {
  // Drains the removals first, so that the selection below does not work with actors the server
  // has deleted.
  RunStep("actor removals", [&] { spawner.DrainActorRemovals(); });
  MeasuredStep("Actors.Select", [&] { selection.SelectVisibleActors(); });
  RunStep("animation culling", [&] { clips.UpdateAnimationCulling(); });
  RunStep("appearance prefetch", [&] { prefetch.ScheduleAppearancePrefetch(); });
  MeasuredStep("Actors.ScheduleLoads", [&] { selection.ScheduleVisibleActorLoads(); });
}

void ActorFeatures::FaceTargets() {
  MeasuredStep("Actors.CombatFacing", [&] { motion.ApplyCombatFacing(); });
}

void ActorFeatures::ShadeGround() {
  RunStep("ground shade", [&] { shade.Lay(); });
}

void ActorFeatures::ReportDiagnostics() {
  const auto scope = GamePerformance::Measure("Diagnostics.Context");
  // The gait calibration is sampled even when tracing is off; only the two reports below depend on
  // it.
  templates.gaits.SampleCalibrationDiagnostics();
  if (!motion.TraceEnabled()) return;
  RunStep("motion trace", [&] { motion.ReportMotionDiagnostics(); });
  RunStep("actor trace", [&] { selection.ReportActorDiagnostics(); });
}

}  // namespace orvessa
