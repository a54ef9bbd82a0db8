/*
 * Turns characters into glyphs that have a place in the shared atlas, and lays out lines of text
 * with them. Find reduces a request to a key and draws a bitmap only when no usable entry has that
 * key. If the atlas is full, it grows or is repacked without the glyphs that recent frames did not
 * use. Both make earlier coordinates wrong and raise the revision, which LayOut records in each
 * run. Measuring uses only the shapes of a font and leaves the atlas alone.
 */
#include "engine/draw/fonts.h"

#include <algorithm>
#include <array>
#include <unordered_map>

#include "engine/base.h"
#include "engine/draw/font.h"
#include "engine/draw/glyph_atlas.h"
#include "engine/draw/signs.h"
#include "runtime/log.h"
#include "runtime/main_thread.h"

namespace engine {
namespace {

// Outlines are kept in quarters of a pixel.
constexpr float OutlineSteps = 4, MaxOutline = 63;

bool IsShown(char32_t sign) {
  const bool control = sign < 0x20 || (sign >= 0x7F && sign <= 0x9F), own = sign >= 0xE000 && sign <= 0xF8FF;
  const bool variation = sign >= 0xFE00 && sign <= 0xFE0F;  // says how the sign before it is to look
  return !control && !own && !variation;
}

int FittingSize(int pixelSize) { return std::clamp(pixelSize, 1, Fonts::MaxPixelSize); }
// Adding a half before the cut rounds to the nearest pixel: a share of 0.6 at size 16 is 9.6 and
// gives 10.
int ToPixels(float share, int pixelSize) { return int(share * float(FittingSize(pixelSize)) + 0.5f); }

// All signs that no face has share the key of the "missing" box.
std::uint64_t KeyOf(const Font& font, const Font::Shape& shape, int pixelSize, int outlineSteps) {
  // The fields must not overlap: the glyph index takes bits 0 to 15, the size 10 bits (512 fits),
  // the outline 8 bits (at most 63 * 4 = 252), the face 8 bits, and the font the rest. Weight is
  // left out, since the face already tells plain from bold.
  return std::uint64_t(font.Id()) << 42 | std::uint64_t(shape.face & 0xFF) << 34 | std::uint64_t(outlineSteps) << 26 |
         std::uint64_t(pixelSize) << 16 | (shape.index & 0xFFFF);
}

}  // namespace

struct Fonts::State {
  struct Entry {
    int left = 0, bottom = 0;
    GlyphAtlas::Spot spot;
    int usedInFrame = 0;
    bool homeless = false;  // did not fit into the atlas; tried again in another frame
  };

  // A blank gets an entry with an empty spot, so it is not drawn again. Bitmaps have their top row
  // first and the atlas its bottom row, so the copy starts at the last row and steps back: with 5
  // by 3 pixels, at 10, 5 and 0. The loop ends because the atlas grows only once and DropUnused
  // fails when nothing is left to drop.
  Entry Make(const Font::Bitmap& bitmap) {
    if (bitmap.pixels.empty()) return {};
    const std::uint8_t* bottomRow = &bitmap.pixels[bitmap.pixels.size() - std::size_t(bitmap.width)];
    do {
      if (const auto spot = atlas.Put(bitmap.width, bitmap.height, bottomRow, -bitmap.width))
        return {bitmap.left, bitmap.top - bitmap.height, *spot};
    } while (MakeRoom());
    if (!std::exchange(warned, true)) LogWarning("[Fonts] One frame needs more glyphs than the atlas holds");
    return {.homeless = true};
  }

  bool MakeRoom() {
    if (!atlas.Grow() && !DropUnused()) return false;
    // Growth counts as well, because `uv` is a share of the atlas size: x = 512 is 0.5 of 1024 but
    // 0.25 of 2048.
    ++revision;
    return true;
  }

  // Keeps what this frame and the one before it used; in frame 100, entries last used in 98 or
  // earlier go. The rest is packed again from the old bitmap.
  bool DropUnused() {
    const int lastFrame = MainThread::Frame() - 1;
    if (std::erase_if(entries, [&](const auto& entry) { return entry.second.usedInFrame < lastFrame; }) == 0)
      return false;
    std::vector<Entry*> kept;
    for (auto& [key, entry] : entries) {
      if (entry.spot.width > 0) kept.push_back(&entry);
    }
    // Tallest first, so that glyphs of similar height follow each other and fill the same shelves.
    std::ranges::sort(kept, std::greater(), [](const Entry* entry) { return entry->spot.height; });
    const std::vector<std::uint8_t> old = atlas.Restart();
    for (Entry* entry : kept) {
      const auto [x, y, width, height] = entry->spot;
      const auto spot = atlas.Put(width, height, old.data() + y * atlas.Size() + x, atlas.Size());
      // Repacking in another order may leave a glyph without room. It then gets an empty spot, and
      // Find draws it again in a later frame.
      entry->spot = spot.value_or(GlyphAtlas::Spot{});
      entry->homeless = !spot;
    }
    return true;
  }

