#pragma once

#include <cstdint>
#include <optional>
#include <vector>

#include "engine/scene/object.h"

namespace engine {

class Texture;

// A square 8-bit bitmap that is filled in shelves, and the texture that follows it. Row 0 is the bottom row.
class GlyphAtlas {
 public:
  static constexpr int FirstSize = 1024, LargestSize = 2048;

  struct Spot {
    int x = 0, y = 0, width = 0, height = 0;
  };

  GlyphAtlas();
  ~GlyphAtlas();

  int Size() const { return size; }
  // Copies a picture in, if there is room. `pitch` leads from a row to the one above it.
  std::optional<Spot> Put(int width, int height, const std::uint8_t* bottomRow, std::ptrdiff_t pitch);
  // Enlarges the atlas; all glyphs keep their spots. False when it already has its largest size.
  bool Grow();
  // Empties it, and gives the old bitmap.
  std::vector<std::uint8_t> Restart();
  // Uploads the rows that have changed.
  Ref<Texture> Uploaded();

 private:
  struct Shelf {
    int y, height, used;
  };

  Shelf* ShelfFor(int width, int height);
  void MarkChanged(int fromRow, int toRow);

  int size = FirstSize;
  std::vector<std::uint8_t> pixels;  // empty until the first glyph
  std::vector<Shelf> shelves;
  int changedFrom = LargestSize, changedTo = 0;
  Owned<Texture> texture;
};

}  // namespace engine
