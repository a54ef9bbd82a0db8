#pragma once

#include <cmath>
#include <cstdint>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "engine/draw/fonts.h"
#include "engine/draw/painter.h"

namespace engine {

struct MarkupState;
namespace shapes {
struct Mesh;
}

// The properties of a text that determine its layout.
struct TextFormat {
  const Font* font = nullptr;  // none: the program's own
  float size = 14;             // in units; rounded to whole pixels
  float pixelsPerUnit = 1;
  bool bold = false, wrap = true, markup = false, ellipsis = false;
  Vec2 align{0, 0};  // 0 left and top, 1 right and bottom
};

// The colours of a text. Without alpha there is no outline, and no shadow.
struct TextInk {
  Color color{1, 1, 1, 1};
  float outlineWidth = 0;
  Color outline{0, 0, 0, 0};
  Vec2 shadowOffset{0, 0};
  Color shadow{0, 0, 0, 0};
};

// A text broken into lines. It lays out in whole pixels, so that the measured size is the drawn one, but its interface
// uses units. Positions in the text count bytes.
class TextBlock {
 public:
  // This thread's reusable block, for callers that keep no layout.
  static TextBlock& Scratch();

  // The Size that LayOut would give without an ellipsis. Quick for a plain text of one line, as most are.
  static Vec2 Measure(Fonts& fonts, std::string_view text, const TextFormat& format, float maxWidth);

  // `fonts` and the format's font must outlive all later calls.
  void LayOut(Fonts& fonts, std::string_view text, const TextFormat& format, Vec2 room = {INFINITY, INFINITY});
  // An empty text has one empty line.
  Vec2 Size() const;
  // The visible text, with line feeds between its lines.
  std::string Shown() const;

  // Aligns the lines in a box. Until then they start at (0, 0).
  void Place(const Rect& box);
  void Paint(Painter& painter, const TextInk& ink) const;

  // ---- For text fields

  static constexpr float CaretWidth = 1;

  // Like Place, but a text that is too large starts at the corner whatever its alignment, and is moved by `scroll`:
  // vertically if it wraps, otherwise horizontally.
  void PlaceScrolled(const Rect& box, Vec2 scroll);
  Vec2 ScrollLimit(const Rect& box) const;
  // Returns the valid scroll nearest to `scroll` at which the caret, if given, is visible.
  Vec2 FitScroll(const Rect& box, Vec2 scroll, std::optional<std::size_t> caret) const;
  void PaintSelection(Painter& painter, std::size_t anchor, std::size_t caret, bool withCaret,
                      const Color& color) const;
  // The caret's rectangle: as high as its line, and without width.
  Rect CaretAt(std::size_t place) const;
  std::size_t NearestPlace(Vec2 point) const;
  // The areas covered by the characters between two positions, line by line.
  std::vector<Rect> Cover(std::size_t from, std::size_t to) const;

 private:
  struct Look {
    int pixelSize;
    bool bold, italic, underlined;
    std::optional<Color> color;
  };
  struct Cell {
    char32_t sign;
    std::uint32_t place, look;
    int advance;
  };
  struct Line {
    std::size_t first, end;  // range of its cells, without the blanks or the line feed at its end
    int width = 0, ascent = 0, height = 0;
    bool ellipsis = false;
    Vec2 corner{0, 0};
  };
  struct Layer {
    Vec2 offset;
    float outline;
    Color color;
    bool takesMarkupColors;
  };

  void Append(std::string_view stretch, std::size_t place, const MarkupState& state);
  bool IsWithinAmount(std::size_t blank) const;
  void BreakLines(float maxWidth);
  void AddLine(std::size_t first, std::size_t end);
  void Shorten(Vec2 room);
  void EndWithEllipsis(Line& line, float maxWidth);
  Cell EllipsisOf(const Line& line) const;
  std::uint32_t LookNear(std::size_t cell) const;
  int WidthOf(std::size_t first, std::size_t end) const;
  std::size_t CellAt(std::size_t place) const;
  std::size_t PlaceOf(std::size_t cell) const;
  Rect InUnits(const Line& line, int from, int width) const;
  void PaintLayer(shapes::Mesh& mesh, const Layer& layer) const;
  void PaintCell(shapes::Mesh& mesh, const Layer& layer, const Cell& cell, Vec2 pen) const;

  Fonts* fonts = nullptr;
  TextFormat format;
  std::size_t length = 0;
  std::vector<Look> looks;  // the first is that of the format
  std::vector<Cell> cells;
  std::vector<Line> lines;
};

}  // namespace engine
