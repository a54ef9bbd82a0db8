#pragma once

#include <cstdint>
#include <span>

#include "sample_game/places.h"

// Everything that stands on the land: models for the maker, obstacles for the server. Any thread.
namespace orvessa::sample {

enum class ThingKind {
  House,
  Warehouse,
  BellTower,
  Wall,
  WallTower,
  GateArch,
  ScreenFrame,
  Fountain,
  Stall,
  LampPost,
  Bench,
  Barrels,
  Crates,
  Cart,
  Planter,
  Bunting,
  Bollard,
  Ship,
  Boat,
  Fence,
  Windmill,
  Haystack,
  Signpost,
  StandingStone,
  Statue,
  Parapet,
  Lighthouse,
  Tent,
  Campfire,
  Rock,
  Bush,
  Spruce,
  BroadTree,
  Birch,
};

struct Thing {
  ThingKind kind;
  double x, y, z;  // the middle of its foot
  double facing;   // direction of its front
  double width, depth, height;
  std::uint32_t seed;
};

/// A rectangle, turned like its thing, or a circle.
struct Footprint {
  double x, y, facing;
  double halfWidth, halfDepth;
  bool round;

  bool Covers(double atX, double atY, double margin) const;
};

/// Returns the area to walk around, for a tree its trunk. Empty for what one can walk through or under.
Footprint FootprintOf(const Thing& thing);

enum class FloorKind { Quay, Pier, Steps, Bridge, Towpath, Platform };

/// Something built to walk on. Its edges follow the axes.
struct Floor {
  static constexpr int StepHeight = 5;

  FloorKind kind;
  int minX, minY, maxX, maxY;
  int z, southZ;  // at minY and at maxY: steps lead from one to the other
  bool solid;     // there is no way under it

  bool Covers(double x, double y) const { return x >= minX && x <= maxX && y >= minY && y <= maxY; }
  int StepCount() const;
  double ZAt(double y) const;
};

struct Area {
  int minX, minY, maxX, maxY;
};

std::span<const Thing> Things();
std::span<const Floor> Floors();
/// The square and the streets.
std::span<const Area> PavedAreas();

}  // namespace orvessa::sample
