#pragma once

#include <cmath>
#include <cstdint>
#include <memory>
#include <optional>
#include <span>
#include <string>
#include <string_view>
#include <vector>

#include "engine/math.h"
#include "engine/scene/object.h"

namespace engine {

class Texture;

// Several faces: the first that has a sign draws it.
class Font;

// A glyph, in whole pixels, y up from the baseline; `uv` as in Sprite.
struct Glyph {
  int minX = 0, minY = 0, maxX = 0, maxY = 0, advance = 0;
  Rect uv{0, 0, 0, 0};
};

// In whole pixels: a line is `height` high, and its baseline lies `ascent` below its top.
struct LineMetrics {
  int ascent = 0, height = 0;
};

// A line of text with its layout, stored by the code that draws it.
struct TextRun {
  struct Placed {
    Rect box, uv;  // box: y up from the baseline
    float end;     // position of the pen after the glyph
  };
  std::vector<Placed> glyphs;
  float width = 0;
  std::uint32_t revision = 0;  // atlas revision of the layout; once it differs, lay the line out again
};

// The glyphs of all fonts and sizes, in one atlas. To draw text, lay everything out and compare Revision; if it has
// changed, lay everything out once more, then draw.
class Fonts {
 public:
  static constexpr int MaxPixelSize = 512;  // larger sizes, and those below 1, are clamped

  // `drawn` false: there is no renderer, so no texture is made.
  explicit Fonts(bool drawn = false);
  ~Fonts();

  // Paths of "ttf" resources. NotFoundError for a missing one, DataError for a broken one.
  // Without bold paths, bold text is drawn with the plain faces.
  std::shared_ptr<const Font> Load(std::span<const std::string> facePaths, std::span<const std::string> boldPaths);
  // The program's own font, loaded at the first call.
  const std::shared_ptr<const Font>& Default();

  // Empty for control and private-use characters. `outline` widens the glyph by that many pixels on all sides.
  std::optional<Glyph> Find(const Font& font, char32_t sign, int pixelSize, bool bold = false, float outline = 0);
  // The advance that Find would give, or 0. It draws nothing into the atlas.
  int Advance(const Font& font, char32_t sign, int pixelSize, bool bold = false);
  // The sum of the advances. None for a text with a sign that shows nothing, such as a line feed or a tab.
  std::optional<int> LineWidth(const Font& font, std::string_view text, int pixelSize, bool bold = false) const;
  // False where the "missing" box would be shown.
  bool Has(const Font& font, char32_t sign, bool bold = false) const;
  LineMetrics Line(const Font& font, int pixelSize) const;
  // Lays out one line; text wider than `maxWidth` ends with an ellipsis.
  void LayOut(TextRun& run, const Font& font, std::string_view text, int pixelSize, float maxWidth = INFINITY);

  // Increases whenever coordinates returned earlier become invalid.
  std::uint32_t Revision() const;
  // An R8 texture; empty without a renderer. Call this for each drawing: it uploads the rows that have changed, and
  // returns another texture after the atlas has grown.
  Ref<Texture> Atlas() const;

 private:
  struct State;
  std::unique_ptr<State> state;
};

}  // namespace engine
