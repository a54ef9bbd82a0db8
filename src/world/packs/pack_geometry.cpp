/*
 * Converts the raw bytes of a pack into render meshes and collision meshes for the ground. Both
 * fill functions just read the pack and return a new object, so many workers can run them on the
 * same pack at once.
 */
#include "world/packs/pack_geometry.h"

namespace orvessa {

PreparedMesh FillRender(const RegionPackData& pack, const RegionPackData::MeshEntry& entry) {
  MeshData mesh{.name = entry.name,
                .fields = {{Attribute::Position, Number::F32, 3},
                           {Attribute::Normal, Number::F32, 3},
                           {Attribute::Uv0, Number::F32, 2}},
                .vertexCount = entry.vertexCount,
                .indices = pack.Indices(entry)};
  // The stream is copied unchanged, so the file must interleave its vertices just as `fields`
  // says: 12 bytes of position, 12 of normal and 8 of texture coordinates.
  mesh.streams[0] =
      ToBytes(ByteSpan(pack.data).subspan(entry.vertexOffset, entry.vertexCount * RegionPackData::VertexStride));
  for (const RegionPackData::SubmeshEntry& submesh : entry.submeshes)
    mesh.parts.push_back({submesh.start, submesh.count});
  mesh.Check();
  std::vector<Vec3> normals;
  mesh.Read(Attribute::Normal, normals);
  mesh.Write(Attribute::Normal, normals, Number::Signed10);
  mesh.FitBounds();
  // Comes after FitBounds so that the pack's own box is the one that stays.
  mesh.bounds = Bounds::Between(entry.min, entry.max);
  return PreparedMesh(std::move(mesh));
}

GroundPart FillGround(const RegionPackData& pack, const RegionPackData::GroundEntry& part) {
  // The copy below fills whole Vec3 values from the file, which works only while both have the
  // same size.
  static_assert(sizeof(Vec3) == RegionPackData::GroundVertexStride);
  std::vector<Vec3> vertices(part.vertexCount);
  std::memcpy(static_cast<void*>(vertices.data()), pack.data.data() + part.vertexOffset,
              vertices.size() * sizeof(Vec3));
  std::vector<std::uint32_t> indices = pack.Indices(part);
  CompactGround(vertices, indices);
  return CollisionMesh::Build(vertices, indices);
}

// Works in place: `kept` never passes `at`, so no unread index is overwritten. If the second of
// three triangles is dropped, the third moves to indices 3 to 5 and the list shrinks from 9 to 6.
void CompactGround(std::span<const Vec3> vertices, std::vector<std::uint32_t>& indices) {
  constexpr float GroundDegenerateSquared = 1e-6f, LeastAreaSquared = 1e-12f;
  const auto squared = [](Vec3 v) { return glm::dot(v, v); };
  std::size_t kept = 0;
  for (std::size_t at = 0; at + 2 < indices.size(); at += 3) {
    const Vec3 a = vertices[indices[at]], b = vertices[indices[at + 1]], c = vertices[indices[at + 2]];
    // The first test drops triangles with an edge shorter than 0.001. The second catches slivers
    // with long edges, such as three points on a line, whose cross product is zero.
    if (std::min({squared(b - a), squared(c - b), squared(a - c)}) >= GroundDegenerateSquared &&
        squared(glm::cross(b - a, c - a)) >= LeastAreaSquared) {
      for (int corner = 0; corner < 3; ++corner) indices[kept++] = indices[at + corner];
    }
  }
  indices.resize(kept);
}

}  // namespace orvessa
