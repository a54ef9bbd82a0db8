#pragma once

#include <memory>
#include <optional>
#include <string>
#include <unordered_set>
#include <vector>

#include "host/interest/stream_interest.h"
#include "host/regions/stream_failures.h"
#include "runtime/task.h"

namespace orvessa {

// Downloads, while nothing else runs, the files of the chunks in a wide circle and along the way ahead, so that later
// passes find them on the device. It creates no scene objects.
class CirclePreparation final : public MainTasks {
 public:
  static constexpr int MaximumPreparationCandidates = 256, BatchSize = 8;
  static constexpr float Drift = 32;  // a run ends when the player is this far, in metres, from its centre

  CirclePreparation(const StreamState& stream, StreamWork& work, StreamFailures& failures,
                    const StreamInterest& interest)
      : stream(stream), work(work), failures(failures), interest(interest) {}
  ~CirclePreparation() { StopTasks(); }

  // Starts a run around the player, unless the last one was for the same place.
  void ScheduleCircularPreparation();
  // Ends the run when the player has moved away.
  void ObserveCircularPreparation(Vec3 position);
  void Forget();

 private:
  // Identifies what a run prepares.
  struct Key {
    std::vector<std::string> jobs;  // the main region's first
    Vec3 cell;
    int sector;
    bool operator==(const Key&) const = default;
  };
  struct Running {
    CancelSource source;
    Vec3 center;
    Vec2 direction;
  };
  struct Lane {
    std::shared_ptr<RegionPlanner> planner;
    ChunkIds candidates;
    std::size_t next = 0;
  };

  Task<> PrepareCircularFiles(Running run, Key key);
  Task<> PrepareLanes(std::vector<Lane> lanes, CancelToken token);
  ChunkIds NextBatch(Lane& lane, int atMost) const;

  const StreamState& stream;
  StreamWork& work;
  StreamFailures& failures;
  const StreamInterest& interest;
  std::optional<Running> running;
  std::optional<Key> completed;
  std::weak_ptr<ContentDeliverySession> session;  // session of the prepared files
  std::unordered_set<std::string> prepared;       // by NetworkChunkKey
  double retryAt = 0;
};

}  // namespace orvessa
