/*
 * Packs glyph bitmaps side by side on horizontal shelves and keeps a texture in step with them.
 * Put finds a shelf, copies the rows and widens the range of changed rows, which Uploaded sends
 * and then resets. The shelves hold all knowledge of free room, so clearing them is what empties
 * the atlas.
 */
#include "engine/draw/glyph_atlas.h"

#include <algorithm>
#include <utility>

#include "engine/render/texture.h"

namespace engine {
namespace {

// Empty pixels between glyphs, so that stretched text does not sample its neighbours.
constexpr int Gap = 1;
// Glyphs of nearly the same height share a shelf.
constexpr int ShelfStep = 4;

std::size_t At(int x, int y, int size) { return std::size_t(y) * std::size_t(size) + std::size_t(x); }

}  // namespace

GlyphAtlas::GlyphAtlas() = default;
GlyphAtlas::~GlyphAtlas() = default;

// Prefers the lowest shelf that fits, but not one much too tall: a height of 18 is rounded to 20
// and accepts shelves up to 25. Otherwise it opens a new shelf, and takes the taller one only when
// no new one fits. Null means no room.
GlyphAtlas::Shelf* GlyphAtlas::ShelfFor(int width, int height) {
  const int wanted = (height + ShelfStep - 1) / ShelfStep * ShelfStep;
  Shelf* best = nullptr;
  for (Shelf& shelf : shelves) {
    if (shelf.height >= height && shelf.used + width <= size && (!best || shelf.height < best->height)) best = &shelf;
  }
  if (best && best->height <= wanted + wanted / 4) return best;
  const int top = shelves.empty() ? Gap : shelves.back().y + shelves.back().height;
  if (top + wanted > size || Gap + width > size) return best;
  return &shelves.emplace_back(Shelf{top, wanted, Gap});
}

std::optional<GlyphAtlas::Spot> GlyphAtlas::Put(int width, int height, const std::uint8_t* bottomRow,
                                                std::ptrdiff_t pitch) {
  Shelf* shelf = ShelfFor(width + Gap, height + Gap);
  if (!shelf) return std::nullopt;
  const Spot spot{shelf->used, shelf->y, width, height};
  shelf->used += width + Gap;
  pixels.resize(At(0, size, size));
  for (int row = 0; row < height; ++row)
    std::copy_n(bottomRow + row * pitch, width, &pixels[At(spot.x, spot.y + row, size)]);
  MarkChanged(spot.y, spot.y + height);
  return spot;
}

// Rows are copied singly because their length changes. Shelves stay valid, as the new room lies to
// the right and above.
bool GlyphAtlas::Grow() {
  if (size == LargestSize) return false;
  std::vector<std::uint8_t> larger(At(0, LargestSize, LargestSize));
  for (int row = 0; row < size && !pixels.empty(); ++row)
    std::copy_n(&pixels[At(0, row, size)], size, &larger[At(0, row, LargestSize)]);
  pixels = std::move(larger);
  size = LargestSize;
  return true;
}

std::vector<std::uint8_t> GlyphAtlas::Restart() {
  shelves.clear();
  MarkChanged(0, size);
  return std::exchange(pixels, std::vector<std::uint8_t>(pixels.size()));
}

Ref<Texture> GlyphAtlas::Uploaded() {
  pixels.resize(At(0, size, size));
  // A new size needs a new texture, which takes the whole bitmap, so Grow marks no rows.
  if (!texture || texture->Width() != size) {
    texture = Texture::Create(
        {.name = "Glyphs", .format = TextureFormat::R8, .width = size, .height = size, .linear = true}, pixels);
  } else if (changedFrom < changedTo) {
    texture->Upload(ByteSpan(pixels).subspan(At(0, changedFrom, size), At(0, changedTo - changedFrom, size)), 0, 0,
                    changedFrom);
  }
  // From above to means that nothing has changed, and the next MarkChanged replaces both ends.
  changedFrom = LargestSize;
  changedTo = 0;
  return texture;
}

void GlyphAtlas::MarkChanged(int fromRow, int toRow) {
  changedFrom = std::min(changedFrom, fromRow);
  changedTo = std::max(changedTo, toRow);
}

}  // namespace engine
