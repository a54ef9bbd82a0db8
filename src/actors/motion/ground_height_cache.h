#pragma once

#include <vector>

#include "actors/motion/actor_ground.h"

namespace orvessa {

// Heights of the ground by small cells, shared by the actors who are too far away for anybody to see the difference.
class GroundHeightCache {
 public:
  static constexpr float CellSize = 0.35f, HeightBand = 0.5f;
  static constexpr std::size_t MaximumEntries = 16384;

  explicit GroundHeightCache(ActorGround& ground) : ground(ground) {}

  static std::uint64_t Key(Vec3 position);
  // That there is no floor is remembered too.
  std::optional<float> TryGround(Vec3 logical, ActorGround::Version version);
  void Clear() { entries = {}; }

  ActorGround& ground;

 private:
  struct Entry {
    std::uint64_t cell = ~std::uint64_t(0);  // no key has the top bit
    ActorGround::Version version;
    std::optional<float> floor;
  };

  // A cell has one place here and pushes out whoever had it, so walking into new cells allocates nothing.
  std::vector<Entry> entries;
};

}  // namespace orvessa
