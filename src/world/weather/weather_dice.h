#pragma once

#include <cstdint>

// Random numbers for weather, sea and sky. They must be identical for all players: no constant here may change.
namespace orvessa {

constexpr std::uint32_t WeatherHash(std::uint32_t a, std::uint32_t b, std::uint32_t c) {
  std::uint32_t h = a * 0x9E3779B1u ^ b * 0x85EBCA77u ^ c * 0xC2B2AE3Du;
  h = (h ^ h >> 15) * 0x2C1B3C6Du;
  h = (h ^ h >> 12) * 0x297A2D39u;
  return h ^ h >> 15;
}

struct WeatherDice {
  // Returns a number from 0 up to, but not including, 1.
  constexpr float Next() {
    state ^= state << 13;
    state ^= state >> 17;
    state ^= state << 5;
    return float(state & 0xFFFFFF) / 16777216;
  }

  std::uint32_t state;  // never 0
};

struct SkyDice {
  // Returns a number from 0 up to, but not including, 1.
  constexpr float Next() {
    state = (state ^ state >> 16) * 0x7FEB352Du;
    state = (state ^ state >> 15) * 0x846CA68Bu;
    state ^= state >> 16;
    return float(state >> 8) / 16777216;
  }

  std::uint32_t state;
};

}  // namespace orvessa
