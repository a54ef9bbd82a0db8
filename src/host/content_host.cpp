/*
 * Joins the parts of the content host and passes calls on to them. Start chooses between game
 * delivery and local content and launches the start-up task; model and world operations then work
 * on the shared state that it fills. Update drives the world once per frame, and OpenNetworkWorld
 * waits for the start-up before it asks the world to open.
 */
#include "host/content_host.h"

#include <utility>

#include "content/delivery/content_delivery_session.h"
#include "content/local/packed_asset_reader.h"
#include "engine/device/device.h"
#include "engine/engine.h"
#include "engine/resources.h"
#include "host/host_world.h"
#include "measure/game_performance.h"
#include "protocol/localization.h"
#include "runtime/log.h"

namespace orvessa {
namespace {

std::string FolderOf(const std::string& address) {
  const std::optional<Uri> uri = Uri::Parse(address);
  const std::optional<FilePath> folder = uri ? uri->File() : std::nullopt;
  return folder ? folder->string() : address;
}

}  // namespace

ContentHost::ContentHost(Engine& engine, const FilePath& dataFolder)
    : configuration(FolderOf(engine.resources.PackagedRoot())),
      paths(dataFolder),
      delivery(state, configuration.Settings(), paths, engine.device.facts),
      world(std::make_unique<HostWorld>(engine, state, jobs, geometry, paths.PersistentRoot())) {
  // These two hooks lead back to the world, which is built after local and appearances and so
  // cannot be handed to their constructors.
  local.loadWorldLocations = [this] { return world->index.LoadWorldLocations(); };
  appearances.underMemoryPressure = [this] { return world->interest.UnderMemoryPressure(); };
  state.status = L::T("Загрузка ресурсов…");
}

// Running work is stopped and cancelled before the packed reader closes, and while all members
// still exist.
ContentHost::~ContentHost() {
  StopTasks();
  state.lifetime.Cancel();
  PackedAssetReader::Close();
}

void ContentHost::Start() {
  if (std::exchange(configuration.started, true)) throw InvalidOperationError("The content host has started already");
  state.contentRoot = local.PackagedRoot(configuration.Settings().contentDirectory);
  state.usesGameDelivery = UsesGameDelivery();
  startup = RunStartup();
}

// A retry runs the delivery's own task and not RunStartup, so the error handling below does not
// cover it. Without a retry the present task is returned.
Task<> ContentHost::RetryGameContentStartup() {
  if (GameContentCanRetry()) startup = delivery.RetryGameContentStartup();
  return startup;
}

Task<> ContentHost::RunStartup() {
  try {
    // Lives across the wait and ends before a catch block runs, so the failure text is written
    // after the operation is over.
    const HostOperation operation(state);
    co_await (UsesGameDelivery() ? delivery.Start() : local.Open());
  } catch (const CancelledError&) {
    // Cancelled by the player, or because the host is ending.
  } catch (const std::exception& error) {
    state.status = Concat(L::T("Не удалось открыть ресурс: "), error.what());
    if (UsesGameDelivery()) SetGameContentNotice(state, state.status);
    LogException("[Content] The start-up failed", error);
  }
}

// Can turn false again after the start-up, as it does while a model or a region is loading.
bool ContentHost::NetworkContentReady() const {
  return state.metadataReady && !state.content.models.jobs.empty() && !state.content.regions.jobs.empty() &&
         !state.modelLoading && !state.regionLoading;
}

// ---- The world

void ContentHost::Update() {
  world->status.ObserveFrame();
  world->pump.Update();
  // The cache figures below are gathered only during a recording.
  if (!GamePerformance::IsRecording()) return;
  GamePerformance::Counter("world.bank_binding_cache_entries", bank.KnownBindings().Count());
  GamePerformance::Counter("world.bank_binding_cache_bytes", bank.KnownBindings().RetainedBytes());
}

void ContentHost::SetStreamingPaused(bool paused) { world->pump.SetStreamingPaused(paused); }

Task<> ContentHost::EnsureNetworkFiles(Vec3 position, std::string model, CancelToken token, GameProgressSink progress) {
  return world->files.EnsureNetworkFiles(position, std::move(model), std::move(token), std::move(progress));
}

Task<> ContentHost::OpenNetworkWorld(Vec3 position, CancelToken token, PhaseSink progress, FractionSink completed,
                                     Surface surface) {
  // RunStartup swallows its errors, so getting past this line means that the start-up is over, not
  // that it succeeded.
  co_await startup.Until(token);
  co_await world->network.OpenNetworkWorld(position, token, progress, completed, surface);
}

void ContentHost::CloseNetworkWorld() { world->network.CloseNetworkWorld(); }

StreamedWorld& ContentHost::World() { return *world; }

}  // namespace orvessa
