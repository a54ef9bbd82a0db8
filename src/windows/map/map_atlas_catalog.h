#pragma once

#include <string_view>

#include "windows/map/world_map_definition.h"

namespace orvessa {

// Maps of towns and dungeons ("plans").
struct MapAtlasCatalog {
  // Both throw a DataError with a text for the player, or an exception of the JSON reader.
  static MapAtlasCatalog BuiltIn();
  static MapAtlasCatalog Read(std::string_view json);

  // Returns the plans that cover the same rectangle as this one, including itself.
  std::vector<const WorldMapDefinition*> PlanFloors(const WorldMapDefinition& plan) const;
  // Returns the part of a title after its last " · ".
  static std::string_view FloorLabel(std::string_view title);
  // Returns the mean of the corners of a town's outlines; nullopt for any other plan.
  static std::optional<WorldMapPoint> TownAnchor(const WorldMapDefinition& plan);

  std::vector<WorldMapDefinition> maps;
};

}  // namespace orvessa
