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

// Whole pixels, y up from the baseline; uv as in Sprite.
struct Glyph {
  int minX = 0, minY = 0, maxX = 0, maxY = 0, advance = 0;
  Rect uv{0, 0, 0, 0};
};

// Whole pixels: a line is `height` high, and its baseline lies `ascent` below its top.
struct LineMetrics {
  int ascent = 0, height = 0;
};

// One line, laid out; kept by whoever shows it.
struct TextRun {
  struct Placed {
    Rect box, uv;  // box: y up from the baseline
    float end;     // the pen after it
  };
  std::vector<Placed> glyphs;
  float width = 0;
  std::uint32_t revision = 0;  // of the atlas; another one means: lay out again
};

// Glyphs of all fonts and sizes, in one atlas. Whoever draws them lays everything out, compares Revision, lays out
// once more if it moved, and draws.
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

  // None for control characters and private signs. `outline` widens the sign by so many pixels on all sides.
  std::optional<Glyph> Find(const Font& font, char32_t sign, int pixelSize, bool bold = false, float outline = 0);
  // The advance that Find would give, or 0. It draws nothing into the atlas.
  int Advance(const Font& font, char32_t sign, int pixelSize, bool bold = false);
  // The sum of the advances. None for a text with a sign that shows nothing, such as a line feed or a tab.
  std::optional<int> LineWidth(const Font& font, std::string_view text, int pixelSize, bool bold = false) const;
  // False where the "missing" box would be shown.
  bool Has(const Font& font, char32_t sign, bool bold = false) const;
  LineMetrics Line(const Font& font, int pixelSize) const;
  // A run that is too wide ends with an ellipsis.
  void LayOut(TextRun& run, const Font& font, std::string_view text, int pixelSize, float maxWidth = INFINITY);

  // Rises whenever coordinates given out earlier are void.
  std::uint32_t Revision() const;
  // An R8 texture; none without a renderer. Ask anew for each drawing: the call uploads the rows that have changed,
  // and after growing it is another texture.
  Ref<Texture> Atlas() const;

 private:
  struct State;
  std::unique_ptr<State> state;
};

}  // namespace engine
