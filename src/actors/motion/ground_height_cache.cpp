/*
 * Looks a floor up in a hashed table with one slot per hash, and asks the ground itself only when
 * the slot holds another cell or version.
 */
#include "actors/motion/ground_height_cache.h"

#include <bit>
#include <cmath>

#include "measure/game_performance.h"

namespace orvessa {
namespace {

constexpr int CellBits = 21;
constexpr std::uint64_t Scatter = 0x9E3779B97F4A7C15;  // 2^64 divided by the golden ratio

std::uint64_t CellOf(float coordinate, float size) {
  const float cell = std::floor(coordinate / size);
  // Masking wraps negative cells, so -1 becomes 0x1FFFFF. NaN and huge values fail the comparison
  // and share cell 0.
  return std::abs(cell) < 0x1p31f ? std::uint64_t(std::int64_t(cell)) & ((1u << CellBits) - 1) : 0;
}

}  // namespace

std::uint64_t GroundHeightCache::Key(Vec3 position) {
  return CellOf(position.x, CellSize) << 2 * CellBits | CellOf(position.z, CellSize) << CellBits |
         CellOf(position.y, HeightBand);
}

std::optional<float> GroundHeightCache::TryGround(Vec3 logical, ActorGround::Version version) {
  if (entries.empty()) entries.resize(MaximumEntries);
  const std::uint64_t cell = Key(logical);
  // The product's top 14 bits choose one of 16384 slots.
  Entry& entry = entries[cell * Scatter >> (64 - std::countr_zero(MaximumEntries))];
  if (entry.cell == cell && entry.version == version)
    GamePerformance::Increment("Actors.SharedGroundHits");
  else
    entry = {cell, version, ground.TryGround(logical)};
  return entry.floor;
}

}  // namespace orvessa
