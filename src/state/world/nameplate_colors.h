#pragma once

#include <cstdint>

namespace orvessa {

struct WorldEntity;

// Colours as the server packs them: red in the lowest byte, then green, then blue.
struct NameplateColors {
  static constexpr std::uint32_t Default = 0xFFFFFF;

  static std::uint32_t Resolve(std::uint32_t packed, bool known) { return known ? packed & 0xFFFFFF : Default; }
  static std::uint8_t Red(std::uint32_t packed) { return packed & 0xFF; }
  static std::uint8_t Green(std::uint32_t packed) { return packed >> 8 & 0xFF; }
  static std::uint8_t Blue(std::uint32_t packed) { return packed >> 16 & 0xFF; }

  // Outlaws are red and flagged players purple; a flag that is about to end blinks once a second.
  static std::uint32_t ActorName(const WorldEntity& actor, double now);
};

}  // namespace orvessa
