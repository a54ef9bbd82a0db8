#pragma once

#include <string>
#include <string_view>

#include "engine/render/drawing.h"
#include "settings/base.h"

namespace orvessa {

// Material that is drawn anew in every frame, outside the scene: rain, motes, glows, tracks. It is created on first
// use. Without its shader it logs one warning and draws nothing.
class AirLayer {
 public:
  // Bounds for a mesh whose shader places its vertices.
  static constexpr Bounds NeverCulled{Vec3(0), Vec3(50'000)};

  // The texts must outlive the layer.
  AirLayer(std::string_view name, std::string_view shader, std::string_view warning)
      : name(name), shader(shader), warning(warning) {}

  bool Ensure();
  bool Unavailable() const { return unavailable; }
  // Call after Ensure. Without a camera all cameras see it; values in `block` take precedence over the global ones.
  void Draw(Drawing& drawing, Mesh& mesh, Camera* camera = nullptr, const Values* block = nullptr);

 private:
  std::string_view name, shader, warning;
  bool unavailable = false;
  Owned<Material> material;
  engine::Draw draw{.receivesShadows = false};
};

// Adds two triangles for each four vertices, as the mesh's only part.
void AddQuadIndices(MeshData& data, bool reversed = false);
// Quads that face upwards once their vertices are written; until then they have no size.
Owned<Mesh> DynamicQuads(std::string name, int count, std::vector<VertexField> fields);
template <class Quad, std::size_t N>
void UploadQuads(Mesh& mesh, int first, std::span<Quad, N> quads) {
  mesh.Upload(0, 4 * first, {reinterpret_cast<const std::uint8_t*>(quads.data()), quads.size_bytes()});
}

// Colours of sky and weather are mixed in the screen's colour space and converted to linear light for the shaders.
inline Vec3 Rgb(Color color) { return {color.r, color.g, color.b}; }
inline Color Shade(Vec3 rgb, float fourth = 1) { return {rgb.r, rgb.g, rgb.b, fourth}; }
inline float Luma(Vec3 rgb) { return glm::dot(rgb, Vec3(0.299f, 0.587f, 0.114f)); }

// Wraps the value into the range from 0 up to `period`.
inline double Repeat(double value, double period = 1) { return value - std::floor(value / period) * period; }
// Goes from `value` to `target`, by at most `step`.
inline float MoveTowards(float value, float target, float step) {
  return std::abs(target - value) <= step ? target : value + std::copysign(step, target - value);
}

}  // namespace orvessa
