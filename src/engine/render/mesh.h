#pragma once

#include <array>
#include <cstdint>
#include <memory>
#include <span>
#include <vector>

#include "engine/render/mesh_data.h"
#include "engine/scene/object.h"

namespace engine {

// Mesh data with everything else that the GPU needs. Preparing it visits every vertex: prepare large meshes on a
// worker, so that the main thread only uploads them.
struct PreparedMesh {
  static constexpr int WeightsPerVertex = 4;
  struct VertexSkin {  // as the GPU reads it: a weight of 65535 is 1
    std::array<std::uint16_t, WeightsPerVertex> bones{}, weights{};
  };
  struct BoneReach {     // the vertices that a bone moves, in the space of the mesh
    std::uint32_t bone;  // an index beyond the last bone stands for vertices without bones
    Bounds bounds;
  };

  PreparedMesh() = default;
  explicit PreparedMesh(MeshData data);

  MeshData data;
  std::vector<std::uint16_t> shortIndices;  // empty when an index does not fit
  std::vector<VertexSkin> skin;
  std::vector<BoneReach> reach;
};

class Mesh : public Object {
 public:
  enum class Use { Static, Dynamic };
  // These upload and check nothing: data from a file goes through MeshData::Check first.
  static Owned<Mesh> Create(MeshData data, bool keepData, Use use = Use::Static);
  static Owned<Mesh> Create(PreparedMesh prepared, bool keepData, Use use = Use::Static);

  const MeshData* Data() const { return data.get(); }  // nothing when it was not kept
  void DropData();
  std::uint32_t VertexCount() const { return vertexCount; }
  std::span<const VertexField> Fields() const { return fields; }
  std::span<const MeshPart> Parts() const { return parts; }
  std::span<const Mat4> BindPoses() const { return bindPoses; }
  std::span<const PreparedMesh::BoneReach> Reach() const { return reach; }  // empty: it is not skinned

  // For dynamic meshes. Upload and SetParts leave `bounds` unchanged.
  void Upload(int stream, std::uint32_t firstVertex, ByteSpan vertices);
  void SetParts(const std::vector<MeshPart>& parts);
  void Replace(MeshData data);

  Bounds bounds{};

 protected:
  void Dispose() override;

 private:
  friend class Gpu;
  friend class MeshUpload;
  explicit Mesh(Use use);
  void Take(PreparedMesh prepared, bool keepData);
  void Describe(PreparedMesh& prepared);
  void Allocate(const PreparedMesh& prepared, bool filled);
  static ByteSpan Contents(const PreparedMesh& prepared, int buffer);
  void Free();
  void RequireDynamic() const;

  Use use;
  std::unique_ptr<MeshData> data;
  std::uint32_t vertexCount = 0, indexCount = 0;
  std::vector<VertexField> fields;
  std::vector<MeshPart> parts;
  std::vector<Mat4> bindPoses;
  std::vector<PreparedMesh::BoneReach> reach;

  static constexpr int SkinBuffer = StreamCount, IndexBuffer = StreamCount + 1;
  std::array<unsigned, IndexBuffer + 1> buffers{};
  unsigned vertexArray = 0;
  bool hasShortIndices = false;
  std::size_t gpuBytes = 0;
};

// Brings a static mesh to the GPU in pieces, for one that is too large for a single frame.
class MeshUpload {
 public:
  explicit MeshUpload(PreparedMesh prepared);
  std::size_t BytesLeft() const { return bytesLeft; }
  void Continue(std::size_t mostBytes);
  Owned<Mesh> Finish(bool keepData);  // uploads what is left

 private:
  PreparedMesh prepared;
  Owned<Mesh> mesh;
  int buffer = 0;
  std::size_t offset = 0, bytesLeft = 0;
};

}  // namespace engine