  bool drawn = false, warned = false;
  std::uint32_t revision = 1, fontCount = 0;
  std::shared_ptr<const Font> standard;
  std::unordered_map<std::uint64_t, Entry> entries;
  GlyphAtlas atlas;
};

Fonts::Fonts(bool drawn) : state(std::make_unique<State>()) { state->drawn = drawn; }
Fonts::~Fonts() = default;

std::shared_ptr<const Font> Fonts::Load(std::span<const std::string> facePaths,
                                        std::span<const std::string> boldPaths) {
  // A new id for each load keeps entries of a released font from matching a later one.
  return std::make_shared<const Font>(++state->fontCount, facePaths, boldPaths);
}

const std::shared_ptr<const Font>& Fonts::Default() {
  if (!state->standard) {
    const std::array<std::string, 3> plain{"Fonts/NotoSans-Regular", "Fonts/NotoSansSymbols2-Regular",
                                           "Fonts/NotoSansMath-Regular"};
    const std::array<std::string, 3> bold{"Fonts/NotoSans-Bold", plain[1], plain[2]};
    state->standard = Load(plain, bold);
  }
  return state->standard;
}

std::optional<Glyph> Fonts::Find(const Font& font, char32_t sign, int pixelSize, bool bold, float outline) {
  if (!IsShown(sign)) return std::nullopt;
  pixelSize = FittingSize(pixelSize);
  const Font::Shape& shape = font.ShapeOf(sign, bold);
  // Rounds up to the next step: 1.1 pixels are 4.4 quarters, so 5 are kept and 1.25 pixels drawn.
  const int outlineSteps = outline > 0 ? int(std::ceil(std::min(outline, MaxOutline) * OutlineSteps)) : 0;
  const std::uint64_t key = KeyOf(font, shape, pixelSize, outlineSteps);
  const int frame = MainThread::Frame();

  auto found = state->entries.find(key);
  // A homeless glyph is tried once per frame; further calls in that frame return an empty box with
  // the right advance.
  if (found == state->entries.end() || (found->second.homeless && found->second.usedInFrame != frame)) {
    const State::Entry made = state->Make(font.Draw(shape, pixelSize, float(outlineSteps) / OutlineSteps));
    found = state->entries.insert_or_assign(key, made).first;
  }
  State::Entry& entry = found->second;
  entry.usedInFrame = frame;

  const auto [x, y, width, height] = entry.spot;
  // Read after Make, which may have enlarged the atlas.
  const float texel = 1 / float(state->atlas.Size());
  return Glyph{entry.left,
               entry.bottom,
               entry.left + width,
               entry.bottom + height,
               ToPixels(shape.advance, pixelSize),
               {float(x) * texel, float(y) * texel, float(width) * texel, float(height) * texel}};
}

int Fonts::Advance(const Font& font, char32_t sign, int pixelSize, bool bold) {
  return IsShown(sign) ? ToPixels(font.ShapeOf(sign, bold).advance, pixelSize) : 0;
}

// Rounds each advance by itself, as Find does, so that the sum agrees with the pen in LayOut:
// three advances of 9.6 give 30, not 29.
std::optional<int> Fonts::LineWidth(const Font& font, std::string_view text, int pixelSize, bool bold) const {
  int width = 0;
  for (std::size_t at = 0; at < text.size();) {
    const Sign sign = SignAt(text, at);
    if (!IsShown(sign.code)) return std::nullopt;
    width += ToPixels(font.ShapeOf(sign.code, bold).advance, pixelSize);
    at += sign.length;
  }
  return width;
}

bool Fonts::Has(const Font& font, char32_t sign, bool bold) const { return font.ShapeOf(sign, bold).index != 0; }

LineMetrics Fonts::Line(const Font& font, int pixelSize) const {
  return {ToPixels(font.Ascent(), pixelSize), ToPixels(font.LineHeight(), pixelSize)};
}

void Fonts::LayOut(TextRun& run, const Font& font, std::string_view text, int pixelSize, float maxWidth) {
  // Set first: if the atlas changes half-way through, the run counts as stale.
  run.revision = state->revision;
  run.glyphs.clear();
  run.width = 0;
  const auto append = [&](char32_t sign) {
    const std::optional<Glyph> glyph = Find(font, sign, pixelSize);
    if (!glyph) return;
    const Rect box{run.width + float(glyph->minX), float(glyph->minY), float(glyph->maxX - glyph->minX),
                   float(glyph->maxY - glyph->minY)};
    run.width += float(glyph->advance);
    run.glyphs.push_back({box, glyph->uv, run.width});
  };
  for (std::size_t at = 0; at < text.size() && run.width <= maxWidth;) {
    const Sign sign = SignAt(text, at);
    append(sign.code);
    at += sign.length;
  }
  if (run.width <= maxWidth) return;

  // Makes room for the ellipsis. With a limit of 50, an ellipsis of 12 and glyphs ending at 30, 40
  // and 52, the last two go and the line ends at 42. If nothing fits, the ellipsis stands alone,
  // even when it is wider than the limit.
  const auto ellipsis = float(Advance(font, EllipsisSign, pixelSize));
  while (!run.glyphs.empty() && run.glyphs.back().end + ellipsis > maxWidth) run.glyphs.pop_back();
  run.width = run.glyphs.empty() ? 0 : run.glyphs.back().end;
  append(EllipsisSign);
}

std::uint32_t Fonts::Revision() const { return state->revision; }

Ref<Texture> Fonts::Atlas() const { return state->drawn ? state->atlas.Uploaded() : Ref<Texture>(); }

}  // namespace engine
