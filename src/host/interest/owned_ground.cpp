/*
 * Finds the height of the ground at a position, counting only surface chunks under a given root.
 * Floor answers from a memo where it can; otherwise it takes the nearest floor at the position
 * itself and, if that is missing or too far down, probes two rings around it. This bridges narrow
 * gaps between surfaces. Carrier and Column query the chunks directly, without memo or rings.
 */
#include "host/interest/owned_ground.h"

#include "measure/perf_flags.h"
#include "measure/performance_scopes.h"
#include "runtime/numbers.h"
#include "world/engine_position.h"

namespace orvessa {
namespace {

constexpr std::array FootprintRadii{0.12f, 0.2f};
// Puts the diagonal probes on the same circle as the others: 2 × 0.7071² is about 1.
constexpr float Diagonal = 0.7071f;
constexpr float FootprintRing[][2] = {{1, 0},
                                      {-1, 0},
                                      {0, 1},
                                      {0, -1},
                                      {Diagonal, Diagonal},
                                      {-Diagonal, Diagonal},
                                      {Diagonal, -Diagonal},
                                      {-Diagonal, -Diagonal}};
// The ray starts 0.6 above the position, so a depth of 400 ends 399.4 below it.
constexpr float ColumnAbove = 0.6f, ColumnDepth = 400;

struct Nearest {
  std::optional<float> floor;
  const WorldSurfaceChunk* chunk = nullptr;
};

// Nearest by height, above or below: at y = 10, floors at 9.5 and 10.3 give 10.3. On a tie the
// earlier chunk stays.
Nearest NearestAmong(WorldSurfaceChunk::List chunks, const SceneObject& root, Vec3 position) {
  Nearest nearest;
  for (WorldSurfaceChunk* chunk : chunks) {
    if (!chunk->MayGroundIntersect(position) || !chunk->Owner().IsUnder(root)) continue;
    const std::optional<Hit> hit = chunk->GroundRaycast(position);
    if (hit && (!nearest.floor || std::abs(hit->point.y - position.y) < std::abs(*nearest.floor - position.y)))
      nearest = {hit->point.y, chunk};
  }
  return nearest;
}

Nearest NearestOwned(const SceneObject& root, Vec3 position) {
  return NearestAmong(WorldSurfaceChunk::GroundCandidates(position, true), root, position);
}

std::int32_t Centimetres(float metres) { return TruncateTo<std::int32_t>(RoundEven(metres * ServerUnitsInMetre)); }

}  // namespace

std::size_t OwnedGround::KeyHash::operator()(const Key& key) const {
  std::size_t hash = key.root;
  // The cast keeps a negative part from being sign-extended: -1 adds 4294967295.
  for (const std::int32_t part : key.centimetres) hash = hash * 1'000'003 + std::uint32_t(part);
  return hash;
}

std::optional<float> OwnedGround::Floor(const SceneObject& root, Vec3 position) {
  const auto scope = GamePerformance::Measure(PerformanceScopes::OwnedGroundQuery);
  // Must come before the key, since NaN or infinity has no integer form.
  if (!IsFinite(position)) return {};
  if (!PerfFlags::groundMemo) return FloorUncached(root, position);
  const Key key{root.Id(), {Centimetres(position.x), Centimetres(position.y), Centimetres(position.z)}};
  const GroundCellStamp stamp = WorldSurfaceChunk::GroundStamp(position);
  // An entry with another stamp counts as a miss and is overwritten below.
  if (const auto known = memo.find(key); known != memo.end() && known->second.stamp == stamp) {
    GamePerformance::Increment("World.Ground.MemoHit");
    return known->second.floor;
  }
  if (memo.size() >= OwnedGroundMemoLimit) memo.clear();
  // An empty result is stored too. Positions that round to the same key share the floor found for
  // the first of them.
  return (memo[key] = {stamp, FloorUncached(root, position)}).floor;
}

std::optional<float> OwnedGround::FloorUncached(const SceneObject& root, Vec3 position) {
  const std::optional<float> floor = NearestOwned(root, position).floor;
  // Rejects only a floor too far below; one above the position passes.
  if (floor && *floor >= position.y - FootprintDrop) return floor;
  const std::optional<float> beside = FootprintFloor(root, position);
  // Without a floor beside it, the low one is still the answer.
  if (!beside) return floor;
  GamePerformance::Increment("World.Ground.FootprintBridged");
  return beside;
}

std::optional<float> OwnedGround::FootprintFloor(const SceneObject& root, Vec3 position) {
  const auto inOneCell =
      PerfFlags::ringOnce ? WorldSurfaceChunk::GroundCandidatesNear(position, FootprintRadii.back()) : std::nullopt;
  if (inOneCell && inOneCell->empty()) return {};

  std::optional<float> found;
  // Starting at the limit also refuses floors that are that far away or farther, up or down.
  float best = FootprintDrop;
  for (const float radius : FootprintRadii) {
    for (const auto& [x, z] : FootprintRing) {
      const Vec3 probe = position + Vec3(x, 0, z) * radius;
      const std::optional<float> floor =
          (inOneCell ? NearestAmong(*inOneCell, root, probe) : NearestOwned(root, probe)).floor;
      if (!floor || std::abs(*floor - position.y) >= best) continue;
      found = floor;
      best = std::abs(*floor - position.y);
      // Close enough to spare the rest of the 16 probes.
      if (best <= FootprintExact) return found;
    }
    // A find on the inner ring wins, even if the outer one might be closer in height.
    if (found) break;
  }
  return found;
}

// Where Floor bridges a gap, this can still give null or the owner of a lower chunk.
const SceneObject* OwnedGround::Carrier(const SceneObject& root, Vec3 position) {
  const WorldSurfaceChunk* chunk = NearestOwned(root, position).chunk;
  return chunk ? &chunk->Owner() : nullptr;
}

// Takes the highest hit, where Floor takes the nearest.
std::optional<float> OwnedGround::Column(const SceneObject& root, Vec3 position) {
  const Ray down{position + Vec3(0, ColumnAbove, 0), {0, -1, 0}};
  std::optional<float> highest;
  for (WorldSurfaceChunk* chunk : WorldSurfaceChunk::GroundCandidates(position, false)) {
    const std::optional<Hit> hit = chunk->Owner().IsUnder(root) ? chunk->Raycast(down, ColumnDepth) : std::nullopt;
    if (hit && (!highest || hit->point.y > *highest)) highest = hit->point.y;
  }
  return highest;
}

}  // namespace orvessa
