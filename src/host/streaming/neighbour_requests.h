#pragma once

#include <set>
#include <string>

#include "host/interest/streamed_ground.h"
#include "host/loading/neighbour_regions.h"
#include "host/streaming/residency.h"
#include "runtime/task.h"

namespace orvessa {

// Opens and fills a neighbour when the player walks towards it or looks across the border. One preparation runs at a
// time, and walking has priority over the view.
class NeighbourRequests final : public MainTasks {
 public:
  // Metres ahead of the player at which a neighbour's floor is requested.
  static constexpr int AdjacentFloorLookAhead = 16;
  static constexpr float AdjacentFloorDrift = 40;  // metres after which a player no longer needs his request

  struct Helpers {
    const RegionIndex& index;
    const StreamInterest& interest;
    StreamedGround& ground;
    NeighbourMetadata& metadata;
    NeighbourRegions& neighbours;
    Residency& residency;
  };

  NeighbourRequests(StreamState& stream, StreamWork& work, StreamFailures& failures, const Helpers& helpers)
      : stream(stream), work(work), failures(failures), with(helpers) {}
  ~NeighbourRequests() { StopTasks(); }

  // Requests the ground for a step that ends outside the main region. With `lookAhead` the height of its end is only a
  // guess.
  void RequestNeighbour(CoverageStep step, bool lookAhead = false);
  // Requests the ground ahead of a step that stays inside the main region.
  void RequestAdjacentFloorAhead(CoverageStep step);
  // Returns whether it has started a load. Call only while no other work runs and the main region has its floor.
  bool TryPrefetchAdjacentView(const RegionFrustum& view);

 private:
  struct Preparation {
    CoverageStep step;
    std::string job;
    bool lookAhead = false;
    RegionView view{};  // set when the neighbour is needed only for the view
    CancelSource source{};
    SharedRegion created{};
  };

  void StepOutOfTheWorld(Vec3 to);
  bool PreparesFloorOf(const std::string& job) const;
  std::string ChooseViewNeighbour(Vec3 center);

  Task<> PrepareNeighbour(Preparation run);
  Task<> Prepare(Preparation* run);
  void RequireCurrent(const Preparation& run) const;
  void AcceptFloor(const Preparation& run, LoadedRegion& neighbour) const;
  void AcceptView(const Preparation& run, const SharedRegion& neighbour);
  void Fail(const Preparation& run, const std::exception& error);

  StreamState& stream;
  StreamWork& work;
  StreamFailures& failures;
  const Helpers with;
  double nextViewAt = 0;
  // Neighbours of which nothing is in reach, as seen from this place and with this radius.
  std::set<std::string> emptyJobs;
  std::pair<Vec3, double> emptyProbe{};
};

}  // namespace orvessa
