#pragma once

#include <vector>

#include "actors/motion/actor_ground.h"

namespace orvessa {

// Cached heights of the ground by small cells, shared by actors so far away that the difference is not visible.
class GroundHeightCache {
 public:
  static constexpr float CellSize = 0.35f, HeightBand = 0.5f;
  static constexpr std::size_t MaximumEntries = 16384;

  explicit GroundHeightCache(ActorGround& ground) : ground(ground) {}

  static std::uint64_t Key(Vec3 position);
  // The absence of a floor is cached too.
  std::optional<float> TryGround(Vec3 logical, ActorGround::Version version);
  void Clear() { entries = {}; }

  ActorGround& ground;

 private:
  struct Entry {
    std::uint64_t cell = ~std::uint64_t(0);  // no key has the top bit
    ActorGround::Version version;
    std::optional<float> floor;
  };

  // Each cell has a fixed place and replaces the previous entry there, so that entering new cells allocates nothing.
  std::vector<Entry> entries;
};

}  // namespace orvessa
