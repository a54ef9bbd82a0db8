#pragma once

#include <string_view>

namespace engine {

// The shaders without which the engine cannot draw at all. They stand in the program, not among the resources.
enum class OwnShader { PlainShape, CanvasPicture, DrawList, FinishPicture };
constexpr int OwnShaderCount = 4;

std::string_view TextOf(OwnShader shader);

}  // namespace engine
