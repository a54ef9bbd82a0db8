#pragma once

#include <functional>
#include <string>
#include <vector>

#include "host/interest/stream_floor.h"
#include "host/loading/chunk_files.h"
#include "runtime/task.h"

namespace orvessa {

// One pass over the budget that the main region and its neighbours share: plan, select, release, build. Its callers
// hold StreamWork::residencyGate.
class Residency final : public MainTasks {
 public:
  struct Pass {
    CancelToken token;
    std::function<void()> requireCurrent{};  // called after every wait; throws CancelledError when no longer wanted
    Vec3 center;
    RegionChunkStreamer::Progress primaryProgress{};  // may be empty
    std::vector<NetworkBudgetOwner> owners{};         // `owners` and `limits` are filled by the pass
    ResidencyLimits limits{};
  };

  struct Helpers {
    VisibilityFilter& visibility;
    StreamInterest& interest;
    const StreamFloor& floor;
    ChunkFiles& chunkFiles;
  };

  Residency(StreamState& stream, StreamWork& work, StreamFailures& failures, const Helpers& helpers)
      : stream(stream), work(work), failures(failures), with(helpers) {}
  ~Residency() { StopTasks(); }

  // While any floor is missing, loads only that, and throws if it fails. Otherwise each region also gets its circle or,
  // without a view, keeps its chunks; the main region gets `primaryNearby`, if given. Failures of these are only
  // reported.
  Task<> UpdateNetworkResidency(Pass pass, std::optional<ChunkIds> primaryNearby, RegionView view);
  // Loads the floor, including these chunks of the main region.
  Task<> LoadFloor(Pass pass, ChunkIds initial);

 private:
  using Offer = std::function<ChunkIds(const NetworkBudgetOwner&)>;

  std::vector<NetworkBudgetOwner> CaptureNetworkBudgetOwners() const;
  ChunkIds NeighbourFloor(const LoadedRegion& region) const;
  void RequireCurrent(const Pass& pass) const;
  void VerifyNetworkBudgetProtection(const Pass& pass) const;

  Task<bool> Run(Pass* pass, Offer optional);
  WorldResidencyBudgetPlan SelectNetworkResidency(const Pass& pass);
  Task<> ApplyNetworkBudgetPlans(Pass* pass, WorldResidencyBudgetPlan selected);
  Task<> Release(Pass* pass, const WorldResidencyBudgetPlan* selected);
  Task<> Build(const Pass* pass, const NetworkBudgetOwner* owner);
  void LogNetworkRelease(const Pass& pass, const std::string& job, ChunkIds going,
                         const WorldResidencyBudgetPlan& selected) const;

  StreamState& stream;
  StreamWork& work;
  StreamFailures& failures;
  const Helpers with;
  int hiddenLast = 0;
};

}  // namespace orvessa
