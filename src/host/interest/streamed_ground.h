#pragma once

#include <limits>
#include <optional>
#include <string>

#include "host/interest/owned_ground.h"
#include "host/regions/region_index.h"
#include "host/regions/stream_failures.h"

namespace orvessa {

// Finds the ground in the main region or in the neighbour that contains a position. It reads only resident chunks. See
// StreamedWorld for the functions without a comment.
class StreamedGround {
 public:
  StreamedGround(const StreamState& stream, const StreamWork& work, const StreamFailures& failures,
                 const RegionIndex& index)
      : stream(stream), work(work), failures(failures), index(index) {}

  std::optional<float> TryGround(Vec3 position);
  std::optional<Vec3> NetworkGroundReady(Vec3 position);
  std::optional<Vec3> TryPreparedNetworkGround(Vec3 position);
  std::optional<Vec3> TryWorldPoint(const Ray& ray, float maximum) const;

  // A real surface of this region.
  std::optional<float> TryOwnedNetworkGround(const LoadedRegion& region, Vec3 position);
  // Returns an actual surface or, when all chunks that could carry the position are loaded, the position's own height:
  // the server knows floors that the map does not have.
  std::optional<float> StepGround(const LoadedRegion& region, Vec3 position);

  std::string DescribeNetworkGround(Vec3 position);
  std::optional<std::string> TryDescribeUnavailableNetworkCoverage(Vec3 position) const;

 private:
  struct Column {
    bool settled = false;
    int resident = 0, required = 0;
  };

  bool Answers() const;
  const LoadedRegion* RegionAt(Vec3 position) const;
  static Column NetworkColumn(const LoadedRegion& region, Vec3 position);
  bool IsFloorlessColumn(const LoadedRegion& region, Vec3 position);

  const StreamState& stream;
  const StreamWork& work;
  const StreamFailures& failures;
  const RegionIndex& index;
  OwnedGround owned;
  int floorlessColumnAnswers = 0;
  double columnLogAt = -std::numeric_limits<double>::infinity();
};

}  // namespace orvessa
