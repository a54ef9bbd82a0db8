#pragma once

#include "host/host_state.h"
#include "host/regions/chunk_loader.h"
#include "host/regions/network_files.h"
#include "host/regions/network_world.h"
#include "host/regions/region_index.h"
#include "host/regions/region_loader.h"
#include "host/regions/region_packs.h"
#include "host/streamed_world.h"
#include "host/streaming/chunk_files.h"
#include "host/streaming/circle_preparation.h"
#include "host/streaming/neighbour_metadata.h"
#include "host/streaming/neighbour_requests.h"
#include "host/streaming/neighbour_windows.h"
#include "host/streaming/pack_neighbours.h"
#include "host/streaming/primary_window.h"
#include "host/streaming/region_crossing.h"
#include "host/streaming/residency.h"
#include "host/streaming/stream_coverage.h"
#include "host/streaming/stream_failures.h"
#include "host/streaming/stream_floor.h"
#include "host/streaming/stream_interest.h"
#include "host/streaming/stream_pump.h"
#include "host/streaming/stream_state.h"
#include "host/streaming/stream_status.h"
#include "host/streaming/stream_work.h"
#include "host/streaming/streamed_ground.h"
#include "host/streaming/visibility_filter.h"

namespace orvessa {

class ContentJobs;
class GeometryImport;

// The assembly of host/regions and host/streaming, whose features call each other through it. Main thread.
class HostWorld final : public StreamedWorld {
 public:
  HostWorld(Engine& engine, HostState& host, ContentJobs& jobs, GeometryImport& geometry, const FilePath& dataFolder);
  ~HostWorld() override;

  HostState& host;
  ContentJobs& jobs;
  GeometryImport& geometry;

  StreamState stream;
  StreamWork work{stream.engine.frame};
  StreamFailures failures{stream, work};

  // Regions.
  RegionIndex index{*this};
  NeighbourMetadata metadata{*this};
  ChunkLoader chunks{*this};
  RegionPacks packs;
  RegionLoader loader{*this};
  NetworkFiles files{*this};
  NetworkWorld network{*this};

  // Streaming.
  VisibilityFilter visibility;
  StreamInterest interest{*this};
  StreamedGround ground{*this};
  StreamFloor floor{*this};
  ChunkFiles chunkFiles{*this};
  Residency residency{*this};
  PrimaryWindow primary{*this};
  NeighbourWindows neighbours{*this};
  PackNeighbours packNeighbours{*this};
  NeighbourRequests requests{*this};
  RegionCrossing crossing{*this};
  StreamCoverage coverage{*this};
  CirclePreparation circle{*this};
  StreamStatus status{*this};
  StreamPump pump{*this};

  // ---- StreamedWorld
  std::optional<float> TryGround(Vec3 position) override { return ground.TryGround(position); }
  std::optional<Vec3> NetworkGroundReady(Vec3 position) override { return ground.NetworkGroundReady(position); }
  std::optional<Vec3> TryPreparedNetworkGround(Vec3 at) override { return ground.TryPreparedNetworkGround(at); }
  std::optional<Vec3> TryWorldPoint(const Ray& ray, float most) override { return ground.TryWorldPoint(ray, most); }
  bool NetworkWorldPointOwned(Vec3 point) const override { return !host.networkWorld || index.SameNetworkTile(point); }
  std::string DescribeNetworkGround(Vec3 position) override { return ground.DescribeNetworkGround(position); }
  std::optional<std::string> TryDescribeUnavailableNetworkCoverage(Vec3 position) const override {
    return ground.TryDescribeUnavailableNetworkCoverage(position);
  }

  void FollowNetworkPlayer(Vec3 position) override { network.FollowNetworkPlayer(position); }
  void RequestNetworkStreamCoverage(Vec3 from, Vec3 to) override { coverage.RequestNetworkStreamCoverage({from, to}); }
  void RetryNetworkStreamCoverage(Vec3 from, Vec3 to) override { coverage.RetryNetworkStreamCoverage({from, to}); }
  bool NetworkStreamPending() const override { return work.NetworkStreamPending(); }
  bool NetworkStreamFailed() const override { return failures.HasFailed(); }
  const std::string& NetworkStreamFailure() const override { return failures.Failure(); }

  bool NetworkRegionChanged(Vec3 position) const override { return network.NetworkRegionChanged(position); }
  bool TrySeamlessRegionCrossing(Vec3 position) override { return crossing.TrySeamlessRegionCrossing(position); }
  bool HoldRegionCrossing(Vec3 position) override { return crossing.HoldRegionCrossing(position); }
  bool CanKeepPublishedNetworkWorldVisible(Vec3 at) const override {
    return crossing.CanKeepPublishedNetworkWorldVisible(at);
  }
  bool TryReusePublishedNetworkWorld(Vec3 position) override {
    return crossing.TryReusePublishedNetworkWorld(position);
  }

  std::vector<SceneObject*> LoadedRoots() const override;

 private:
  std::vector<Subscription> watches;
};

}  // namespace orvessa
