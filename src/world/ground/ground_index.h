#pragma once

#include <unordered_map>
#include <vector>

#include "engine/collision/collision_world.h"
#include "world/ground/world_surface_chunk.h"

namespace orvessa {

// Index of the chunks that have ground in each cell of the plane. Process-wide; other classes query it through
// WorldSurfaceChunk.
class GroundIndex {
 public:
  static constexpr int RollingSyncFrames = 16, MostCells = 4096;

  struct Queries {
    std::int64_t raycasts = 0, boundsRejected = 0, partRaycasts = 0, worldBoundsChecks = 0, worldBoundsRejected = 0;
  };

  static GroundIndex& Get();
  static std::int32_t GroundCell(float coordinate);

  void Add(WorldSurfaceChunk& chunk);
  void Remove(WorldSurfaceChunk& chunk);
  // Invalidates what has been remembered about the chunk's cells.
  void Touch(const WorldSurfaceChunk& chunk);

  GroundCellStamp Stamp(Vec3 position);
  WorldSurfaceChunk::List Candidates(Vec3 position, float radius, bool groundWindow);

  std::vector<WorldSurfaceChunk*> active;
  std::uint32_t revision = 0;
  CollisionWorld bodies;
  Queries queries;

 private:
  struct Cell {
    std::vector<WorldSurfaceChunk*> chunks;
    std::uint32_t changes = 0;
  };

  template <class F>
  void ForCellsOf(const WorldSurfaceChunk& chunk, F visit);
  const Cell* CellAt(Vec3 position) const;
  void Sync();
  void Place(WorldSurfaceChunk& chunk);
  void Lift(WorldSurfaceChunk& chunk);

  std::unordered_map<std::int64_t, Cell> cells;  // empty cells stay, for their count of changes
  Cell unbounded;
  std::vector<WorldSurfaceChunk*> candidates;
  std::uint32_t syncedRevision = 0;
  int syncedFrame = -1;
  std::size_t cursor = 0;
};

}  // namespace orvessa
