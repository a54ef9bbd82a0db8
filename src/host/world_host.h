#pragma once

#include <cstdint>
#include <functional>
#include <optional>
#include <string>

#include "content/game_update_progress.h"
#include "engine/math.h"
#include "runtime/task.h"
#include "settings/base.h"

namespace orvessa {

// Missing parts of the open world around the player.
struct WorldBacklog {
  int missingViewChunks = 0, missingCircleChunks = 0;
  int pendingTextureUploads = 0, reducedChunks = 0;
};

struct WorldPackProgress {
  std::int64_t readyBytes = 0, totalBytes = 0;  // totalBytes is 0 until it is known
  std::string state, status;                    // for the player: the current step, and a whole line with its figures
};

struct CacheSweepProgress {
  int processed = 0, planned = 0;
};

// Background work of the host, apart from opening the world.
struct HostActivity {
  std::optional<WorldPackProgress> worldPackDownload;
  std::optional<CacheSweepProgress> cacheSweep;
  bool newerReleaseWaits = false;
};

class StreamedWorld;

// Interface of the content host for code that enters a world. Positions are in the engine's space. Main thread.
class WorldHost {
 public:
  using PhaseSink = std::function<void(const std::string&)>;
  using FractionSink = std::function<void(float)>;

  // Whether the player needs ground. Someone who flies, swims or sails does not.
  enum class Surface { Required, Optional };

  virtual ~WorldHost() = default;

  // False when all files are on the device from the start.
  virtual bool UsesGameDelivery() const = 0;
  // With game delivery only: downloads the files for the position and, if named, for the model.
  virtual Task<> EnsureNetworkFiles(Vec3 position, std::string model, CancelToken token, GameProgressSink progress) = 0;

  // Completes when there is ground at the position. WorldRegionUnavailableError when no map contains it. Either
  // callback may be empty, and neither is called after the task has ended.
  virtual Task<> OpenNetworkWorld(Vec3 position, CancelToken token, PhaseSink progress, FractionSink completed,
                                  Surface surface = Surface::Required) = 0;
  virtual void CompleteNetworkWorldPreparation() = 0;
  virtual void CloseNetworkWorld() = 0;
  // Returns the same object always, whether a world is open or not.
  virtual StreamedWorld& World() = 0;

  virtual const WorldBacklog& Backlog() const = 0;
  virtual const HostActivity& Activity() const = 0;
};

}  // namespace orvessa
