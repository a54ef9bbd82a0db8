#pragma once

#include <string_view>

namespace engine {

// The shaders that the engine cannot draw without. They are part of the executable, not resources.
enum class OwnShader { PlainShape, CanvasPicture, DrawList, FinishPicture };
constexpr int OwnShaderCount = 4;

std::string_view TextOf(OwnShader shader);

}  // namespace engine
