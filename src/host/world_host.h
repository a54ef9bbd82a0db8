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

// What an open world still lacks around the player.
struct WorldBacklog {
  int missingViewChunks = 0, missingCircleChunks = 0;
  int pendingTextureUploads = 0, reducedChunks = 0;
};

struct WorldPackProgress {
  std::int64_t readyBytes = 0, totalBytes = 0;  // the total is 0 until it is known
  std::string state, status;                    // for the player: what it does, and a whole line with its figures
};

struct CacheSweepProgress {
  int processed = 0, planned = 0;
};

// What a host does in the background, beside opening the world.
struct HostActivity {
  std::optional<WorldPackProgress> worldPackDownload;
  std::optional<CacheSweepProgress> cacheSweep;
  bool newerReleaseWaits = false;
};

class StreamedWorld;

// The content host, as those who enter a world see it. Positions are in the engine's space. Main thread.
class WorldHost {
 public:
  using PhaseSink = std::function<void(const std::string&)>;
  using FractionSink = std::function<void(float)>;

  // Whether the player stands. One who flies, swims or sails needs nothing under him.
  enum class Surface { Required, Optional };

  virtual ~WorldHost() = default;

  // False when all files are on the device from the start.
  virtual bool UsesGameDelivery() const = 0;
  // With game delivery only: fetches what the place and the model, if one is named, need.
  virtual Task<> EnsureNetworkFiles(Vec3 position, std::string model, CancelToken token, GameProgressSink progress) = 0;

  // Ends when the position has ground under it; WorldRegionUnavailableError when no map holds it. Either callback may
  // be empty, and neither is called after the end.
  virtual Task<> OpenNetworkWorld(Vec3 position, CancelToken token, PhaseSink progress, FractionSink completed,
                                  Surface surface = Surface::Required) = 0;
  virtual void CompleteNetworkWorldPreparation() = 0;
  virtual void CloseNetworkWorld() = 0;
  // Always the same one, open or not.
  virtual StreamedWorld& World() = 0;

  virtual const WorldBacklog& Backlog() const = 0;
  virtual const HostActivity& Activity() const = 0;
};

}  // namespace orvessa
