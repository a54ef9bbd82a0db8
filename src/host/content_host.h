#pragma once

#include <functional>
#include <memory>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "content/local/game_storage_paths.h"
#include "engine/math.h"
#include "host/delivery/content_jobs.h"
#include "host/delivery/delivery_startup.h"
#include "host/geometry/bank_geometry.h"
#include "host/host_configuration.h"
#include "host/host_state.h"
#include "host/local_content.h"
#include "host/models/appearance_preparation.h"
#include "host/models/model_files.h"
#include "host/models/model_lookup.h"
#include "host/world_host.h"
#include "runtime/task.h"
#include "world/world_tile.h"

namespace engine {
class Engine;
}

namespace orvessa {

class HostWorld;

// The content host: knows the available models and maps and the places of their files, and opens the world around the
// player. It never communicates with a game server. Main thread; its operations are cancelled when it is destroyed.
class ContentHost final : public WorldHost, public MainTasks {
 public:
  ContentHost(Engine& engine, const FilePath& dataFolder);
  ~ContentHost();

  HostConfiguration configuration;
  GameStoragePaths paths;

  // Call once. Reads the catalogs but loads no content. A failure is shown in the status line and written to the log.
  void Start();
  // Completes when the start-up is over, whether it succeeded or not.
  Task<> StartupEnded() const { return startup; }
  // In every frame.
  void Update();
  void SetStreamingPaused(bool paused);
  const HostState& State() const { return state; }
  Event<>& ContentBound() { return state.ContentBound; }

  // ---- For sign-in and entry. Local content is always ready.
  bool UsesGameDelivery() const override { return configuration.Settings().game.has_value(); }
  // Source of the game's releases, of the releases that accompany them and of the program's updates. None in local
  // content mode.
  const std::optional<ReleaseSource>& GameDelivery() const { return configuration.Settings().game; }
  bool GameContentReady() const { return !UsesGameDelivery() || NetworkContentReady(); }
  bool NetworkContentReady() const;
  bool GameContentBusy() const { return state.gameUpdateBusy; }
  bool GameContentCanRetry() const { return delivery.GameContentCanRetry(); }
  const std::string& GameContentNotice() const { return state.gameContentNotice; }
  const std::optional<GameUpdateProgress>& GameContentProgress() const { return state.gameContentProgress; }
  int GameContentRevision() const { return state.gameContentRevision; }
  // Does nothing unless GameContentCanRetry.
  Task<> RetryGameContentStartup();
  // Checks for newer releases, and schedules actions for the next start.
  DeliveryStartup& Delivery() { return delivery; }

  // ---- Models
  const ModelLookup& Lookup() const { return lookup; }
  bool HasNetworkModel(std::string_view job) const { return lookup.HasNetworkModel(std::string(job)); }
  GeometryImport& Geometry() { return geometry; }
  ModelFiles& Models() { return models; }
  AppearancePreparation& Appearances() { return appearances; }

  // ---- The world
  Task<> EnsureNetworkFiles(Vec3 position, std::string model, CancelToken token, GameProgressSink progress) override;
  Task<> OpenNetworkWorld(Vec3 position, CancelToken token, PhaseSink progress, FractionSink completed,
                          Surface surface = Surface::Required) override;
  void CompleteNetworkWorldPreparation() override { state.networkWorldPreparing = false; }
  void CloseNetworkWorld() override;
  StreamedWorld& World() override;
  // The complete world, for the viewer, the fog and the developers' tools.
  HostWorld& Streaming() { return *world; }
  const WorldBacklog& Backlog() const override { return state.backlog; }
  const HostActivity& Activity() const override { return state.activity; }

 private:
  Task<> RunStartup();

  // The features, each after those that it calls.
  HostState state;
  DeliveryStartup delivery;
  ContentJobs jobs{state};
  ModelLookup lookup{state};
  BankGeometry bank{state, jobs, paths.PersistentRoot()};
  GeometryImport geometry{state, jobs, bank, configuration.Settings(), paths.PersistentRoot()};
  ModelFiles models{state, jobs, bank, geometry, configuration.Settings()};
  AppearancePreparation appearances{state, lookup, bank, models};
  LocalContent local{state, configuration.Settings(), paths.PersistentRoot()};
  const std::unique_ptr<HostWorld> world;

  Task<> startup = Task<>::Done();
};

}  // namespace orvessa
