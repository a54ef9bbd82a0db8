#pragma once

#include <vector>

#include "engine/render/renderer.h"

// The world positions of a skinned mesh in its current pose. The renderer must have a mesh.
namespace engine {

Mat4 PlaceOfBone(const SkinnedRenderer& skin, const Mesh& mesh, std::size_t bone);
// Bounds of everything that the bones can reach. Costs a box for each bone, but visits no vertex.
Bounds ReachBounds(const SkinnedRenderer& skin);
// Computes the posed vertices relative to `origin`: far from the world's origin they would lose their precision. `data`
// is that of the mesh.
void PosePoints(const SkinnedRenderer& skin, const MeshData& data, Vec3 origin, std::vector<Vec3>& points);

}  // namespace engine
