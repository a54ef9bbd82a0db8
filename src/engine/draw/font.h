#pragma once

#include <array>
#include <cstdint>
#include <memory>
#include <span>
#include <string>
#include <unordered_map>
#include <vector>

namespace engine {

// The faces behind Fonts, and the one place that calls FreeType.
class Font {
 public:
  // The face that draws a character, and the character's width.
  struct Shape {
    std::uint32_t index = 0;  // in its face; 0 is the "missing" box
    std::int32_t face = -1;   // -1: not looked up yet
    float advance = 0;        // as a share of the size
  };
  // Coverage, top row first; `left` and `top` count from the pen, y up.
  struct Bitmap {
    int left = 0, top = 0, width = 0, height = 0;
    std::vector<std::uint8_t> pixels;
  };

  Font(std::uint32_t id, std::span<const std::string> facePaths, std::span<const std::string> boldPaths);
  ~Font();

  std::uint32_t Id() const { return id; }
  // As fractions of the font size.
  float Ascent() const { return ascent; }
  float LineHeight() const { return lineHeight; }

  const Shape& ShapeOf(char32_t sign, bool bold) const {
    Weight& weight = weights[bold];
    Shape& shape = sign < CommonSigns ? weight.common[sign] : weight.rare[sign];
    if (shape.face < 0) shape = LookUp(weight, sign);
    return shape;
  }
  // Empty for a blank, and for a glyph that its face cannot draw.
  Bitmap Draw(const Shape& shape, int pixelSize, float outline) const;

 private:
  struct Faces;
  // Characters below this one (Latin, Greek and Cyrillic) are looked up without hashing.
  static constexpr char32_t CommonSigns = 0x500;
  struct Weight {
    std::vector<int> faces;
    std::array<Shape, CommonSigns> common;
    std::unordered_map<char32_t, Shape> rare;
  };

  Shape LookUp(const Weight& weight, char32_t sign) const;

  std::uint32_t id;
  float ascent = 0, lineHeight = 0;
  std::unique_ptr<Faces> faces;
  mutable std::array<Weight, 2> weights;  // plain, bold
};

}  // namespace engine
