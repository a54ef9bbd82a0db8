#pragma once

#include <optional>
#include <string>

#include "host/loading/chunk_loader.h"
#include "host/regions/neighbour_metadata.h"

namespace orvessa {

// Keeps neighbouring regions loaded, so that the player can look and walk across a border: up to eight that are
// streamed in chunks, and up to eight packs.
class NeighbourRegions {
 public:
  static constexpr std::size_t MaximumStreamedNeighbours = 8, MaximumAdjacentPacks = 8;
  static constexpr double ViewHysteresis = 128;  // metres beyond the view at which one is closed
  static constexpr double PackKeepTiles = 1.5;   // packs are expensive to build, and stay longer

  struct Helpers {
    const RegionIndex& index;
    StreamInterest& interest;
    NeighbourMetadata& metadata;
    CirclePreparation& circle;
    ChunkLoader& chunks;
  };

  NeighbourRegions(StreamState& stream, StreamWork& work, const Helpers& helpers)
      : stream(stream), work(work), with(helpers) {}

  // Both return whether there is room for another region that is streamed in chunks; MakeAdjacentNetworkSlot closes the
  // farthest one if necessary. A `mandatory` region may replace even a nearer one.
  bool CanPrepareAdjacentNetworkSlot(const std::string& job, Vec3 position) const;
  bool MakeAdjacentNetworkSlot(const std::string& job, Vec3 position, bool mandatory);
  SharedRegion Create(std::shared_ptr<RegionPlanner> planner);
  void Remove(const SharedRegion& neighbour);

  // Closes all neighbours.
  void RemoveAll();
  // Closes all neighbours except those that the player stands in or is about to enter.
  void DropOptional();
  // Updates the player's position, and closes neighbours that are out of reach.
  void RecordNetworkStreamPosition(Vec3 position);
  // Called when the player leaves the world. Also discards what was prepared for him.
  void ForgetPlayer();

 private:
  bool AdjacentOwnsActualPoint(const LoadedRegion& neighbour) const;
  double AdjacentJobRange(const std::string& job, Vec3 center) const;
  double PackGap(const std::string& job, Vec3 position) const;
  bool HasSlot(const std::string& job) const;
  SharedRegion Victim(const std::string& newcomer, Vec3 position, bool mandatory) const;
  bool InReach(const LoadedRegion& neighbour, Vec3 position) const;
  void Prune(Vec3 position);
  void DropFarPacks(Vec3 position);

  StreamState& stream;
  StreamWork& work;
  const Helpers with;
  double nextPrune = 0;
};

}  // namespace orvessa
