#pragma once

#include <cstdint>

// Colours of the palette that several things of the cast share.
namespace modelling::cast::paints {

constexpr uint32_t Leather = 0x5e4632, DarkLeather = 0x3a2a20, LightLeather = 0x7a5b40, Wood = 0x8a6a4b;
constexpr uint32_t Brass = 0xc9a661, OldBrass = 0xb08a3a, Steel = 0xaab2b5, DarkSteel = 0x77736a, Mail = 0x55666b;
constexpr uint32_t Linen = 0xe2d6bc, Bone = 0xf1ebdf, Soot = 0x2a211e, Charcoal = 0x45423e, Rust = 0x6e3b2e;
constexpr uint32_t Sea = 0x2f5558, Ember = 0x84483a, Moss = 0x5c6b45, Navy = 0x34506a, Violet = 0x4a3a66;

}  // namespace modelling::cast::paints
