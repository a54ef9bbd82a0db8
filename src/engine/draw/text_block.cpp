/*
 * Lays out text as lines of signs, paints it, and translates between byte offsets in the text and
 * positions on the screen. LayOut turns the text into cells, each with an advance and a look, then
 * groups them into lines and shortens these if asked. Place or PlaceScrolled must follow, since
 * painting, carets, selections and NearestPlace read the corners they set. Inside, lengths are
 * whole or fractional pixels; they are converted from units on the way in and back on the way out.
 */
#include "engine/draw/text_block.h"

#include <algorithm>

#include "engine/base.h"
#include "engine/draw/markup.h"
#include "engine/draw/shapes.h"
#include "engine/draw/signs.h"
#include "runtime/text.h"

namespace engine {
namespace {

// Tolerance in units: the layout passes measured sizes back with the rounding errors of its sums.
constexpr float FitSlack = 0.01f;
constexpr float ItalicSlant = 0.2126f;  // tan 12°
constexpr float SelectionAlpha = 0.3f;
constexpr int SizePerUnderlinePixel = 14;

bool IsBlankSign(char32_t sign) { return sign == U' ' || sign == U'\t'; }
Vec2 Whole(Vec2 pixels) { return glm::floor(pixels + 0.5f); }

int PixelSizeOf(float units, float scale) {
  return int(std::clamp(units * scale + 0.5f, 1.0f, float(Fonts::MaxPixelSize)));
}

}  // namespace

TextBlock& TextBlock::Scratch() {
  // Shared by the whole thread: Measure may lay out its text here too, which replaces a layout
  // still in use.
  thread_local TextBlock block;
  return block;
}

Vec2 TextBlock::Measure(Fonts& source, std::string_view text, const TextFormat& format, float maxWidth) {
  const Font& font = format.font ? *format.font : *source.Default();
  const int pixelSize = PixelSizeOf(format.size, format.pixelsPerUnit);
  // Spares the layout if Fonts can tell the width of the text as a single line, and that line fits
  // or may not wrap.
  if (const auto width = format.markup ? std::nullopt : source.LineWidth(font, text, pixelSize, format.bold)) {
    const int height = source.Line(font, pixelSize).height;
    if (!format.wrap || float(*width) <= (maxWidth + FitSlack) * format.pixelsPerUnit)
      return Vec2(*width, height) / format.pixelsPerUnit;
  }
  TextFormat whole = format;
  // Without an ellipsis and with endless height nothing is cut off, so the size is what the whole
  // text needs.
  whole.ellipsis = false;
  Scratch().LayOut(source, text, whole, {maxWidth, INFINITY});
  return Scratch().Size();
}

void TextBlock::LayOut(Fonts& source, std::string_view text, const TextFormat& newFormat, Vec2 room) {
  // The fonts are still needed for painting, so they must outlive the use of this layout. The text
  // need not: cells hold its signs and byte offsets.
  fonts = &source;
  format = newFormat;
  if (!format.font) format.font = source.Default().get();
  length = text.size();
  cells.clear();
  lines.clear();
  // Look 0 is the plain format, which gives an empty text its height.
  looks.assign(1, {PixelSizeOf(format.size, format.pixelsPerUnit), format.bold, false, false, {}});
  if (format.markup) {
    ReadMarkup(text, [&](std::string_view stretch, const MarkupState& state) {
      // The offset counts from the start of the full text, markup included. This needs stretches
      // that are views into `text`.
      Append(stretch, std::size_t(stretch.data() - text.data()), state);
    });
  } else {
    Append(text, 0, {});
  }
  const Vec2 pixels = (room + FitSlack) * format.pixelsPerUnit;
  BreakLines(format.wrap ? pixels.x : INFINITY);
  if (format.ellipsis) Shorten(pixels);
}

void TextBlock::Append(std::string_view stretch, std::size_t place, const MarkupState& state) {
  const Look look{PixelSizeOf(state.size.value_or(format.size), format.pixelsPerUnit), format.bold || state.bold,
                  state.italic, state.underlined, state.color};
  const auto lookIndex = std::uint32_t(looks.size());
  looks.push_back(look);
  for (std::size_t at = 0; at < stretch.size();) {
    const Sign sign = SignAt(stretch, at);
    const int advance = fonts->Advance(*format.font, sign.code == U'\t' ? U' ' : sign.code, look.pixelSize, look.bold);
    cells.push_back({sign.code, std::uint32_t(place + at), lookIndex, advance});
    at += sign.length;
  }
}

// True for a blank inside an amount such as "× 1 234", where no line may break.
bool TextBlock::IsWithinAmount(std::size_t blank) const {
  const auto isDigit = [&](std::size_t i) {
    return i < cells.size() && cells[i].sign >= U'0' && cells[i].sign <= U'9';
  };
  if (blank == 0 || !isDigit(blank + 1)) return false;
  // Exactly three digits must follow: "1 234" holds together, but "10 2024" may break.
  const bool groups = isDigit(blank - 1) && isDigit(blank + 2) && isDigit(blank + 3) && !isDigit(blank + 4);
  return groups || cells[blank - 1].sign == U'×';
}

void TextBlock::BreakLines(float maxWidth) {
  std::size_t first = 0, word = 0;  // where the line and its last word begin
  int width = 0;
  // Blanks before a break belong to no line but stay in `cells`, so their places in the text can
  // still be found.
  const auto breakAt = [&](std::size_t end, std::size_t next) {
    while (end > first && IsBlankSign(cells[end - 1].sign)) --end;
    AddLine(first, end);
    first = word = next;
  };
  for (std::size_t i = 0; i < cells.size(); ++i) {
    const Cell& cell = cells[i];
    if (cell.sign == U'\n') {
      breakAt(i, i + 1);
      width = 0;
      continue;
    }
    // A blank may run past the edge without a break; the word after it then moves to the next
    // line.
    if (IsBlankSign(cell.sign) && !IsWithinAmount(i)) {
      word = i + 1;
    } else {
      // A second time, if the word is longer than a line.
      while (i > first && cell.advance > 0 && float(width + cell.advance) > maxWidth) {
        // Moves the whole word down, or splits it here if it already begins the line. With signs
        // 10 wide and room for 50, "ab cdefgh" first breaks before "c", then before "h". A sign
        // wider than the line gets a line to itself, as `i > first` ends the loop.
        const std::size_t next = word > first ? word : i;
        breakAt(next, next);
        width = WidthOf(first, i);
      }
    }
    width += cell.advance;
  }
  std::size_t end = cells.size();
  while (end > first && IsBlankSign(cells[end - 1].sign) && float(width) > maxWidth) width -= cells[--end].advance;
  // This runs for an empty text too, so there is at least one line after LayOut. CaretAt and
  // NearestPlace rely on that.
  AddLine(first, end);
}

void TextBlock::AddLine(std::size_t first, std::size_t end) {
  int size = looks[LookNear(first)].pixelSize;
  for (std::size_t i = first; i < end; ++i) size = std::max(size, looks[cells[i].look].pixelSize);
  const LineMetrics metrics = fonts->Line(*format.font, size);
  const float top = lines.empty() ? 0 : lines.back().corner.y + float(lines.back().height);
  lines.push_back({first, end, WidthOf(first, end), metrics.ascent, metrics.height, false, {0, top}});
}

void TextBlock::Shorten(Vec2 room) {
  // The first line stays even if it is too tall. If others were dropped, the last one left gets an
  // ellipsis although it may fit.
  const std::size_t all = lines.size();
  while (lines.size() > 1 && lines.back().corner.y + float(lines.back().height) > room.y) lines.pop_back();
  for (Line& line : lines) {
    if (float(line.width) > room.x || (lines.size() < all && &line == &lines.back())) EndWithEllipsis(line, room.x);
  }
}

void TextBlock::EndWithEllipsis(Line& line, float maxWidth) {
  // The ellipsis is measured anew each time, since it takes the look of the last sign left. With
  // signs and ellipsis 10 wide and room for 50, seven signs become four and the ellipsis. If no
  // sign fits, the ellipsis stands alone, even if it is too wide.
  while (line.end > line.first &&
         (IsBlankSign(cells[line.end - 1].sign) || float(line.width + EllipsisOf(line).advance) > maxWidth))
    line.width -= cells[--line.end].advance;
  line.width += EllipsisOf(line).advance;
  line.ellipsis = true;
}

TextBlock::Cell TextBlock::EllipsisOf(const Line& line) const {
  const std::uint32_t look = LookNear(line.end > line.first ? line.end - 1 : line.first);
  return {EllipsisSign, 0, look, fonts->Advance(*format.font, EllipsisSign, looks[look].pixelSize, looks[look].bold)};
}

std::uint32_t TextBlock::LookNear(std::size_t cell) const { return cell < cells.size() ? cells[cell].look : 0; }

int TextBlock::WidthOf(std::size_t first, std::size_t end) const {
  int width = 0;
  for (std::size_t i = first; i < end; ++i) width += cells[i].advance;
  return width;
}

Vec2 TextBlock::Size() const {
  Vec2 size(0);
  for (const Line& line : lines) size = {std::max(size.x, float(line.width)), size.y + float(line.height)};
  return size / format.pixelsPerUnit;
}

std::string TextBlock::Shown() const {
  std::string shown;
  // Breaks made by wrapping come out as '\n' too, without the blanks dropped there.
  for (const Line& line : lines) {
    if (&line != &lines.front()) shown += '\n';
    for (std::size_t i = line.first; i < line.end; ++i) AppendCodePoint(shown, cells[i].sign);
    if (line.ellipsis) AppendCodePoint(shown, EllipsisSign);
  }
  return shown;
}

void TextBlock::Place(const Rect& box) {
  const float scale = format.pixelsPerUnit;
  // `align` is the share of the spare room that goes before the text: 0.5 puts a text 40 high into
  // a box of 100 with 30 above it.
  float top = (box.y + (box.height - Size().y) * format.align.y) * scale;
  for (Line& line : lines) {
    line.corner = Whole({box.x * scale + (box.width * scale - float(line.width)) * format.align.x, top});
    // Counting from the rounded corner keeps the lines whole pixels apart.
    top = line.corner.y + float(line.height);
  }
}

void TextBlock::Paint(Painter& painter, const TextInk& ink) const {
  const float scale = format.pixelsPerUnit;
  const float outline = ink.outline.a > 0 ? ink.outlineWidth * scale : 0;
  shapes::Mesh& mesh = shapes::Mesh::Scratch();
  // From back to front in one mesh. The shadow is as wide as the outlined text, and only the last
  // layer takes colours from markup.
  if (ink.shadow.a > 0) PaintLayer(mesh, {Whole(ink.shadowOffset * scale), outline, ink.shadow, false});
  if (outline > 0) PaintLayer(mesh, {{0, 0}, outline, ink.outline, false});
  PaintLayer(mesh, {{0, 0}, 0, ink.color, true});
  for (DrawVertex& vertex : mesh.vertices) vertex.position /= scale;
  painter.Target().Add(mesh.vertices, mesh.indices, {});
}

void TextBlock::PaintLayer(shapes::Mesh& mesh, const Layer& layer) const {
  for (const Line& line : lines) {
    Vec2 pen = line.corner + layer.offset + Vec2(0, line.ascent);
    for (std::size_t i = line.first; i < line.end; ++i) {
      PaintCell(mesh, layer, cells[i], pen);
      pen.x += float(cells[i].advance);
    }
    if (line.ellipsis) PaintCell(mesh, layer, EllipsisOf(line), pen);
  }
}

void TextBlock::PaintCell(shapes::Mesh& mesh, const Layer& layer, const Cell& cell, Vec2 pen) const {
  const Look& look = looks[cell.look];
  Color color = layer.color;
  // Markup replaces the hue, but its alpha is multiplied, so that fading the text also fades its
  // coloured parts.
  if (layer.takesMarkupColors && look.color)
    color = {look.color->r, look.color->g, look.color->b, look.color->a * color.a};
  const std::uint32_t packed = Pack(color);

  const std::optional<Glyph> glyph = fonts->Find(*format.font, cell.sign, look.pixelSize, look.bold, layer.outline);
  if (glyph && glyph->maxX > glyph->minX) {
    // Slants the glyph about the baseline: what reaches below it moves left, what rises above it
    // moves right. With minY = -4 and maxY = 12 the lower edge shifts by -0.85 and the upper one
    // by 2.55.
    const float slant = look.italic ? ItalicSlant : 0, height = float(glyph->maxY - glyph->minY);
    mesh.Rectangle({pen.x + float(glyph->minX) + float(glyph->minY) * slant, pen.y - float(glyph->maxY),
                    float(glyph->maxX - glyph->minX), height},
                   packed, glyph->uv, GlyphSource, height * slant);
  }
  if (look.underlined) {
    const auto thickness = float(std::max(1, look.pixelSize / SizePerUnderlinePixel));
    // The outline widens the underline upwards and downwards but not sideways, so that the pieces
    // of neighbouring cells meet without overlapping.
    mesh.Rectangle({pen.x, pen.y + thickness - layer.outline, float(cell.advance), thickness + 2 * layer.outline},
                   packed);
  }
}

void TextBlock::PlaceScrolled(const Rect& box, Vec2 scroll) {
  // The box grows by what the text exceeds it in the scrolling direction. A text 160 wide in a box
  // of 100 is thus placed in 160, and starts at the left edge for scroll 0 whatever its alignment.
  const Vec2 size = box.Size() + ScrollLimit(box);
  Place({box.x - scroll.x, box.y - scroll.y, size.x, size.y});
}

Vec2 TextBlock::ScrollLimit(const Rect& box) const {
  // Text that wraps scrolls only vertically, other text only sideways.
  return glm::max(Size() - box.Size(), Vec2(0)) * Vec2(!format.wrap, format.wrap);
}

Vec2 TextBlock::FitScroll(const Rect& box, Vec2 scroll, std::optional<std::size_t> caret) const {
  if (caret) {
    // The caret's position includes the scroll of the last placement, so `scroll` must be that
    // same one. A caret at 130 in a box from 0 to 100 adds 30, one at -20 takes 20 away, and one
    // inside changes nothing. If it is taller than the box, its top wins.
    const Rect at = CaretAt(*caret);
    const Vec2 beyond = glm::max(Vec2(at.MaxX() - box.MaxX(), at.MaxY() - box.MaxY()), Vec2(0));
    scroll += glm::min(at.Position() - box.Position(), beyond);
  }
  return glm::clamp(scroll, Vec2(0), ScrollLimit(box));
}

void TextBlock::PaintSelection(Painter& painter, std::size_t anchor, std::size_t caret, bool withCaret,
                               const Color& color) const {
  for (const Rect& selected : Cover(std::min(anchor, caret), std::max(anchor, caret)))
    painter.Box(selected, 0, {color.r, color.g, color.b, color.a * SelectionAlpha});
  const Rect at = CaretAt(caret);
  if (withCaret) painter.Box({at.x, at.y, CaretWidth, at.height}, 0, color);
}

std::size_t TextBlock::CellAt(std::size_t place) const {
  // Needs cells in rising order of place. A byte inside a sign or in markup leads to the next
  // cell, and one past the last cell to cells.size().
  return std::size_t(std::ranges::lower_bound(cells, place, {}, &Cell::place) - cells.begin());
}

std::size_t TextBlock::PlaceOf(std::size_t cell) const { return cell < cells.size() ? cells[cell].place : length; }

Rect TextBlock::InUnits(const Line& line, int from, int width) const {
  const float unit = 1 / format.pixelsPerUnit;
  return {(line.corner.x + float(from)) * unit, line.corner.y * unit, float(width) * unit, float(line.height) * unit};
}

Rect TextBlock::CaretAt(std::size_t place) const {
  const std::size_t cell = CellAt(place);
  // The last line that begins at or before the cell. The first line begins at cell 0, so there is
  // one. A place in text cut off by Shorten falls on the last line kept.
  const Line& line = std::ranges::upper_bound(lines, cell, {}, &Line::first)[-1];
  return InUnits(line, WidthOf(line.first, cell), 0);
}

std::size_t TextBlock::NearestPlace(Vec2 point) const {
  point *= format.pixelsPerUnit;
  // Points above the text go to the first line; the search stops short of the last, which takes
  // what lies below.
  const Line& line = *std::find_if(lines.begin(), lines.end() - 1,
                                   [&](const Line& each) { return point.y < each.corner.y + float(each.height); });
  std::size_t cell = line.first;
  for (float x = line.corner.x; cell < line.end; x += float(cells[cell++].advance)) {
    // The right half of a sign leads to the place after it. Signs without width are passed over,
    // so the caret does not land between them and the sign before.
    if (cells[cell].advance > 0 && point.x < x + float(cells[cell].advance) / 2) break;
  }
  return PlaceOf(cell);
}

std::vector<Rect> TextBlock::Cover(std::size_t from, std::size_t to) const {
  std::vector<Rect> covered;
  const std::size_t fromCell = CellAt(from), toCell = CellAt(to);
  for (const Line& line : lines) {
    // One box for each line with selected signs. Empty lines give none, nor does a range whose end
    // comes before its start.
    const std::size_t first = std::max(fromCell, line.first), end = std::min(toCell, line.end);
    if (first < end) covered.push_back(InUnits(line, WidthOf(line.first, first), WidthOf(first, end)));
  }
  return covered;
}

}  // namespace engine
