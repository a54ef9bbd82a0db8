#pragma once

#include <cstdint>

// Why a renderer of the world is not drawn: the bits for Renderer::Hide. The low eight are left to the actors.
namespace orvessa::hiddenFor {

inline constexpr std::uint32_t Merged = 1 << 8, Distance = 1 << 9;

// True when a renderer is hidden for a reason other than its distance, which only says where the camera was a moment
// ago.
inline bool Lasting(std::uint32_t reasons) { return (reasons & ~Distance) != 0; }

}  // namespace orvessa::hiddenFor
