#include "engine/render/skin_pose.h"

#include <algorithm>

#include "engine/render/mesh.h"
#include "engine/scene/scene_object.h"

namespace engine {

Mat4 PlaceOfBone(const SkinnedRenderer& skin, const Mesh& mesh, std::size_t bone) {
  if (bone >= mesh.BindPoses().size()) return skin.Owner().LocalToWorld();
  const SceneObject* object = bone < skin.bones.size() ? skin.bones[bone].Get() : nullptr;
  return (object ? *object : skin.Owner()).LocalToWorld() * mesh.BindPoses()[bone];
}

// A vertex is a mean of the places to which its bones take it, so it lies in the box around all of those.
Bounds ReachBounds(const SkinnedRenderer& skin) {
  const Mesh& mesh = *skin.mesh;
  if (mesh.Reach().empty()) return mesh.bounds.Under(skin.Owner().LocalToWorld());
  BoundsOfPoints all;
  for (const auto& reach : mesh.Reach()) all.Add(reach.bounds.Under(PlaceOfBone(skin, mesh, reach.bone)));
  return all.Box();
}

void PosePoints(const SkinnedRenderer& skin, const MeshData& data, Vec3 origin, std::vector<Vec3>& points) {
  std::vector<Mat4> places(data.bindPoses.size() + 1);  // the last one is for vertices without a bone
  for (std::size_t bone = 0; bone < places.size(); ++bone) {
    places[bone] = PlaceOfBone(skin, *skin.mesh, bone);
    places[bone][3] -= Vec4(origin, 0);
  }
  data.Read(Attribute::Position, points);

  const int most = std::clamp(skin.weightsPerVertex, 1, PreparedMesh::WeightsPerVertex);
  for (std::size_t vertex = 0, first = 0; vertex < points.size(); ++vertex) {
    const int count = data.boneCounts.empty() ? 0 : data.boneCounts[vertex];
    const Vec4 point(points[vertex], 1);
    Vec4 blended(0);  // w sums the weights
    for (const BoneWeight& weight : std::span(data.weights).subspan(first, std::min(count, most)))
      blended += places[weight.bone] * point * weight.weight;
    points[vertex] = blended.w > 0 ? blended / blended.w : places.back() * point;
    first += count;
  }
}

}  // namespace engine
