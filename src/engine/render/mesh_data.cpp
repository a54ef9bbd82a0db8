/*
 * Reads, rewrites, checks and merges vertices that are stored as packed bytes. The field list
 * alone describes their layout: StrideOf and OffsetOf derive each position from the order and
 * sizes of the fields, so fields and streams must change together. Write does this through
 * Reshape, which repacks a stream, and WriteField, which then encodes the values. Combine gathers
 * the used vertices of each placed part, moves them as Vec4 values and stores them by the same two
 * functions. Lengths are verified before a stream is decoded.
 */
#include "engine/render/mesh_data.h"

#include <algorithm>
#include <cmath>
#include <cstring>
#include <numeric>
#include <optional>

#include "engine/render/vertex_numbers.h"
#include "runtime/errors.h"
#include "runtime/numbers.h"
#include "runtime/text_numbers.h"

namespace engine {
namespace {

constexpr float LargestByte = 255, LargestSigned10 = 511;
constexpr int Signed10Bits = 10, Signed10Mask = 0x3ff;

// Shifts each group of ten bits to the top and back down, which extends its sign: 0x201 becomes
// -511 and so -1. The lowest value, -512, would fall below -1, hence the max. The fourth component
// has two bits, whose lowest value, -2, is raised to -1 as well.
void ReadSigned10(const Byte* at, float* values, int count) {
  std::uint32_t word;
  std::memcpy(&word, at, sizeof word);
  for (int i = 0; i < std::min(count, 3); ++i)
    values[i] = std::max(-1.0f, float(std::int32_t(word << (22 - Signed10Bits * i)) >> 22) / LargestSigned10);
  if (count == 4) values[3] = std::max(-1.0f, float(std::int32_t(word) >> 30));
}

// Adds half a step away from zero because the conversion truncates: 0.5 gives 255.5 and is stored
// as 256. The mask cuts the upper sign bits of a negative number, which would overwrite its
// neighbours. Only the sign of the fourth value is kept, with 3 as -1 in two bits.
void WriteSigned10(Byte* at, const float* values, int count) {
  std::uint32_t word = 0;
  for (int i = 0; i < std::min(count, 3); ++i) {
    const float scaled = std::clamp(values[i], -1.0f, 1.0f) * LargestSigned10;
    word |= std::uint32_t(TruncateTo<int>(scaled + std::copysign(0.5f, scaled)) & Signed10Mask) << (Signed10Bits * i);
  }
  if (count == 4) word |= std::uint32_t(values[3] > 0 ? 1 : values[3] < 0 ? 3 : 0) << 30;
  std::memcpy(at, &word, sizeof word);
}

const VertexField* FindField(const std::vector<VertexField>& fields, Attribute what) {
  const auto found = std::ranges::find(fields, what, &VertexField::what);
  return found == fields.end() ? nullptr : &*found;
}

void RequireLength(const MeshData& mesh, int stream) {
  if (mesh.streams[stream].size() != StrideOf(mesh.fields, stream) * mesh.vertexCount)
    throw DataError(Concat("Mesh '", mesh.name, "': stream ", stream, " has not the length of its vertices"));
}

// Changes the format of an attribute, and moves the other fields of its stream accordingly.
const VertexField& Reshape(MeshData& mesh, Attribute what, Number number, std::uint8_t count) {
  // A new attribute goes to the end of stream 0. With 12 bytes of position, 12 of normal and 8 of
  // Uv0, packing the normal into 4 gives 12 before, 8 after and a stride of 24 instead of 32. The
  // bytes of the attribute itself are not converted: the caller must write them all.
  const VertexField* present = FindField(mesh.fields, what);
  const VertexField wanted{what, number, count, present ? present->stream : std::uint8_t{0}};
  RequireLength(mesh, wanted.stream);
  if (present && *present == wanted) return *present;

  const std::size_t index = present ? present - mesh.fields.data() : mesh.fields.size();
  const std::size_t oldStride = StrideOf(mesh.fields, wanted.stream);
  const std::size_t before = present ? OffsetOf(mesh.fields, *present) : oldStride;
  const std::size_t after = oldStride - before - (present ? present->Size() : 0);
  const std::size_t stride = before + wanted.Size() + after;
  Bytes packed(stride * mesh.vertexCount);
  for (std::size_t vertex = 0; vertex < mesh.vertexCount; ++vertex) {
    const Byte* from = mesh.streams[wanted.stream].data() + vertex * oldStride;
    Byte* to = packed.data() + vertex * stride;
    std::copy_n(from, before, to);
    std::copy_n(from + oldStride - after, after, to + stride - after);
  }
  mesh.streams[wanted.stream] = std::move(packed);
  // `index` was computed earlier because push_back may move the fields, which invalidates pointers
  // into them.
  if (!present) mesh.fields.push_back(wanted);
  return mesh.fields[index] = wanted;
}

template <class V>
bool AllFinite(const V& vector) {
  for (int i = 0; i < V::length(); ++i)
    if (!std::isfinite(vector[i])) return false;
  return true;
}

class Checker {
 public:
  explicit Checker(const MeshData& mesh) : mesh(mesh) {}

