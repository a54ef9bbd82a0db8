#pragma once

#include <cstring>

#include "engine/render/mesh_data.h"

// Access to vertex values in place. Code that processes a mesh reads and writes them directly, because for a large
// mesh, allocating a list of them costs more than the work itself.
namespace engine {

namespace detail {
void ReadPacked(const Byte* at, Number number, int count, float* values);
void WritePacked(Byte* at, Number number, int count, const float* values);
}  // namespace detail

// The first `count` numbers of a value, which has at least as many.
inline void ReadVertex(const Byte* at, Number number, int count, float* values) {
  if (number != Number::F32) return detail::ReadPacked(at, number, count, values);
  for (int i = 0; i < count; ++i) std::memcpy(values + i, at + i * sizeof(float), sizeof(float));
}
inline void WriteVertex(Byte* at, Number number, int count, const float* values) {
  if (number != Number::F32) return detail::WritePacked(at, number, count, values);
  for (int i = 0; i < count; ++i) std::memcpy(at + i * sizeof(float), values + i, sizeof(float));
}

// The positions of a mesh.
class VertexPositions {
 public:
  // DataError when the length of their stream does not match the number of vertices.
  explicit VertexPositions(const MeshData& mesh);

  std::size_t size() const { return count; }  // 0 for a mesh without positions, whose values are 0
  Vec3 operator[](std::size_t vertex) const {
    const Byte* at = first + vertex * stride;
    if (!isPlain) return Unpacked(at);
    float numbers[3];
    std::memcpy(numbers, at, sizeof numbers);
    return {numbers[0], numbers[1], numbers[2]};
  }

 private:
  Vec3 Unpacked(const Byte* at) const;

  const Byte* first = nullptr;
  std::size_t stride = 0, count = 0;
  Number number = Number::F32;
  int components = 0;
  bool isPlain = false;
};

}  // namespace engine
