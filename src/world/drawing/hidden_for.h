#pragma once

#include <cstdint>

// Why a renderer of the world is not drawn: the bits for Renderer::Hide. The low eight are left to the actors.
namespace orvessa::hiddenFor {

inline constexpr std::uint32_t Merged = 1 << 8, Distance = 1 << 9;

// What is hidden for its distance alone counts as drawn: that says only where the camera was a moment ago.
inline bool Lasting(std::uint32_t reasons) { return (reasons & ~Distance) != 0; }

}  // namespace orvessa::hiddenFor
