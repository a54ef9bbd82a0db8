#pragma once

#include <vector>

#include "engine/render/renderer.h"

// Where a skinned mesh is in the pose of this moment, in the world. The renderer must have a mesh.
namespace engine {

Mat4 PlaceOfBone(const SkinnedRenderer& skin, const Mesh& mesh, std::size_t bone);
// Around all that its bones can reach. It costs a box for each bone, and no vertex.
Bounds ReachBounds(const SkinnedRenderer& skin);
// Its vertices, counted from `origin`: far from the world's own origin they would lose their precision. `data` is the
// mesh's.
void PosePoints(const SkinnedRenderer& skin, const MeshData& data, Vec3 origin, std::vector<Vec3>& points);

}  // namespace engine
