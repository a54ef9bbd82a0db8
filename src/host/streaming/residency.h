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
    std::function<void()> requireCurrent{};  // after every wait: a CancelledError when the caller has lost interest
    Vec3 center;
    RegionChunkStreamer::Progress primaryProgress{};  // may be empty
    std::vector<NetworkBudgetOwner> owners{};         // the pass fills these two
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

  // While any floor is missing, that is all it loads, and its failure is thrown. Otherwise each region also gets its
  // circle, or without a view keeps what it has; the main one gets `primaryNearby`, if that is given. What goes wrong
  // there is reported and returned as a text.
  Task<std::string> UpdateNetworkResidency(Pass pass, std::optional<ChunkIds> primaryNearby, RegionView view);
  // The floor, with these chunks of the main region as part of it.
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