  void Vertices() const {
    for (const VertexField& field : mesh.fields) {
      Require(static_cast<int>(field.what) < AttributeCount && field.number <= Number::Signed10 && field.count >= 1 &&
                  field.count <= 4 && field.stream < StreamCount,
              "a vertex field is impossible");
      // FindField gives the first match, so a second field for the same attribute finds another
      // one than itself.
      Require(FindField(mesh.fields, field.what) == &field, "an attribute is there twice");
    }
    Require(mesh.vertexCount == 0 || mesh.Components(Attribute::Position) > 0, "the vertices have no positions");
    for (int stream = 0; stream < StreamCount; ++stream) RequireLength(mesh, stream);
    // The lengths must be right before IsFinite reads the streams. Unit8 and Signed10 cannot hold
    // an infinity or NaN, so only the float formats are read.
    for (const VertexField& field : mesh.fields)
      if (field.number < Number::Unit8) Require(IsFinite(field), "a vertex holds a number that is not finite");
  }

  void Triangles() const {
    Box(mesh.bounds);
    Require(std::ranges::all_of(mesh.indices, [&](std::uint32_t index) { return index < mesh.vertexCount; }),
            "an index names no vertex");
    for (const MeshPart& part : mesh.parts) {
      Box(part.bounds);
      Require(std::uint64_t{part.firstIndex} + part.indexCount <= mesh.indices.size(), "a part ends after the indices");
      Require(part.indexCount % 3 == 0, "a part ends within a triangle");
      // Without a base the test of all indices above is enough, and an empty range has no maximum.
      // A highest index of 9 with a baseVertex of 5 needs at least 15 vertices.
      if (part.baseVertex == 0 || part.indexCount == 0) continue;
      const std::uint64_t last = std::ranges::max(std::span(mesh.indices).subspan(part.firstIndex, part.indexCount));
      Require(last + part.baseVertex < mesh.vertexCount, "an index names no vertex");
    }
  }

  void Bones() const {
    Require(mesh.boneCounts.empty() || mesh.boneCounts.size() == mesh.vertexCount, "not every vertex counts its bones");
    Require(std::accumulate(mesh.boneCounts.begin(), mesh.boneCounts.end(), std::size_t{0}) == mesh.weights.size(),
            "the weights are not as many as counted");
    for (const BoneWeight& weight : mesh.weights) {
      Require(weight.bone >= 0 && static_cast<std::size_t>(weight.bone) < mesh.bindPoses.size(),
              "a weight names no bone");
      Require(std::isfinite(weight.weight) && weight.weight >= 0, "a weight is negative or not finite");
    }
    for (const Mat4& pose : mesh.bindPoses)
      for (int column = 0; column < 4; ++column) Require(AllFinite(pose[column]), "a bind pose is not finite");
  }

 private:
  bool IsFinite(const VertexField& field) const {
    const Byte* at = mesh.streams[field.stream].data() + OffsetOf(mesh.fields, field);
    const std::size_t stride = StrideOf(mesh.fields, field.stream);
    bool finite = true;
    for (std::size_t vertex = 0; vertex < mesh.vertexCount; ++vertex, at += stride) {
      Vec4 value(0);
      ReadVertex(at, field.number, field.count, &value[0]);
      finite &= AllFinite(value);
    }
    return finite;
  }
  void Box(const Bounds& box) const {
    Require(AllFinite(box.center) && AllFinite(box.extents), "bounds are not finite");
  }
  void Require(bool holds, const char* problem) const {
    if (!holds) throw DataError(Concat("Mesh '", mesh.name, "': ", problem));
  }

