#pragma once

#include <optional>
#include <span>
#include <string>
#include <vector>

#include "measure/base.h"

namespace orvessa {

// A point in the server's units, in a map's pixels or in a view's units. y grows southwards.
struct WorldMapPoint {
  double x = 0, y = 0;

  bool IsFinite() const;
  bool operator==(const WorldMapPoint&) const = default;
};

// An outline, and the range of heights in which it applies. `maxZ` is not part of the range.
struct WorldMapArea {
  bool Contains(WorldMapPoint point, double z) const;

  double minZ = 0, maxZ = 0;
  std::vector<WorldMapPoint> points;
};

// The whole world, or the plan of a town or of one floor of a dungeon.
struct WorldMapDefinition {
  static constexpr int LargestSide = 8192;

  static WorldMapDefinition MeridelWorld();
  // Returns the first map that contains the place, or null.
  static const WorldMapDefinition* Select(std::span<const WorldMapDefinition> maps, WorldMapPoint point, double z);

  bool IsWorld() const { return id == "world"; }
  bool IsTown() const { return kind == "town"; }
  bool Valid() const;
  // Returns the title in the player's language.
  std::string Title() const;
  // The result may lie outside the image.
  WorldMapPoint ToMap(WorldMapPoint server) const;
  // Returns nullopt outside the image.
  std::optional<WorldMapPoint> ToServer(WorldMapPoint pixel) const;
  bool ShowsHeight(double z) const { return z >= minZ && z < maxZ; }
  bool Contains(WorldMapPoint point, double z) const;

  std::string id, title, kind;
  std::string englishTitle{};  // may be empty
  std::string resource;        // the last segment is the name of the image
  int width = 0, height = 0;
  double originX = 0, originY = 0;  // server position of the upper left pixel
  double scaleX = 0, scaleY = 0;    // pixels per server unit
  double minZ = 0, maxZ = 0;
  std::vector<WorldMapArea> polygons;
};

// The world map's geometry, for code that has no WorldMapDefinition at hand.
struct WorldMapProjection {
  static constexpr double OriginX = -131072, OriginY = -262144;
  static constexpr double PixelsPerServerX = 41.0 / 8192, PixelsPerServerY = PixelsPerServerX;
  static constexpr int Width = 1804, Height = 2624;

  static WorldMapPoint ToMap(WorldMapPoint server);
  static std::optional<WorldMapPoint> ToServer(WorldMapPoint pixel);
};

void Fields(auto& json, WorldMapPoint& point) {
  json("x", point.x);
  json("y", point.y);
}

void Fields(auto& json, WorldMapArea& area) {
  json("min_z", area.minZ);
  json("max_z", area.maxZ);
  json("points", area.points);
}

void Fields(auto& json, WorldMapDefinition& map) {
  json("id", map.id);
  json("title", map.title);
  json("title_en", map.englishTitle);
  json("kind", map.kind);
  json("resource", map.resource);
  json("width", map.width);
  json("height", map.height);
  json("origin_x", map.originX);
  json("origin_y", map.originY);
  json("scale_x", map.scaleX);
  json("scale_y", map.scaleY);
  json("min_z", map.minZ);
  json("max_z", map.maxZ);
  json("polygons", map.polygons);
}

}  // namespace orvessa
