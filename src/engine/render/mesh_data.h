#pragma once

#include <array>
#include <cstddef>
#include <cstdint>
#include <limits>
#include <span>
#include <string>
#include <vector>

#include "engine/base.h"
#include "engine/math.h"
#include "runtime/bytes.h"

namespace engine {

enum class Attribute : std::uint8_t { Position, Normal, Tangent, Color, Uv0, Uv1, Uv2, Uv3 };
enum class Number : std::uint8_t {
  F32,
  F16,
  Unit8,    // a byte read as 0 to 1
  Signed10  // for directions: up to three from -1 to 1, and a fourth that is -1, 0 or 1, in four bytes together
};
constexpr int AttributeCount = 8, StreamCount = 4;

struct VertexField {  // the fields of a stream are packed in the order given
  Attribute what;
  Number number;
  std::uint8_t count;
  std::uint8_t stream = 0;
  std::size_t Size() const;
  bool operator==(const VertexField&) const = default;
};
std::size_t StrideOf(std::span<const VertexField> fields, int stream);
std::size_t OffsetOf(std::span<const VertexField> fields, const VertexField& field);

struct MeshPart {  // triangles
  std::uint32_t firstIndex = 0, indexCount = 0, baseVertex = 0;
  Bounds bounds{};
};

struct BoneWeight {
  float weight;
  std::int32_t bone;
};

// The matrix that transforms normals as `place` transforms points. The results do not have length 1.
Mat3 NormalMatrix(const Mat4& place);

// Collects the bounds of the points added to it.
class BoundsOfPoints {
 public:
  void Add(const Vec3& point) {
    low = glm::min(low, point);
    high = glm::max(high, point);
  }
  void Add(const Bounds& box) {
    Add(box.center - box.extents);
    Add(box.center + box.extents);
  }
  bool IsEmpty() const { return !(low.x <= high.x); }
  Bounds Box() const { return IsEmpty() ? Bounds{} : Bounds{(low + high) / 2.0f, (high - low) / 2.0f}; }

 private:
  Vec3 low{std::numeric_limits<float>::max()}, high{std::numeric_limits<float>::lowest()};
};

// Plain data: make, copy, read and change it on any thread.
struct MeshData {
  std::string name;
  std::vector<VertexField> fields;
  std::uint32_t vertexCount = 0;
  std::array<Bytes, StreamCount> streams;
  std::vector<std::uint32_t> indices;
  std::vector<MeshPart> parts;
  Bounds bounds{};
  std::vector<std::uint8_t> boneCounts;  // per vertex
  std::vector<BoneWeight> weights;       // all of them in a row, the heaviest of a vertex first
  std::vector<Mat4> bindPoses;           // per bone

  int Components(Attribute what) const;  // 0: not there

  // V is Vec2, Vec3 or Vec4. Missing components are 0; a missing attribute gives no values.
  template <class V>
  void Read(Attribute what, std::vector<V>& values) const;
  // Replaces the attribute, or adds it to the first stream. The first one written sets the number of vertices.
  template <class V>
  void Write(Attribute what, std::span<const V> values, Number number = Number::F32);
  template <class V>
  void Write(Attribute what, const std::vector<V>& values, Number number = Number::F32) {
    Write(what, std::span<const V>(values), number);
  }

  void AddPart(std::span<const std::uint32_t> triangles);  // appends the indices; FitBounds gives it its bounds
  void FitBounds();                                        // of every part and of the whole
  void Check() const;  // sizes agree, indices and bones exist, numbers are finite: else DataError

  // 1 m wide, around the origin, with normals and Uv0. The capsule is 2 m high; the quad is seen looking along +z.
  static MeshData Cube();
  static MeshData Sphere();
  static MeshData Capsule();
  static MeshData Quad();

  struct Placed {
    const MeshData* mesh;
    int part;
    Mat4 place;
  };
  // Merges meshes into one, with a part for each, every attribute that any of them has, and no bones.
  static MeshData Combine(std::span<const Placed> meshes);
};

}  // namespace engine
