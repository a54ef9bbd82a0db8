#pragma once

#include <filesystem>
#include <span>
#include <string>
#include <vector>

#include "modelling/raster.h"

namespace modelling {

struct AtlasSprite {
  std::string name;
  int x, y, side;  // from the top left of its page
};

struct AtlasPage {
  Raster picture;
  std::vector<AtlasSprite> sprites;
};

/// Fills an empty folder with the source of the role "ui": one atlas with all mips of its pages, and the manifest.
void WriteUiRole(const std::filesystem::path& folder, std::span<const AtlasPage> pages);

}  // namespace modelling
