#pragma once

#include <string_view>

#include "windows/map/world_map_definition.h"

namespace orvessa {

// The plans of towns and dungeons.
struct MapAtlasCatalog {
  // Both throw a DataError with the text for the player, or what the reader of JSON throws.
  static MapAtlasCatalog BuiltIn();
  static MapAtlasCatalog Read(std::string_view json);

  // The plans that cover the same rectangle as this one, itself included.
  std::vector<const WorldMapDefinition*> PlanFloors(const WorldMapDefinition& plan) const;
  // What follows the last " · " of a title.
  static std::string_view FloorLabel(std::string_view title);
  // The mean of the corners of a town's outlines; none for any other plan.
  static std::optional<WorldMapPoint> TownAnchor(const WorldMapDefinition& plan);

  std::vector<WorldMapDefinition> maps;
};

}  // namespace orvessa
