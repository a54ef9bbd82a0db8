/*
 * Packs square icon cells into pages row by row, opening a blank page when there is none yet or
 * the last one is full.
 */
#include <algorithm>

#include "icons/icons.h"

namespace modelling {

const AtlasSprite& IconSheet::Add(std::string name, const Picture& icon) {
  constexpr size_t PixelBytes = 4;
  const size_t columns = side / IconCell;
  if (pages.empty() || pages.back().sprites.size() == columns * columns)
    pages.push_back({{side, side, std::vector<uint8_t>(PixelBytes * side * side)}, {}});
  AtlasPage& page = pages.back();
  const int x = int(page.sprites.size() % columns) * IconCell, y = int(page.sprites.size() / columns) * IconCell;
  const Raster cell = icon.ToRaster();
  for (int row = 0; row < IconCell; ++row)
    std::copy_n(&cell.rgba[row * IconCell * PixelBytes], IconCell * PixelBytes,
                &page.picture.rgba[((y + row) * side + x) * PixelBytes]);
  // The sprite names only the area within the margin, though the whole cell was copied.
  return page.sprites.emplace_back(AtlasSprite{std::move(name), x + IconMargin, y + IconMargin, IconSide});
}

}  // namespace modelling
