#pragma once

#include <string_view>

#include "game_data/atlas_writer.h"
#include "game_data/wording.h"
#include "pictures/picture.h"

namespace modelling {

/// An icon is painted with a margin that is never shown, so that filtering finds no neighbour. Cells are whole blocks
/// of ASTC.
constexpr int IconCell = 114, IconMargin = 3, IconSide = IconCell - 2 * IconMargin;

/// The item's model, lit from the upper left, on a transparent ground.
Picture ItemIcon(const sample::Item& item);
/// A linen sign on a ground that darkens towards the bottom.
Picture SignIcon(std::string_view sign, uint32_t ground);
Picture SkillIcon(const sample::Skill& skill);
/// The sign alone.
Picture BareSign(std::string_view sign, int side);

/// Lays icons out on square pages, row by row.
class IconSheet {
 public:
  explicit IconSheet(int side) : side(side) {}

  /// Adds an icon, and returns its position on the last page.
  const AtlasSprite& Add(std::string name, const Picture& icon);
  const std::vector<AtlasPage>& Pages() const { return pages; }

 private:
  int side;
  std::vector<AtlasPage> pages;
};

}  // namespace modelling
