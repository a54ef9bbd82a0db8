/*
 * Turns lines into bands that face the camera, with two vertices for each point. Clear starts a
 * new set, Add appends one band per line, and Send uploads them all into one mesh. Every band uses
 * the same indices, shifted by its `baseVertex`.
 */
#include "engine/render/frame/line_bands.h"

#include <bit>

#include "engine/render/camera.h"
#include "engine/render/renderer.h"
#include "engine/scene/scene_object.h"

namespace engine {
namespace {

constexpr std::uint32_t IndicesPerSegment = 6;
constexpr float SharpestCorner = 0.5f;  // cosine below which a sharper corner no longer widens the band

}  // namespace

void LineBands::Clear() {
  vertices.clear();
  partCount = 0;
}

const MeshPart& LineBands::Add(const LineRenderer& line, const Camera& camera) {
  // The line must have points, as `count` is a divisor here. Four points make 3 segments and 8
  // vertices when open, but 4 segments and 10 vertices when closed: the first point is repeated so
  // that `along` can reach 1.
  const std::size_t count = line.points.size(), segments = line.closed ? count : count - 1;
  const auto point = [&](std::size_t i) { return line.points[i % count]; };
  float length = 0;
  for (std::size_t i = 0; i < segments; ++i) length += glm::distance(point(i), point(i + 1));

  if (partCount == parts.size()) parts.emplace_back();
  MeshPart& part = parts[partCount++];
  part.indexCount = segments * IndicesPerSegment;
  part.baseVertex = vertices.size();

  const Vec3 eye = camera.Owner().Position(), backwards = -camera.Owner().Forward();
  float travelled = 0;
  for (std::size_t i = 0; i <= segments; ++i) {
    const Vec3 at = point(i), toCamera = camera.halfHeight ? backwards : Unit(eye - at);
    // The end of an open line has only one neighbour, and the missing side counts as zero. Adding
    // `count - 1` steps back by one without going below 0.
    const Vec3 before = i > 0 || line.closed ? Unit(glm::cross(at - point(i + count - 1), toCamera)) : Vec3(0);
    const Vec3 after = i < segments || line.closed ? Unit(glm::cross(point(i + 1) - at, toCamera)) : Vec3(0);
    const Vec3 side = Unit(before + after);
    const float along = length > 0 ? travelled / length : 0;
    // Widens corners so that the segments keep their width: a right angle divides by 0.71, making
    // the band 1.41 times as wide there. The limit allows twice the width at most.
    const float halfWidth = glm::mix(line.startWidth, line.endWidth, along) / 2 /
                            std::max({glm::dot(side, before), glm::dot(side, after), SharpestCorner});
    vertices.push_back({at - side * halfWidth, toCamera, {along, 0}});
    vertices.push_back({at + side * halfWidth, toCamera, {along, 1}});
    travelled += glm::distance(at, point(i + 1));
  }
  return part;
}

Mesh& LineBands::Shape() {
  if (!mesh) mesh = Mesh::Create(MeshData{.name = "Lines"}, false, Mesh::Use::Dynamic);
  return *mesh;
}

// Enlarges the shared index list: all bands use the same indices, each from its own first vertex.
void LineBands::Grow() {
  MeshData data;
  data.fields = {
      {Attribute::Position, Number::F32, 3}, {Attribute::Normal, Number::F32, 3}, {Attribute::Uv0, Number::F32, 2}};
  data.vertexCount = std::bit_ceil(vertices.size());
  data.streams[0].resize(data.vertexCount * sizeof(Vertex));
  // Two triangles join each pair of vertices to the next: 8 vertices give 3 segments and 18
  // indices. The indices also run across from one band to the next, but the `indexCount` of a part
  // stops before that.
  for (std::uint32_t i = 0; i + 3 < data.vertexCount; i += 2)
    data.indices.insert(data.indices.end(), {i, i + 1, i + 2, i + 1, i + 3, i + 2});
  Shape().Replace(std::move(data));
}

void LineBands::Send() {
  if (vertices.empty()) return;
  // Growing replaces the contents of the mesh, so it must come before the upload, which writes all
  // vertices from the start.
  if (Shape().VertexCount() < vertices.size()) Grow();
  mesh->Upload(0, 0, {reinterpret_cast<const Byte*>(vertices.data()), std::span(vertices).size_bytes()});
}

}  // namespace engine