  const MeshData& mesh;
};

// The vertices that one placed part uses, in the order of their first use, and its triangles over them.
struct UsedVertices {
  std::vector<std::uint32_t> vertices, triangles;
};

// Numbers the vertices anew as they appear: indices 7, 3, 7 give the vertices 7, 3 and the
// triangles 0, 1, 0. An index out of range makes at() throw std::out_of_range before the plain
// indexing is reached.
UsedVertices UsedBy(const MeshData::Placed& placed) {
  if (!placed.mesh || placed.part < 0 || static_cast<std::size_t>(placed.part) >= placed.mesh->parts.size())
    throw ArgumentError("A part to combine is not there", "meshes");
  constexpr std::uint32_t Unused = ~0u;
  const MeshPart& part = placed.mesh->parts[placed.part];
  std::vector<std::uint32_t> renamed(placed.mesh->vertexCount, Unused);
  UsedVertices used;
  for (std::uint32_t i = 0; i < part.indexCount; ++i) {
    const std::uint32_t vertex = placed.mesh->indices.at(part.firstIndex + i) + part.baseVertex;
    if (renamed.at(vertex) == Unused) {
      renamed[vertex] = used.vertices.size();
      used.vertices.push_back(vertex);
    }
    used.triangles.push_back(renamed[vertex]);
  }
  // A mirroring matrix reverses the winding of the triangles; swapping two corners restores the
  // side they face.
  if (glm::determinant(Mat3(placed.place)) < 0)
    for (std::size_t i = 0; i + 2 < used.triangles.size(); i += 3)
      std::swap(used.triangles[i + 1], used.triangles[i + 2]);
  return used;
}

// Adds one value per used vertex even where the mesh lacks the attribute, since the values of all
// parts must stay in step with the vertices: white for colors, 0 for the rest.
void AppendPlaced(std::vector<Vec4>& all, Attribute what, const MeshData::Placed& placed, const UsedVertices& used) {
  std::vector<Vec4> values;
  placed.mesh->Read(what, values);
  if (values.empty()) {
    all.insert(all.end(), used.vertices.size(), Vec4(what == Attribute::Color ? 1 : 0));
    return;
  }
  const Mat3 turn(placed.place), normalTurn = NormalMatrix(placed.place);
  // In a mirrored mesh the cross product of normal and tangent points the other way, which the
  // sign in w makes up for.
  const float handedness = glm::determinant(turn) < 0 ? -1 : 1;
  // Read fills a missing alpha with 0, which would make a color of three components transparent.
  const bool opaque = what == Attribute::Color && placed.mesh->Components(what) < 4;
  for (const std::uint32_t vertex : used.vertices) {
    Vec4 value = values[vertex];
    if (what == Attribute::Position) value = placed.place * Vec4(Vec3(value), 1);
    if (what == Attribute::Normal) value = Vec4(Unit(normalTurn * Vec3(value)), 0);
    if (what == Attribute::Tangent) value = Vec4(Unit(turn * Vec3(value)), value.w * handedness);
    if (opaque) value.a = 1;
    all.push_back(value);
  }
}

// `valueStride` counts floats and may exceed the count of the field: Combine passes four per
// vertex, of which a field of three takes the first three.
void WriteField(MeshData& mesh, const VertexField& field, const float* values, std::size_t valueStride) {
  const std::size_t stride = StrideOf(mesh.fields, field.stream), offset = OffsetOf(mesh.fields, field);
  for (std::size_t vertex = 0; vertex < mesh.vertexCount; ++vertex) {
    WriteVertex(mesh.streams[field.stream].data() + vertex * stride + offset, field.number, field.count,
                values + vertex * valueStride);
  }
}

}  // namespace

// What is neither Signed10 nor Unit8 is read as a half, so F32 must not be passed here. The halves
// are copied with memcpy because a packed field need not be aligned.
void detail::ReadPacked(const Byte* at, Number number, int count, float* values) {
  if (number == Number::Signed10) return ReadSigned10(at, values, count);
  for (int i = 0; i < count; ++i) {
    if (number == Number::Unit8) {
      values[i] = at[i] / LargestByte;
    } else {
      std::uint16_t half;
      std::memcpy(&half, at + i * sizeof half, sizeof half);
      values[i] = FromHalf(half);
    }
  }
}

void detail::WritePacked(Byte* at, Number number, int count, const float* values) {
  if (number == Number::Signed10) return WriteSigned10(at, values, count);
  for (int i = 0; i < count; ++i) {
    if (number == Number::Unit8) {
      at[i] = TruncateTo<Byte>(values[i] * LargestByte + 0.5f);
    } else {
      const std::uint16_t half = ToHalf(values[i]);
      std::memcpy(at + i * sizeof half, &half, sizeof half);
    }
  }
}

// Keeps a pointer into the stream, so the mesh must outlive this object and the stream must not be
// resized or replaced meanwhile.
VertexPositions::VertexPositions(const MeshData& mesh) {
  const VertexField* field = FindField(mesh.fields, Attribute::Position);
  if (!field) return;
  RequireLength(mesh, field->stream);
  first = mesh.streams[field->stream].data() + OffsetOf(mesh.fields, *field);
  stride = StrideOf(mesh.fields, field->stream);
  count = mesh.vertexCount;
  number = field->number;
  components = std::min<int>(field->count, 3);
  isPlain = number == Number::F32 && components == 3;
}

Vec3 VertexPositions::Unpacked(const Byte* at) const {
  Vec3 position(0);
  ReadVertex(at, number, components, &position[0]);
  return position;
}

Mat3 NormalMatrix(const Mat4& place) {
  // Cofactors, which unlike the inverse exist for a flattened object, too; scaled so that tiny objects keep normals.
  const Vec3 x(place[0]), y(place[1]), z(place[2]);
  // These are the inverse transpose times the determinant: scaling x by 2 gives 1, 2, 2 on the
  // diagonal, and 0.5, 1, 1 after the division by the size.
  const Mat3 cofactors(glm::cross(y, z), glm::cross(z, x), glm::cross(x, y));
  const float size = std::max({glm::length(cofactors[0]), glm::length(cofactors[1]), glm::length(cofactors[2])});
  if (size == 0) return cofactors;
  // The dot product is the determinant. Its sign matters for mirrored objects: negating x gives
  // the cofactors 1, -1, -1, which the division turns into -1, 1, 1.
  return cofactors / (glm::dot(x, cofactors[0]) < 0 ? -size : size);
}

std::size_t VertexField::Size() const {
  constexpr std::size_t Sizes[] = {sizeof(float), sizeof(std::uint16_t), sizeof(Byte)};
  return number == Number::Signed10 ? sizeof(std::uint32_t) : Sizes[static_cast<int>(number)] * count;
}

std::size_t StrideOf(std::span<const VertexField> fields, int stream) {
  std::size_t stride = 0;
  for (const VertexField& field : fields)
    if (field.stream == stream) stride += field.Size();
  return stride;
}

// Adds up the fields of the same stream that come before this one. The field is found by value, so
// a copy will do; one that is not in the list gives the whole stride.
std::size_t OffsetOf(std::span<const VertexField> fields, const VertexField& field) {
  return StrideOf({fields.begin(), std::ranges::find(fields, field)}, field.stream);
}

int MeshData::Components(Attribute what) const {
  const VertexField* field = FindField(fields, what);
  return field ? field->count : 0;
}

template <class V>
void MeshData::Read(Attribute what, std::vector<V>& values) const {
  values.clear();
  const VertexField* field = FindField(fields, what);
  if (!field) return;
  RequireLength(*this, field->stream);
  values.resize(vertexCount, V(0));
  const std::size_t stride = StrideOf(fields, field->stream), offset = OffsetOf(fields, *field);
  const int count = std::min<int>(field->count, V::length());
  const bool asStored = field->number == Number::F32 && count == V::length();
  for (std::size_t vertex = 0; vertex < vertexCount; ++vertex) {
    const Byte* at = streams[field->stream].data() + vertex * stride + offset;
    if (asStored)
      std::memcpy(&values[vertex], at, sizeof(V));
    else
      ReadVertex(at, field->number, count, &values[vertex][0]);
  }
}

// The stored count becomes that of V: writing Vec3 over a color of four components leaves three.
// Reshape makes the room before WriteField fills it.
template <class V>
void MeshData::Write(Attribute what, std::span<const V> values, Number number) {
  if (fields.empty()) vertexCount = values.size();
  if (values.size() != vertexCount) throw ArgumentError("There is not one value for each vertex", "values");
  WriteField(*this, Reshape(*this, what, number, V::length()), reinterpret_cast<const float*>(values.data()),
             V::length());
}

template void MeshData::Read(Attribute, std::vector<Vec2>&) const;
template void MeshData::Read(Attribute, std::vector<Vec3>&) const;
template void MeshData::Read(Attribute, std::vector<Vec4>&) const;
template void MeshData::Write(Attribute, std::span<const Vec2>, Number);
template void MeshData::Write(Attribute, std::span<const Vec3>, Number);
template void MeshData::Write(Attribute, std::span<const Vec4>, Number);

// The part is added first because it starts at the number of indices so far. `triangles` must not
// be a view of `indices` itself, whose memory insert may move.
void MeshData::AddPart(std::span<const std::uint32_t> triangles) {
  parts.push_back({static_cast<std::uint32_t>(indices.size()), static_cast<std::uint32_t>(triangles.size())});
  indices.insert(indices.end(), triangles.begin(), triangles.end());
}

// The whole box covers unused vertices too, a part's box just those it uses. The indices are
// checked on the way, so they need no Check before; when one is bad, the whole and the earlier
// parts already have their new bounds.
void MeshData::FitBounds() {
  const VertexPositions positions(*this);
  BoundsOfPoints whole;
  for (std::size_t vertex = 0; vertex < positions.size(); ++vertex) whole.Add(positions[vertex]);
  bounds = whole.Box();
  for (MeshPart& part : parts) {
    BoundsOfPoints used;
    for (std::size_t i = 0; i < part.indexCount; ++i) {
      const std::size_t at = part.firstIndex + i;
      if (at >= indices.size() || std::size_t{indices[at]} + part.baseVertex >= positions.size())
        throw DataError(Concat("Mesh '", name, "': a part names no vertex"));
      used.Add(positions[indices[at] + part.baseVertex]);
    }
    part.bounds = used.Box();
  }
}

void MeshData::Check() const {
  const Checker checker(*this);
  checker.Vertices();
  checker.Triangles();
  checker.Bones();
}

// First numbers the vertices and triangles of all parts, so that vertexCount is final before
// Reshape sizes the stream. Then each attribute is gathered in that same order of parts and
// written. A mesh placed twice has its vertices copied twice, because each copy is moved
// differently. The bounds come last, as they need the finished positions.
MeshData MeshData::Combine(std::span<const Placed> meshes) {
  MeshData result;
  std::vector<UsedVertices> used;
  for (const Placed& placed : meshes) {
    UsedVertices& part = used.emplace_back(UsedBy(placed));
    for (std::uint32_t& index : part.triangles) index += result.vertexCount;
    result.AddPart(part.triangles);
    result.vertexCount += part.vertices.size();
  }
  for (int index = 0; index < AttributeCount; ++index) {
    const auto what = static_cast<Attribute>(index);
    std::optional<VertexField> common;
    for (const Placed& placed : meshes) {
      const VertexField* field = FindField(placed.mesh->fields, what);
      if (!field) continue;
      if (!common) common = VertexField{what, field->number, field->count};
      // Formats that differ meet in F32. Position, normal and tangent always take it, with at
      // least three components, because placing changes their values. Unit8 colors with three and
      // four components stay Unit8, with four.
      if (field->number != common->number || what <= Attribute::Tangent) common->number = Number::F32;
      common->count = std::max<std::uint8_t>({common->count, field->count, Byte(what <= Attribute::Tangent ? 3 : 1)});
    }
    if (!common) continue;
    std::vector<Vec4> values;
    for (std::size_t i = 0; i < meshes.size(); ++i) AppendPlaced(values, what, meshes[i], used[i]);
    WriteField(result, Reshape(result, what, common->number, common->count),
               reinterpret_cast<const float*>(values.data()), Vec4::length());
  }
  result.FitBounds();
  return result;
}

}  // namespace engine
