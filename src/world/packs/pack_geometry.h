#pragma once

#include <span>
#include <vector>

#include "engine/render/mesh.h"
#include "world/ground/world_surface_chunk.h"
#include "world/packs/region_pack_data.h"

// Preparation of a pack's meshes and ground on a worker. DataError for a number that is not finite.
namespace orvessa {

PreparedMesh FillRender(const RegionPackData& pack, const RegionPackData::MeshEntry& mesh);
GroundPart FillGround(const RegionPackData& pack, const RegionPackData::GroundEntry& part);
// Drops the triangles that have no area.
void CompactGround(std::span<const Vec3> vertices, std::vector<std::uint32_t>& indices);

}  // namespace orvessa
