#pragma once

#include <algorithm>
#include <cstdint>
#include <vector>

#include "engine/render/material.h"
#include "engine/render/mesh.h"
#include "engine/scene/component.h"

namespace engine {

struct StageLists;

class Renderer : public Component {
 public:
  // `reasons` are bits defined by client code. The renderer is drawn while none of them is set.
  void Hide(std::uint32_t reasons, bool hidden);
  std::uint32_t HiddenFor() const { return hiddenFor; }
  virtual Bounds WorldBounds() const = 0;
  bool WasSeen() const;  // by any camera in the last picture; true until there was one

  // Sets the values of a slot, or with slot -1 those of all slots without a block of their own; the two are not merged.
  // An empty block removes it.
  void SetBlock(const Values& block, int slot = -1);
  const Values* Block(int slot = -1) const;
  bool HasBlocks() const { return !blocks.empty(); }

  void OnEnable() final;
  void OnDisable() final;

  std::vector<Ref<Material>> materials;  // slot i draws part i of the mesh; one without a live material draws nothing
  bool castsShadows = true, receivesShadows = true;
  int order = 0;  // lower first within a queue

 protected:
  enum class Kind : std::uint8_t { Mesh, Skinned, Line };
  explicit Renderer(Kind kind);
  void CopyTo(Renderer& copy) const;

 private:
  friend class SceneList;
  friend class Stage;
  friend class StillGroup;
  struct SlotBlock {
    int slot;
    Values values;
  };

  void Enter(StageLists& into);

  Kind kind;
  std::uint32_t hiddenFor = 0;
  std::vector<SlotBlock> blocks;
  StageLists* lists = nullptr;
  int stageIndex = -1;
  Bounds stillBounds{};  // bounds while the renderer is part of a still group
  std::uint64_t seenInPicture;
  std::uint64_t leftOutOfView = 0;  // the last view for which a detail group has left it out
};

class MeshRenderer : public Renderer {
 public:
  MeshRenderer() : Renderer(Kind::Mesh) {}
  Bounds WorldBounds() const override;
  Component* CloneTo(SceneObject& target, const CloneMap& map) const override;

  Ref<Mesh> mesh;
};

// A renderer for skinned meshes. Each vertex follows its bones: their LocalToWorld times their bind pose.
class SkinnedRenderer : public Renderer {
 public:
  enum class Baked {
    InOwnSpace,  // LocalToWorld() places the result
    InMetres,    // position and rotation alone place it
  };

  SkinnedRenderer() : Renderer(Kind::Skinned) {}
  Bounds WorldBounds() const override;
  Component* CloneTo(SceneObject& target, const CloneMap& map) const override;
  // Writes the mesh in its current pose, also while inactive. InvalidOperationError for a mesh without data.
  void Bake(MeshData& result, Baked space) const;
  // World bounds of the vertices in the current pose: tighter but more expensive than WorldBounds, and much cheaper
  // than Bake. Without the mesh's data it returns WorldBounds.
  Bounds PosedBounds() const;

  Ref<Mesh> mesh;
  std::vector<Ref<SceneObject>> bones;  // any objects; one that is gone counts as the renderer's own
  Ref<SceneObject> rootBone;
  bool boundsFollowPose = true;
  Bounds localBounds{};      // used when the bounds do not follow the bones: this box, in the space of the root bone
  int weightsPerVertex = 4;  // or 2 or 1

 private:
  friend class SceneList;
  Mat4 BoneMatrix(const Mesh& skinned, std::size_t bone) const;
  int WeightCount() const { return std::clamp(weightsPerVertex, 1, PreparedMesh::WeightsPerVertex); }
};

// A band through points of the world, turned to the camera. Uv0 runs from 0 to 1 along it and across it.
class LineRenderer : public Renderer {
 public:
  LineRenderer() : Renderer(Kind::Line) {}
  Bounds WorldBounds() const override;
  Component* CloneTo(SceneObject& target, const CloneMap& map) const override;

  std::vector<Vec3> points;
  float startWidth = 1, endWidth = 1;
  bool closed = false;
};

}  // namespace engine
