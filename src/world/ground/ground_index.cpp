/*
 * Finds the ground chunks near a position through a grid of cells over x and z. Add and Remove
 * keep the list of active chunks, and Sync, which runs before each query, moves chunks with a new
 * pose to the cells their bounds touch. Chunks that cannot be given cells go to one unbounded cell
 * that joins every answer. Each cell counts its changes, from which Stamp makes a value to
 * compare.
 */
#include "world/ground/ground_index.h"

#include <cmath>
#include <limits>

#include "measure/perf_flags.h"
#include "runtime/numbers.h"
#include "runtime/process_wide.h"

namespace orvessa {
namespace {

// z is cut to 32 unsigned bits, or the sign of a negative one would overwrite x: 1 and -1 give
// 0x1FFFFFFFF.
std::int64_t GroundCellKey(std::int64_t x, std::int64_t z) { return x << 32 | std::uint32_t(z); }

std::int64_t KeyAt(Vec3 position) {
  if (!std::isfinite(position.x) || !std::isfinite(position.z)) return std::numeric_limits<std::int64_t>::min();
  return GroundCellKey(GroundIndex::GroundCell(position.x), GroundIndex::GroundCell(position.z));
}

}  // namespace

GroundIndex& GroundIndex::Get() { return ProcessWide<GroundIndex>(); }

std::int32_t GroundIndex::GroundCell(float coordinate) {
  return TruncateTo<std::int32_t>(std::floor(coordinate / WorldSurfaceChunk::GroundCellSize));
}

template <class F>
void GroundIndex::ForCellsOf(const WorldSurfaceChunk& chunk, F visit) {
  // Revision 0 means that the chunk is in no cell.
  if (chunk.indexedRevision == 0) return;
  if (!chunk.cells) return visit(unbounded);
  for (std::int64_t x = chunk.cells->minX; x <= chunk.cells->maxX; ++x) {
    for (std::int64_t z = chunk.cells->minZ; z <= chunk.cells->maxZ; ++z) visit(cells[GroundCellKey(x, z)]);
  }
}

void GroundIndex::Add(WorldSurfaceChunk& chunk) {
  active.push_back(&chunk);
  ++revision;
}

void GroundIndex::Remove(WorldSurfaceChunk& chunk) {
  Lift(chunk);
  std::erase(active, &chunk);
  ++revision;
}

void GroundIndex::Touch(const WorldSurfaceChunk& chunk) {
  ForCellsOf(chunk, [](Cell& cell) { ++cell.changes; });
  ++revision;
}

void GroundIndex::Lift(WorldSurfaceChunk& chunk) {
  ForCellsOf(chunk, [&](Cell& cell) {
    std::erase(cell.chunks, &chunk);
    ++cell.changes;
  });
  chunk.indexedRevision = 0;
}

// A move within the same cells also counts as a change, since the heights there are different.
void GroundIndex::Place(WorldSurfaceChunk& chunk) {
  const WorldGroundBounds& bounds = chunk.FollowAnchor();
  if (chunk.indexedRevision == chunk.poseRevision) return;
  // Must come before the new range is stored, since it finds the old cells through the old one.
  Lift(chunk);
  const WorldSurfaceChunk::Cells range{GroundCell(bounds.min.x), GroundCell(bounds.min.z), GroundCell(bounds.max.x),
                                       GroundCell(bounds.max.z)};
  // Counted as double, so huge ranges cannot overflow: x from 0 to 2 and z from 0 to 1 make 6.
  const double count = (double(range.maxX) - range.minX + 1) * (double(range.maxZ) - range.minZ + 1);
  chunk.cells = bounds.usable && count >= 1 && count <= MostCells ? std::optional(range) : std::nullopt;
  chunk.indexedRevision = chunk.poseRevision;
  ForCellsOf(chunk, [&](Cell& cell) {
    cell.chunks.push_back(&chunk);
    ++cell.changes;
  });
}

// Anchors hardly ever move: while no chunk comes or goes, a frame looks at a share of them only.
void GroundIndex::Sync() {
  const bool changed = std::exchange(syncedRevision, revision) != revision;
  if (std::exchange(syncedFrame, MainThread::Frame()) == MainThread::Frame() && !changed) return;
  if (changed || !PerfFlags::rollingGroundSync) {
    for (WorldSurfaceChunk* chunk : active) Place(*chunk);
    return;
  }
  // The share is rounded up, and the cursor goes on where the last frame stopped. With no active
  // chunks the loop ends before the modulo.
  for (std::size_t done = 0; done * RollingSyncFrames < active.size(); ++done) Place(*active[cursor++ % active.size()]);
}

const GroundIndex::Cell* GroundIndex::CellAt(Vec3 position) const {
  const auto found = cells.find(KeyAt(position));
  return found == cells.end() ? nullptr : &found->second;
}

GroundCellStamp GroundIndex::Stamp(Vec3 position) {
  Sync();
  const Cell* cell = CellAt(position);
  // The unbounded count fills the upper half, since a change there concerns every position.
  return {KeyAt(position), std::uint64_t{unbounded.changes} << 32 | (cell ? cell->changes : 0)};
}

WorldSurfaceChunk::List GroundIndex::Candidates(Vec3 position, float radius, bool groundWindow) {
  Sync();
  candidates.clear();
  if (const Cell* cell = CellAt(position)) {
    for (WorldSurfaceChunk* chunk : cell->chunks) {
      const WorldGroundBounds& bounds = chunk->worldBounds;
      if (!PerfFlags::groundPrefilter ||
          (groundWindow ? bounds.MayContainNear(position, radius) : bounds.MayLieUnder(position, radius)))
        candidates.push_back(chunk);
    }
  }
  // Unbounded chunks are added without the prefilter.
  candidates.insert(candidates.end(), unbounded.chunks.begin(), unbounded.chunks.end());
  return candidates;
}

}  // namespace orvessa
