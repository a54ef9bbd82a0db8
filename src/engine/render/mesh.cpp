/*
 * Turns mesh data into OpenGL buffers and a vertex array, and keeps the count and bytes of live
 * meshes in the holdings of the current Stage. Create and Replace go through Take, which frees old
 * buffers, describes, allocates, and then keeps or drops the data. MeshUpload allocates empty
 * buffers instead and fills them over several calls of Continue. Buffers are numbered streams
 * first, then skin, then indices; a 0 in their list means none. Without a current Gpu nothing is
 * allocated.
 */
#include "engine/render/mesh.h"

#include <algorithm>

#include "engine/render/frame/stage.h"
#include "engine/render/gpu/gl.h"
#include "engine/render/gpu/gpu.h"
#include "engine/render/gpu/shader_code.h"
#include "engine/render/vertex_numbers.h"

namespace engine {
namespace {

// Uses at most the first four weights of a vertex, and collects for each bone the box of the
// vertices that it moves. The weights of all vertices lie in one row, so `first` advances by the
// full count: of 6 weights 4 are used, yet the next vertex starts 6 further on.
void PrepareSkin(PreparedMesh& mesh) {
  const MeshData& data = mesh.data;
  const VertexPositions positions(data);
  std::vector<BoundsOfPoints> reached(data.bindPoses.size() + 1);
  mesh.skin.resize(data.vertexCount);
  std::size_t first = 0;
  for (std::size_t vertex = 0; vertex < data.vertexCount; first += data.boneCounts[vertex++]) {
    const Vec3 position = positions[vertex];
    PreparedMesh::VertexSkin& skin = mesh.skin[vertex];
    for (int i = 0; i < std::min<int>(data.boneCounts.at(vertex), PreparedMesh::WeightsPerVertex); ++i) {
      const BoneWeight& weight = data.weights.at(first + i);
      skin.bones[i] = static_cast<std::uint16_t>(weight.bone);
      skin.weights[i] = static_cast<std::uint16_t>(std::clamp(weight.weight, 0.0f, 1.0f) * UINT16_MAX + 0.5f);
      if (weight.weight > 0) reached.at(weight.bone).Add(position);
    }
    // The heaviest weight comes first, so when that one is 0 the vertex follows no bone and
    // belongs in the extra last box.
    if (data.boneCounts[vertex] == 0 || data.weights[first].weight <= 0) reached.back().Add(position);
  }
  for (std::uint32_t bone = 0; bone < reached.size(); ++bone)
    if (!reached[bone].IsEmpty()) mesh.reach.push_back({bone, reached[bone].Box()});
}

// OpenGL records the buffer that is bound to GL_ARRAY_BUFFER during this call, so bind the right
// one first. Types follows the order of Number; from Unit8 on, integers are normalized.
void Point(int location, int count, Number number, std::size_t stride, std::size_t offset) {
  constexpr GLenum Types[] = {GL_FLOAT, GL_HALF_FLOAT, GL_UNSIGNED_BYTE, GL_INT_2_10_10_10_REV};
  if (number == Number::Signed10) count = 4;  // this format always has four components
  glEnableVertexAttribArray(location);
  glVertexAttribPointer(location, count, Types[static_cast<int>(number)], number >= Number::Unit8, stride,
                        BufferOffset(offset));
}

template <class T>
ByteSpan BytesOf(const std::vector<T>& list) {
  return {reinterpret_cast<const Byte*>(list.data()), list.size() * sizeof(T)};
}

template <class T>
void Release(std::vector<T>& list) {
  std::vector<T>().swap(list);
}

}  // namespace

PreparedMesh::PreparedMesh(MeshData meshData) : data(std::move(meshData)) {
  // Tests the indices, not the number of vertices: when its parts use baseVertex, a mesh of 100000
  // vertices can still do with 16 bits.
  if (std::ranges::all_of(data.indices, [](std::uint32_t index) { return index <= UINT16_MAX; }))
    shortIndices.assign(data.indices.begin(), data.indices.end());
  if (!data.boneCounts.empty() && !data.bindPoses.empty()) PrepareSkin(*this);
}

Mesh::Mesh(Use use) : use(use) { ++Stage::Current().holdings.meshes; }

Owned<Mesh> Mesh::Create(MeshData data, bool keepData, Use use) {
  return Create(PreparedMesh(std::move(data)), keepData, use);
}

Owned<Mesh> Mesh::Create(PreparedMesh prepared, bool keepData, Use use) {
  RequireMainThread("Creating a mesh");
  Owned<Mesh> mesh(new Mesh(use));
  mesh->name = prepared.data.name;
  mesh->Take(std::move(prepared), keepData);
  return mesh;
}

// Describe must precede Allocate, which lays out the attributes by `fields`. The data is moved
// last because Allocate still reads it.
void Mesh::Take(PreparedMesh prepared, bool keepData) {
  Free();
  Describe(prepared);
  if (Gpu::Current()) Allocate(prepared, true);
  data = keepData ? std::make_unique<MeshData>(std::move(prepared.data)) : nullptr;
}

void Mesh::Describe(PreparedMesh& prepared) {
  vertexCount = prepared.data.vertexCount;
  indexCount = prepared.data.indices.size();
  fields = prepared.data.fields;
  parts = prepared.data.parts;
  bounds = prepared.data.bounds;
  bindPoses = prepared.data.bindPoses;
  reach = std::move(prepared.reach);
}

ByteSpan Mesh::Contents(const PreparedMesh& prepared, int buffer) {
  if (buffer < StreamCount) return prepared.data.streams[buffer];
  if (buffer == SkinBuffer) return BytesOf(prepared.skin);
  return prepared.shortIndices.empty() ? BytesOf(prepared.data.indices) : BytesOf(prepared.shortIndices);
}

// The vertex array is bound first, since it records the attributes and the index buffer set after
// it. With `filled` false the buffers get their full size but undefined contents. Expects gpuBytes
// to be 0, as Free leaves it.
void Mesh::Allocate(const PreparedMesh& prepared, bool filled) {
  glGenVertexArrays(1, &vertexArray);
  Gpu::Current()->BindVertices(vertexArray);
  const auto upload = [&](int buffer) {
    const GLenum kind = buffer == IndexBuffer ? GL_ELEMENT_ARRAY_BUFFER : GL_ARRAY_BUFFER;
    const ByteSpan contents = Contents(prepared, buffer);
    glGenBuffers(1, &buffers[buffer]);
    glBindBuffer(kind, buffers[buffer]);
    glBufferData(kind, contents.size(), filled ? contents.data() : nullptr,
                 use == Use::Dynamic ? GL_DYNAMIC_DRAW : GL_STATIC_DRAW);
    gpuBytes += contents.size();
  };
  for (int stream = 0; stream < StreamCount; ++stream) {
    const std::size_t stride = StrideOf(fields, stream);
    if (stride == 0) continue;
    upload(stream);
    for (const VertexField& field : fields)
      if (field.stream == stream)
        Point(static_cast<int>(field.what), field.count, field.number, stride, OffsetOf(fields, field));
  }
  if (!prepared.skin.empty()) {
    upload(SkinBuffer);
    const auto point = [](int location, bool toOne, std::size_t offset) {
      glEnableVertexAttribArray(location);
      glVertexAttribPointer(location, PreparedMesh::WeightsPerVertex, GL_UNSIGNED_SHORT, toOne,
                            sizeof(PreparedMesh::VertexSkin), BufferOffset(offset));
    };
    point(BonesLocation, false, offsetof(PreparedMesh::VertexSkin, bones));
    point(WeightsLocation, true, offsetof(PreparedMesh::VertexSkin, weights));
  }
  hasShortIndices = !prepared.shortIndices.empty();
  upload(IndexBuffer);
  Stage::Current().holdings.meshBytes += gpuBytes;
}

void Mesh::DropData() {
  // A mesh that is not on the GPU although there is one must be handed over before its data goes.
  if (data && !vertexArray && !IsDying() && Gpu::Current()) Gpu::Current()->BringBack(*this);
  data.reset();
}

void Mesh::RequireDynamic() const {
  RequireMainThread("Changing a mesh");
  if (IsDying()) throw InvalidOperationError("Mesh '" + name + "' is destroyed");
  if (use != Use::Dynamic) throw InvalidOperationError("Mesh '" + name + "' is not dynamic");
}

void Mesh::Upload(int stream, std::uint32_t firstVertex, ByteSpan vertices) {
  RequireDynamic();
  const std::size_t stride = StrideOf(fields, stream);
  if (stride == 0) throw ArgumentError("No such stream", "stream");
  // With a stride of 12, 24 bytes from vertex 9 on would end at 11, so a mesh of 10 vertices
  // refuses them.
  if (vertices.size() % stride != 0 || firstVertex + vertices.size() / stride > vertexCount)
    throw ArgumentError("These are no whole vertices of mesh '" + name + "'", "vertices");
  if (data) std::ranges::copy(vertices, data->streams[stream].begin() + firstVertex * stride);
  if (!vertexArray) return;
  glBindBuffer(GL_ARRAY_BUFFER, buffers[stream]);
  glBufferSubData(GL_ARRAY_BUFFER, firstVertex * stride, vertices.size(), vertices.data());
}

void Mesh::SetParts(const std::vector<MeshPart>& newParts) {
  RequireDynamic();
  // Every part is checked before the list is stored, so an exception changes nothing. The sum has
  // 64 bits because two 32-bit numbers could wrap around.
  for (const MeshPart& part : newParts)
    if (std::uint64_t{part.firstIndex} + part.indexCount > indexCount || part.baseVertex > vertexCount)
      throw ArgumentError("A part lies outside mesh '" + name + "'", "parts");
  parts = newParts;
  if (data) data->parts = newParts;
}

void Mesh::Replace(MeshData newData) {
  RequireDynamic();
  Take(PreparedMesh(std::move(newData)), data != nullptr);
}

void Mesh::Free() {
  if (!vertexArray) return;
  Gpu::Current()->DeleteVertices(vertexArray);
  glDeleteBuffers(buffers.size(), buffers.data());
  buffers = {};
  Stage::Current().holdings.meshBytes -= std::exchange(gpuBytes, 0);
}

void Mesh::Dispose() {
  Free();
  DropData();
  Release(parts);
  Release(bindPoses);
  Release(reach);
  --Stage::Current().holdings.meshes;
}

MeshUpload::MeshUpload(PreparedMesh preparedMesh)
    : prepared(std::move(preparedMesh)), mesh(new Mesh(Mesh::Use::Static)) {
  mesh->name = prepared.data.name;
  mesh->Describe(prepared);
  if (Gpu::Current()) mesh->Allocate(prepared, false);
  bytesLeft = mesh->gpuBytes;
}

void MeshUpload::Continue(std::size_t mostBytes) {
  RequireMainThread("Uploading a mesh");
  // `wanted` never exceeds bytesLeft, which counts just the allocated buffers, so `buffer` cannot
  // run past the last one. With 100 bytes in stream 0 and 60 of indices, a call for 120 sends 100
  // and 20, and the next goes on at offset 20.
  for (std::size_t wanted = std::min(mostBytes, bytesLeft); wanted > 0;) {
    const ByteSpan rest = mesh->buffers[buffer] ? Mesh::Contents(prepared, buffer).subspan(offset) : ByteSpan();
    if (rest.empty()) {
      ++buffer;
      offset = 0;
      continue;
    }
    const std::size_t size = std::min(wanted, rest.size());
    // This target is no part of a vertex array, whereas binding indices to GL_ELEMENT_ARRAY_BUFFER
    // would change the array in use.
    glBindBuffer(GL_COPY_WRITE_BUFFER, mesh->buffers[buffer]);
    glBufferSubData(GL_COPY_WRITE_BUFFER, offset, size, rest.data());
    offset += size;
    wanted -= size;
    bytesLeft -= size;
  }
}

// The data may move to the mesh only after the last piece is sent, because Contents reads it. The
// mesh is given away, so this must be the last call.
Owned<Mesh> MeshUpload::Finish(bool keepData) {
  Continue(bytesLeft);
  if (keepData) mesh->data = std::make_unique<MeshData>(std::move(prepared.data));
  return std::move(mesh);
}

}  // namespace engine
