/*
 * Binary size units as 64-bit constants, so that products with them are computed in 64 bits.
 */
#pragma once

#include <cstdint>

namespace orvessa {

inline constexpr std::int64_t Kibibyte = 1024;
inline constexpr std::int64_t Mebibyte = 1024 * Kibibyte;

}  // namespace orvessa
