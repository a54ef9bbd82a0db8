#pragma once

#include <array>
#include <cstdint>
#include <string>
#include <string_view>

#include "engine/render/shader.h"
#include "engine/render/shader_source.h"

namespace engine {

// Locations and units shared by the engine and the code that it adds to every shader.
constexpr int BonesLocation = 8, WeightsLocation = 9;  // attributes lie at their own numbers
constexpr int FrameDataUnit = 0, ShadowUnit = 1, FirstPropertyUnit = 2;
constexpr int FrameDataWidth = 1024;

// The uniform block of a view, field for field.
struct ViewValues {
  Mat4 viewProjection{1}, worldToShadow{1};
  Vec4 cameraAndTime{0};
  Vec4 screenAndFog{0};  // width, height, start of the fog, its growth per metre
  Vec4 sunDirection{0}, sunColor{0}, fogColor{0};
  Vec4 shadow{0};  // strength, metres per texel, distance
  std::array<Vec4, 9> probe{};
  bool operator==(const ViewValues&) const = default;
};

enum class ShaderStage { Vertex, Fragment };

// All the GLSL of one stage of one variant.
std::string StageCode(const ShaderSource& source, int pass, std::uint64_t keywordBits, Geometry geometry,
                      ShaderStage stage);
// A compiler's log with its line numbers replaced by file names and the line numbers in these files.
std::string WithFileNames(std::string_view log, const ShaderSource& source);

}  // namespace engine
