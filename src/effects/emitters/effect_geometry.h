#pragma once

#include "effects/skills/effect_component.h"

// The file of a mesh that particles are copies of. Its axes and metres are the engine's, but for the sign of x.
namespace orvessa::SourceSkillEffectData {

// Part of the mesh that is one draw.
struct Section {
  int VertexCount() const { return int(positions->size() / 3); }

  std::string texture{};
  std::optional<std::vector<float>> positions, uv;
  std::optional<std::vector<std::int32_t>> indices;
  std::optional<std::vector<std::int32_t>> vertices{};  // for an animated mesh: index of each vertex in a frame
};
void Fields(auto& json, Section& section) {
  json("texture", section.texture);
  json("positions", section.positions);
  json("uv", section.uv);
  json("indices", section.indices);
  json("vertices", section.vertices);
}

struct Geometry {
  std::vector<Section> sections;
  std::int32_t vertexCount = 0, frameCount = 0;  // without frames it is not animated
  float rate = 0;
  Vector frameMin, frameSpan;  // range of a frame's 16-bit numbers
  std::string frameAsset;
};
void Fields(auto& json, Geometry& geometry) {
  json("sections", geometry.sections);
  json("vertexCount", geometry.vertexCount);
  json("frameCount", geometry.frameCount);
  json("rate", geometry.rate);
  json("frameMin", geometry.frameMin);
  json("frameSpan", geometry.frameSpan);
  json("frameAsset", geometry.frameAsset);
}

}  // namespace orvessa::SourceSkillEffectData
