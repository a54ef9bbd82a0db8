#include "modelling/palette.h"

#include <array>
#include <limits>

namespace modelling {
namespace {

constexpr int CellSide = 24, CellsInRow = 32, Side = CellSide * CellsInRow;

// clang-format off
constexpr std::array<uint32_t, 128> Colors{
    // night, iron, slate
    0x0f181c, 0x182c46, 0x1f1c1c, 0x2c3a40, 0x34322f, 0x45423e, 0x4a4e54, 0x55666b,
    // stone
    0x5e5b55, 0x756c5c, 0x77736a, 0x8b867b, 0x989488, 0xa2967f, 0x7c8399, 0x5d7076,
    // steel, snow, linen
    0x8b9699, 0x9fa6b6, 0xaab2b5, 0xc9ccc6, 0xc6d4e2, 0xe8eef4, 0xe6e2da, 0xfff4e2,
    // plaster, sand
    0xf1ebdf, 0xe2d6bc, 0xd9c7a6, 0xc9bfaa, 0xd3bb88, 0xb89a68, 0x9a8a6c, 0xb3a98f,
    // dark wood, leather
    0x2a211e, 0x3a2a20, 0x4a3024, 0x4a3f35, 0x54402f, 0x5e4632, 0x5e4a3a, 0x6b5039,
    // light wood, earth
    0x6e5642, 0x7a5b40, 0x7a6b5a, 0x7d6650, 0x8a6a4b, 0x9b7a52, 0x8a5a30, 0xab8560,
    // tiles, rust
    0x552420, 0x6e3b2e, 0x84483a, 0x9a5540, 0x9c6350, 0xb4533c, 0xc4683a, 0xd9824a,
    // red, rose
    0x7a2a2c, 0xa8453f, 0xc8372f, 0x6a2c44, 0xb0506a, 0xdc8f9a, 0xa2838a, 0xf39a80,
    // brass, straw, flame
    0x8f7030, 0xb08a3a, 0xd2a445, 0xc9a661, 0xe8cf6a, 0xf2b867, 0xffcf96, 0xf58f35,
    // skin
    0xf3d2b8, 0xe6b896, 0xf0ac8c, 0xcf9d7c, 0xb57f5e, 0x8d95ab, 0x7f9468, 0x9aa582,
    // needles, shade
    0x1f3328, 0x2c4634, 0x3f5850, 0x3b5a38, 0x4c6650, 0x55624e, 0x4e6260, 0x6f8572,
    // leaves, grass
    0x44502c, 0x4f7038, 0x5c6b45, 0x66843f, 0x6c7840, 0x7e8a48, 0x86964a, 0xa3a85a,
    // moss, shallows
    0x5a9a5c, 0x8ed1a5, 0x1c3c44, 0x2f5558, 0x2f7478, 0x4f8f8c, 0x7fb5b0, 0xb5dcd8,
    // sea, cloth
    0x24406a, 0x34506a, 0x3a6f9e, 0x4a6a86, 0x5a6680, 0x6a8fb0, 0x8dbfe6, 0x3f56a0,
    // dusk, violet
    0x2e2a44, 0x4a3a66, 0x6c4f8f, 0x8f78b8, 0xc3a8ec, 0x5c4a58, 0x7a6478, 0xa6929a,
    // what shines, and both ends
    0xffe9a8, 0x5fd0e8, 0x9be060, 0xe060b0, 0x4a90f0, 0xf05a38, 0xffffff, 0x000000};
// clang-format on
/// Of linear light; close together round the colour itself, where the facets of one paint differ.
constexpr std::array Shades{0.66f, 0.76f, 0.85f, 0.92f, 0.96f, 1.0f, 1.05f, 1.15f};

/// Oklab: distances in it are about what the eye sees, and scaling light by k scales it by the cube root of k.
Vec3 Perceived(Vec3 c) {
  const float l = std::cbrt(0.4122215f * c.r + 0.5363325f * c.g + 0.0514460f * c.b),
              m = std::cbrt(0.2119035f * c.r + 0.6806995f * c.g + 0.1073970f * c.b),
              s = std::cbrt(0.0883025f * c.r + 0.2817188f * c.g + 0.6299787f * c.b);
  return {0.2104543f * l + 0.7936178f * m - 0.0040720f * s, 1.9779985f * l - 2.4285922f * m + 0.4505937f * s,
          0.0259040f * l + 0.7827718f * m - 0.8086758f * s};
}

Vec3 LightOf(size_t cell) { return glm::min(Rgb(Colors[cell / Shades.size()]) * Shades[cell % Shades.size()], 1.0f); }

size_t NearestCell(Vec3 light) {
  static const auto cells = [] {
    std::array<Vec3, Colors.size() * Shades.size()> all;
    for (size_t cell = 0; cell < all.size(); ++cell) all[cell] = Perceived(LightOf(cell));
    return all;
  }();
  const Vec3 wanted = Perceived(glm::clamp(light, 0.0f, 1.0f));
  const auto nearest = [](size_t count, const auto& offsetOf) {
    size_t best = 0;
    float least = std::numeric_limits<float>::max();
    for (size_t i = 0; i < count; ++i) {
      const Vec3 offset = offsetOf(i);
      if (const float distance = glm::dot(offset, offset); distance < least) best = i, least = distance;
    }
    return best;
  };
  // First the colour whose line of shades passes nearest, then the shade on it.
  const size_t first =
      Shades.size() * nearest(Colors.size(), [&](size_t color) {
        const Vec3 dark = cells[color * Shades.size()], line = cells[(color + 1) * Shades.size() - 1] - dark;
        const float length = glm::dot(line, line);
        return dark + line * (length > 0 ? Saturate(glm::dot(wanted - dark, line) / length) : 0) - wanted;
      });
  return first + nearest(Shades.size(), [&](size_t shade) { return cells[first + shade] - wanted; });
}

}  // namespace

const std::shared_ptr<const Raster>& Palette() {
  static const auto palette = [] {
    Raster picture{Side, Side, std::vector<uint8_t>(4 * Side * Side, 255)};
    for (int cell = 0; cell < CellsInRow * CellsInRow; ++cell) {
      for (int channel = 0; channel < 3; ++channel) {
        const auto shown = uint8_t(std::lround(255 * ToShown(LightOf(cell)[channel])));
        for (int i = 0; i < CellSide * CellSide; ++i) {
          const int x = cell % CellsInRow * CellSide + i % CellSide, y = cell / CellsInRow * CellSide + i / CellSide;
          picture.rgba[4 * (y * Side + x) + channel] = shown;
        }
      }
    }
    return std::make_shared<const Raster>(std::move(picture));
  }();
  return palette;
}

Vec2 PaletteUv(Vec3 light) {
  const size_t cell = NearestCell(light), row = cell / CellsInRow;
  return {(float(cell % CellsInRow) + 0.5f) / CellsInRow, 1 - (float(row) + 0.5f) / CellsInRow};
}

}  // namespace modelling
