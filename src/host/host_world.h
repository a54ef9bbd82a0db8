#pragma once

#include "engine/engine.h"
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
#include "host/streaming/primary_window.h"
#include "host/streaming/region_crossing.h"
#include "host/streaming/residency.h"
#include "host/streaming/stream_coverage.h"
#include "host/streaming/stream_interest.h"
#include "host/streaming/stream_pump.h"
#include "host/streaming/stream_status.h"
#include "host/streaming/streamed_ground.h"
#include "host/streaming/visibility_filter.h"
#include "world/streaming/world_teardown.h"

namespace orvessa {

class ContentJobs;
class GeometryImport;

// The assembly of host/regions and host/streaming, whose features call each other through it. Main thread.
class HostWorld final : public StreamedWorld {
 public:
  HostWorld(Engine& engine, HostState& host, ContentJobs& jobs, GeometryImport& geometry, const FilePath& dataFolder);
  ~HostWorld() override;

  Engine& engine;
  HostState& host;
  ContentJobs& jobs;
  GeometryImport& geometry;

  const std::shared_ptr<WorldTeardown> teardown = std::make_shared<WorldTeardown>();
  RegionState regions;
  StreamState stream;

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
  StreamCoverage coverage{*this};
  ChunkFiles chunkFiles{*this};
  Residency residency{*this};
  PrimaryWindow primary{*this};
  NeighbourWindows neighbours{*this};
  NeighbourRequests requests{*this};
  RegionCrossing crossing{*this};
  CirclePreparation circle{*this};
  StreamStatus status{*this};
  StreamPump pump{*this};

  // ---- What nearly all of them ask
  double Now() const { return engine.frame.now; }
  const std::shared_ptr<ContentDeliverySession>& Session() const { return host.content.regions.session; }
  // The player's world is open, and its main region has a streamer.
  bool Streams() const { return host.networkWorld && regions.main && regions.main->streamer; }
  bool Opening() const { return host.regionLoading || host.networkWorldPreparing; }
  bool IsLive(const LoadedRegion& region) const { return !region.closed && region.root && region.session == Session(); }
  // The main one first.
  std::vector<SharedRegion> AllRegions() const;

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
  bool NetworkStreamPending() const override {
    return stream.PassPending() || stream.WalksIntoNeighbour() || files.IsPreparing();
  }
  bool NetworkStreamFailed() const override { return stream.failed; }
  const std::string& NetworkStreamFailure() const override { return stream.failure; }

  bool NetworkRegionChanged(Vec3 position) const override { return network.NetworkRegionChanged(position); }
  bool TrySeamlessRegionCrossing(Vec3 position) override { return crossing.TrySeamlessRegionCrossing(position); }
  bool HoldRegionCrossing(Vec3 position) override { return crossing.HoldRegionCrossing(position); }
  bool CanKeepPublishedNetworkWorldVisible(Vec3 at) const override {
    return primary.CanKeepPublishedNetworkWorldVisible(at);
  }
  bool TryReusePublishedNetworkWorld(Vec3 position) override { return primary.TryReusePublishedNetworkWorld(position); }

  std::vector<SceneObject*> LoadedRoots() const override;

 private:
  std::vector<Subscription> watches;
};

}  // namespace orvessa
