/*
 * Holds what all renderers share and what mesh, skinned and line renderers do differently.
 * Enabling a renderer enters it into a list of the stage, and disabling it leaves that same list.
 * Each kind computes its own world bounds and clones itself, with CopyTo for the common settings.
 * Skinned renderers can also compute their pose on the CPU, either for tight bounds or as a plain
 * mesh.
 */
#include "engine/render/renderer.h"

#include <algorithm>

#include "engine/render/frame/stage.h"
#include "engine/render/mesh_memory.h"
#include "engine/render/skin_pose.h"
#include "engine/render/still_group.h"
#include "engine/scene/scene_object.h"

namespace engine {
namespace {

void Transform(MeshData& mesh, Attribute what, const std::vector<Mat4>& places) {
  if (mesh.Components(what) == 0) return;
  std::vector<Vec4> values;
  mesh.Read(what, values);
  for (std::size_t i = 0; i < values.size(); ++i) {
    const Vec3 value(values[i]);
    // Normals need the normal matrix to stay perpendicular under uneven scale. Tangents move as
    // plain directions, and their w is kept.
    const Vec3 moved = what == Attribute::Position ? MovePoint(places[i], value)
                       : what == Attribute::Normal ? Unit(NormalMatrix(places[i]) * value)
                                                   : Unit(MoveVector(places[i], value));
    values[i] = Vec4(moved, values[i].w);
  }
  if (mesh.Components(what) == 4)
    mesh.Write(what, values);
  else
    mesh.Write(what, std::vector<Vec3>(values.begin(), values.end()));
}

}  // namespace

// Starting at the current picture count makes WasSeen true until that count moves on.
Renderer::Renderer(Kind kind) : kind(kind), seenInPicture(Stage::Current().pictures) {}

void Renderer::Hide(std::uint32_t reasons, bool hidden) {
  // Reasons are independent: after hiding for 6 and showing for 2, bit 4 remains and the renderer
  // stays hidden.
  hiddenFor = hidden ? hiddenFor | reasons : hiddenFor & ~reasons;
}

bool Renderer::WasSeen() const { return seenInPicture >= Stage::Current().pictures; }

void Renderer::SetBlock(const Values& block, int slot) {
  if (slot < -1) throw ArgumentError("No such slot", "slot");
  const auto found = std::ranges::find(blocks, slot, &SlotBlock::slot);
  if (found == blocks.end()) {
    // Empty blocks are not stored, which keeps HasBlocks meaningful, and each slot has one entry
    // at most.
    if (!block.IsEmpty()) blocks.push_back({slot, block});
  } else if (block.IsEmpty()) {
    blocks.erase(found);
  } else {
    found->values = block;
  }
}

// Does not fall back to slot -1; the caller has to ask for that itself. The pointer leads into
// `blocks`, so a later SetBlock can invalidate it.
const Values* Renderer::Block(int slot) const {
  const auto found = std::ranges::find(blocks, slot, &SlotBlock::slot);
  return found == blocks.end() ? nullptr : &found->values;
}

void Renderer::OnEnable() { Enter(kind == Kind::Mesh ? StillGroup::ListsFor(Owner()) : Stage::Current().moving); }
void Renderer::OnDisable() { Stage::Leave(lists->renderers, *this); }

void Renderer::Enter(StageLists& into) {
  // Remembered so that OnDisable leaves the list that was entered, without choosing one again.
  lists = &into;
  into.changed = true;
  Stage::Enter(into.renderers, *this);
}

// List membership and the record of having been seen belong to one renderer and are not copied.
void Renderer::CopyTo(Renderer& copy) const {
  copy.materials = materials;
  copy.castsShadows = castsShadows;
  copy.receivesShadows = receivesShadows;
  copy.order = order;
  copy.hiddenFor = hiddenFor;
  copy.blocks = blocks;
}

Bounds MeshRenderer::WorldBounds() const {
  const Mesh* shown = mesh.Get();
  return (shown ? shown->bounds : Bounds{}).Under(Owner().LocalToWorld());
}

Component* MeshRenderer::CloneTo(SceneObject& target, const CloneMap&) const {
  auto& copy = target.Add<MeshRenderer>();
  CopyTo(copy);
  copy.mesh = mesh;
  return &copy;
}

Mat4 SkinnedRenderer::BoneMatrix(const Mesh& skinned, std::size_t bone) const {
  return PlaceOfBone(*this, skinned, bone);
}

Bounds SkinnedRenderer::WorldBounds() const {
  if (!boundsFollowPose) return localBounds.Under((rootBone ? *rootBone : Owner()).LocalToWorld());
  return mesh ? ReachBounds(*this) : Bounds{}.Under(Owner().LocalToWorld());
}

Bounds SkinnedRenderer::PosedBounds() const {
  const std::shared_ptr<const MeshData> data = mesh ? DataOf(*mesh) : nullptr;
  if (!data || data->boneCounts.empty()) return WorldBounds();
  std::vector<Vec3> points;
  PosePoints(*this, *data, {}, points);
  Vec3 low(INFINITY), high(-INFINITY);
  // The inverted start lets the first point set both corners. Corners at -1 and 3 give centre 1
  // and half size 2.
  for (const Vec3& point : points) {
    low = glm::min(low, point);
    high = glm::max(high, point);
  }
  return {(low + high) / 2.0f, (high - low) / 2.0f};
}

void SkinnedRenderer::Bake(MeshData& result, Baked space) const {
  // Only data the mesh itself keeps counts here; unlike PosedBounds, this does not ask a function
  // set with MakeDataWhenAsked.
  const MeshData* data = mesh ? mesh->Data() : nullptr;
  if (!data) throw InvalidOperationError("A mesh without data cannot be baked");
  // With an object scaled by 2, a point 2 m from its origin ends up at 1 in its own space, but at
  // 2 in metres, where the scale stays in the vertices.
  const Mat4 fromWorld = space == Baked::InOwnSpace ? Owner().WorldToLocal()
                                                    : glm::inverse(Place({Owner().Position(), Owner().Rotation()}));
  std::vector<Mat4> boneMatrices(data->bindPoses.size());
  for (std::size_t bone = 0; bone < boneMatrices.size(); ++bone)
    boneMatrices[bone] = fromWorld * BoneMatrix(*mesh, bone);

  // Vertices without weights keep this place and move rigidly with the object.
  std::vector<Mat4> places(data->vertexCount, fromWorld * Owner().LocalToWorld());
  std::size_t first = 0;
  // Weights lie packed one vertex after another, so `first` advances by the full count even when
  // fewer are used. With counts 4 and 2 and one weight per vertex, weights 0 and 4 are read.
  for (std::size_t vertex = 0; vertex < data->boneCounts.size(); first += data->boneCounts[vertex++]) {
    Mat4 blended(0);
    float sum = 0;
    for (const auto& weight :
         std::span(data->weights).subspan(first, std::min<int>(data->boneCounts[vertex], WeightCount()))) {
      blended += boneMatrices[weight.bone] * weight.weight;
      sum += weight.weight;
    }
    // Makes up for weights left out: of 0.6 and 0.4 with one weight in use, 0.6 / 0.6 lets the
    // first bone move the vertex fully.
    if (sum > 0) places[vertex] = blended / sum;
  }

  result = *data;
  // The pose is now in the vertices, so keeping the bone data would apply it twice.
  result.boneCounts.clear();
  result.weights.clear();
  result.bindPoses.clear();
  for (const Attribute what : {Attribute::Position, Attribute::Normal, Attribute::Tangent})
    Transform(result, what, places);
  result.FitBounds();
}

Component* SkinnedRenderer::CloneTo(SceneObject& target, const CloneMap& map) const {
  auto& copy = target.Add<SkinnedRenderer>();
  CopyTo(copy);
  copy.mesh = mesh;
  copy.bones = map(bones);
  copy.rootBone = map(rootBone);
  copy.boundsFollowPose = boundsFollowPose;
  copy.localBounds = localBounds;
  copy.weightsPerVertex = weightsPerVertex;
  return &copy;
}

Bounds LineRenderer::WorldBounds() const {
  BoundsOfPoints all;
  // The points are already in world space, so the object's own place plays no part. The closing
  // segment lies between two of them and adds nothing.
  for (const Vec3& point : points) all.Add(point);
  Bounds box = all.Box();
  box.Grow(std::max(startWidth, endWidth));  // a sharp corner stands out by twice the half width
  return box;
}

Component* LineRenderer::CloneTo(SceneObject& target, const CloneMap&) const {
  auto& copy = target.Add<LineRenderer>();
  CopyTo(copy);
  copy.points = points;
  copy.startWidth = startWidth;
  copy.endWidth = endWidth;
  copy.closed = closed;
  return &copy;
}

}  // namespace engine
