/*
 * Builds the features of world streaming around one shared state and answers the StreamedWorld
 * interface by passing each call to the feature concerned. Features get references to earlier
 * ones, so the order of declaration is the order of dependence. The player's position enters
 * through `network`, requests for coverage through `pump`, and ground queries through `ground`.
 * What is running is kept in `work`, and what failed in `failures`.
 */
#pragma once

#include "host/streamed_world.h"
#include "host/streaming/network_files.h"
#include "host/streaming/network_world.h"
#include "host/streaming/stream_pump.h"
#include "host/streaming/stream_status.h"

namespace orvessa {

// Declarations are enough, because this header only passes these two on by reference.
class ContentJobs;
class GeometryImport;

// The assembly of the folders below. Each feature knows only some of those before it. Main thread.
class HostWorld final : public StreamedWorld {
 public:
  // `host`, `jobs` and `geometry` are kept as references and must outlive this object; the
  // destructor still writes to `jobs`.
  HostWorld(Engine& engine, HostState& host, ContentJobs& jobs, GeometryImport& geometry, const FilePath& dataFolder);
  ~HostWorld() override;

  HostState& host;
  ContentJobs& jobs;
  GeometryImport& geometry;

  // host/regions: loaded regions, running work and failures; an index of all regions.
  StreamState stream;
  // Reads `stream` while it is being constructed, so `stream` must stay declared above it. Moving
  // a member above one that it uses would hand it an object that does not exist yet.
  StreamWork work{stream.engine.frame};
  StreamFailures failures{stream, work};
  RegionIndex index{stream, work, jobs};
  NeighbourMetadata metadata{stream, index};

  // host/interest: the chunks that the player sees, and those that he stands on.
  VisibilityFilter visibility;
  // Needs `visibility`, which the constructor sets up, as it does `stream` and `packs`; the other
  // features are complete with the initializers here.
  StreamInterest interest{stream, work, visibility};
  StreamedGround ground{stream, work, failures, index};
  StreamFloor floor{stream, index};

  // host/loading: loads and releases files, chunks and regions.
  CirclePreparation circle{stream, work, failures, interest};
  ChunkFiles chunkFiles{stream, circle};
  ChunkLoader chunks{stream, interest, floor, chunkFiles, geometry};
  RegionPacks packs;
  RegionLoader loader{stream, work, {index, metadata, packs, chunks, geometry}};
  NeighbourRegions neighbours{stream, work, {index, interest, metadata, circle, chunks}};

  // host/streaming: chooses the next loads, and lets the player enter, cross borders and leave.
  Residency residency{stream, work, failures, {visibility, interest, floor, chunkFiles}};
  MainRegionPasses primary{stream, work, failures, residency};
  PackNeighbours packNeighbours{stream, index, metadata, packs, neighbours};
  NeighbourRequests requests{stream, work, failures, {index, interest, ground, metadata, neighbours, residency}};
  // Stands after `primary` and `requests`, which it is given.
  StreamPump pump{stream, work, failures, {index, interest, floor, circle, neighbours, primary, requests}};
  RegionCrossing crossing{stream, work, failures, {index, interest, ground, neighbours, packNeighbours}};
  NetworkFiles files{stream, work, index, metadata, jobs};
  // Declared after the loader and the crossing that it uses, so it is also destroyed before them.
  NetworkWorld network{stream,
                       work,
                       failures,
                       {index, interest, neighbours, packNeighbours, primary, loader, crossing, RegionUnloading}};
  StreamStatus status{stream, work, failures, interest, metadata, geometry};

  // ---- StreamedWorld
  std::optional<float> TryGround(Vec3 position) override { return ground.TryGround(position); }
  std::optional<Vec3> NetworkGroundReady(Vec3 position) override { return ground.NetworkGroundReady(position); }
  std::optional<Vec3> TryPreparedNetworkGround(Vec3 at) override { return ground.TryPreparedNetworkGround(at); }
  std::optional<Vec3> TryWorldPoint(const Ray& ray, float most) override { return ground.TryWorldPoint(ray, most); }
  // Outside the network world every point counts as owned; inside it, the index decides by tile.
  bool NetworkWorldPointOwned(Vec3 point) const override { return !host.networkWorld || index.SameNetworkTile(point); }
  std::string DescribeNetworkGround(Vec3 position) override { return ground.DescribeNetworkGround(position); }
  std::optional<std::string> TryDescribeUnavailableNetworkCoverage(Vec3 position) const override {
    return ground.TryDescribeUnavailableNetworkCoverage(position);
  }

  void FollowNetworkPlayer(Vec3 position) override { network.FollowNetworkPlayer(position); }
  void RequestNetworkStreamCoverage(Vec3 from, Vec3 to) override { pump.RequestNetworkStreamCoverage({from, to}); }
  void RetryNetworkStreamCoverage(Vec3 from, Vec3 to) override { pump.RetryNetworkStreamCoverage({from, to}); }
  // Pending work and failure come from different objects, so one does not rule out the other.
  bool NetworkStreamPending() const override { return work.NetworkStreamPending(); }
  bool NetworkStreamFailed() const override { return failures.HasFailed(); }
  // A reference into `failures`: copy the text to keep it beyond this object or a later change.
  const std::string& NetworkStreamFailure() const override { return failures.Failure(); }

  // A const question, unlike the attempt to cross and the hold below, which may change the state
  // of the crossing.
  bool NetworkRegionChanged(Vec3 position) const override { return crossing.NetworkRegionChanged(position); }
  bool TrySeamlessRegionCrossing(Vec3 position) override { return crossing.TrySeamlessRegionCrossing(position); }
  bool HoldRegionCrossing(Vec3 position) override { return crossing.HoldRegionCrossing(position); }
  bool CanKeepPublishedNetworkWorldVisible(Vec3 at) const override {
    return crossing.CanKeepPublishedNetworkWorldVisible(at);
  }
  bool TryReusePublishedNetworkWorld(Vec3 position) override {
    return crossing.TryReusePublishedNetworkWorld(position);
  }

  // The pointers do not own: they hold only as long as the regions keep their roots.
  std::vector<SceneObject*> LoadedRoots() const override;

 private:
  // Must stay the last member, so that it is destroyed first: the callbacks capture `this` and use
  // the pump, the network and the index.
  std::vector<Subscription> watches;
};

}  // namespace orvessa
