/*
 * Builds the list of what stands on the land once, on the first request, and works out which
 * ground each piece blocks. Pieces at fixed places in town, harbour, country and far camps go in
 * first; then plants and rocks are scattered over the tiles where roads, clearings, floors and
 * those first pieces leave room, so this order must stay. Heights come from the terrain, raised to
 * a floor where one covers the spot. The floor and paving tables are constants that both the
 * builder and outside callers read.
 */
#include "sample_game/scenery.h"

#include <algorithm>
#include <cmath>
#include <numbers>
#include <vector>

#include "sample_game/terrain.h"

namespace orvessa::sample {
namespace {

using enum ThingKind;

constexpr double Radian = std::numbers::pi / 180;
constexpr double HouseDepth = 192, Storey = 2.7 * UnitsInModelMetre;

// The two heights of a flight of steps must differ by a multiple of StepHeight, or its last step
// misses southZ: 120 / 5 + 1 gives 25 steps at the water, 115 / 5 + 1 gives 24 at the tower. Where
// floors overlap, as the bridge and the towpath do, Add takes the higher.
constexpr Floor AllFloors[] = {
    {FloorKind::Quay, 81200, 149760, 83900, 150020, -3680, -3680, true},
    {FloorKind::Pier, 82480, 150020, 82620, 151400, -3680, -3680, false},
    // No step lies exactly at WaterLevel, or so deep that players swim over it.
    {FloorKind::Steps, 82200, 150020, 82360, 150300, -3683, -3803, true},
    {FloorKind::Pier, 82480, 165100, 82620, 166950, -3680, -3680, false},
    {FloorKind::Bridge, 62720, 147925, 64000, 148075, -3560, -3560, false},
    {FloorKind::Towpath, 63600, 146300, 63760, 149700, -3740, -3740, true},
    {FloorKind::Platform, 82320, -114600, 82520, -114400, -880, -880, false},
    {FloorKind::Steps, 82330, -114840, 82390, -114600, -995, -880, true},
};

constexpr Area Paved[] = {
    {82060, 147380, 83040, 148300},  // the square
    {82280, 148300, 82820, 149760},  // the harbour street
    {80380, 147850, 82060, 148150},  // the gate street
    {83040, 147880, 83900, 148120},  // the lane to the east
    {81200, 149760, 83900, 150020},  // the quay
};

class Builder {
 public:
  std::vector<Thing> Build() {
    Houses();
    Walls();
    SquareAndStreets();
    Harbour();
    Countryside();
    FarPlaces();
    // Marks the end of the pieces placed by hand. IsFree compares only with those, so plants may
    // overlap each other, and a candidate costs no more when many have already grown.
    built = things.size();
    for (const Tile& tile : Tiles) Grow(tile);
    return std::move(things);
  }

 private:
  // Only the running number changes between calls, so a Roll added or removed among the pieces
  // placed by hand gives other values to those after it. Plants are not affected: they draw from
  // Chance by their cell.
  double Roll(double from, double to) { return std::lerp(from, to, Chance(++rolls, 0, 77)); }

  // The returned reference points into things and is good only until the next Add, which may move
  // the elements. AddHouse and Afloat use it at once to replace z.
  Thing& Add(ThingKind kind, double x, double y, double facing, double width, double depth, double height) {
    double z = GroundZ(x, y);
    for (const Floor& floor : AllFloors) {
      // The platform is left out because the walls of the snow tower stand beneath it, within its
      // bounds; otherwise they would start on top, at -880.
      if (floor.Covers(x, y) && floor.kind != FloorKind::Platform) z = std::max(z, floor.ZAt(y));
    }
    return things.emplace_back(kind, x, y, z, facing, width, depth, height,
                               std::uint32_t(Chance(int(x), int(y), 5) * 1e7));
  }

  /// Adds a house. (x, y) is the middle of its front, whose door must be at street level.
  void AddHouse(double x, double y, int facing, double width, int storeys, ThingKind kind = House) {
    // Add wants the middle of the house, so the front is moved back by half the depth: facing
    // south with its front at y = 149760, a house is centred on y = 149664. Its height is then
    // taken at the front again, as the ground under the middle may differ.
    const double back = HouseDepth / 2;
    Add(kind, x - std::cos(facing * Radian) * back, y - std::sin(facing * Radian) * back, facing, width, HouseDepth,
        storeys * Storey)
        .z = GroundZ(x, y);
  }

  /// Adds houses side by side, with their fronts on `line`: an X for those that face east or west, else a Y.
  void Row(int facing, double line, double from, double to) {
    // Cuts the range into equal plots of about 200: 148300 to 149550 is 1250 / 200 = 6.25, so six
    // plots of 208.3, the first house centred near 148404. A short range still gets one house.
    // Widths stay below the plot, which leaves gaps between neighbours.
    const int count = std::max(1, int(std::lround((to - from) / 200)));
    for (int i = 0; i < count; ++i) {
      const double plot = (to - from) / count, along = from + (i + 0.5) * plot, front = line + Roll(-12, 12);
      const bool alongY = facing == East || facing == West;
      AddHouse(alongY ? front : along, alongY ? along : front, facing, std::min(plot - Roll(10, 30), 200.0),
               Roll(0, 1) < 0.36 ? 3 : 2);
    }
  }

  void Houses() {
    Row(East, 82295, 148300, 149550);
    Row(West, 82805, 148300, 149550);
    // The gaps for gardens let the sun into the gate street.
    for (const int x : {80680, 81230}) Row(North, 148140, x, x + 330);
    Row(North, 148140, 81860, 82070);
    Row(South, 147860, 80700, 81870);
    Row(East, 82075, 147420, 147860);
    Row(West, 83025, 147420, 147890);
    Row(South, 147890, 83230, 83900);
    Row(North, 148110, 83030, 83900);
    Row(South, 147395, 81880, 82270);
    Row(South, 147395, 82850, 83240);
    Row(South, 149760, 81260, 82280);
    Row(South, 149760, 82820, 83030);
    Row(South, 149760, 83350, 83860);
    AddHouse(places::WarehouseDoor.at.x, places::WarehouseDoor.at.y, South, 290, 2, Warehouse);
    AddHouse(83900, 148000, West, 200, 3);
    Add(BellTower, 82560, 147230, South, 150, 150, 560);
    // The houses in the gardens are visible over the roofs of the others.
    constexpr Spot Gardens[] = {{{81750, 148750}, South}, {{81150, 148700}, East},  {{81500, 149250}, South},
                                {{83400, 148750}, South}, {{83650, 149250}, West},  {{81350, 147300}, South},
                                {{83600, 147350}, South}, {{82130, 147130}, South}, {{83000, 147130}, South}};
    for (const Spot& spot : Gardens) AddHouse(spot.at.x, spot.at.y, spot.facing, Roll(165, 195), 2);
  }

  /// Adds pieces of about `length` from one point to the other, each standing on its own ground.
  void Line(ThingKind kind, Point from, Point to, double length, double depth, double height) {
    // Pieces are stretched to fill the distance exactly: 1700 at a length of 240 gives 7 pieces of
    // 242.9. The added 90 degrees lay the width along the line and turn the front to the right of
    // the way from `from` to `to`, so swapping the points turns the fronts round.
    const double dx = to.x - from.x, dy = to.y - from.y, whole = std::hypot(dx, dy);
    const int count = std::max(1, int(std::lround(whole / length)));
    for (int i = 0; i < count; ++i) {
      const double share = (i + 0.5) / count;
      Add(kind, from.x + dx * share, from.y + dy * share, std::atan2(dy, dx) / Radian + 90, whole / count, depth,
          height);
    }
  }

  void Walls() {
    constexpr Point Ring[] = {{80500, 147860}, {80500, 146900}, {81700, 146900}, {83400, 146900},
                              {84100, 146900}, {84100, 148300}, {84100, 149640}};
    // Each leg is drawn backwards so that the walls face outwards: on the north side the line then
    // runs from east to west, and 180 + 90 = 270 is North.
    for (std::size_t i = 0; i + 1 < std::size(Ring); ++i) Line(Wall, Ring[i + 1], Ring[i], 240, 40, 130);
    Line(Wall, {80500, 148140}, {80500, 149640}, 240, 40, 130);
    for (const Point& corner : Ring) Add(WallTower, corner.x, corner.y, West, 130, 130, 230);
    for (const int y : {148140, 149640}) Add(WallTower, 80500, y, West, 130, 130, 230);
    Add(GateArch, places::WestGate.at.x, places::WestGate.at.y, West, 170, 70, 190);
  }

  void Lamp(double x, double y, int facing) { Add(LampPost, x, y, facing, 8, 8, 82); }
  void PlantedTree(double x, double y, double height) {
    Add(Planter, x, y, South, 76, 76, 12);
    Add(BroadTree, x, y, Roll(0, 360), height * 0.7, height * 0.7, height);
  }

  void SquareAndStreets() {
    Add(ScreenFrame, 82546, 147460, South, 540, 30, 330);
    Add(Fountain, places::Fountain.x, places::Fountain.y, South, 150, 150, 90);
    constexpr Spot Stalls[] = {{{82725, 148385}, 205},  {{82935, 148130}, West}, {{82945, 147700}, West},
                               {{82160, 147590}, East}, {{82160, 148215}, East}, {{82060, 149840}, South}};
    for (const Spot& stall : Stalls) Add(Stall, stall.at.x, stall.at.y, stall.facing, 80, 44, 72);
    PlantedTree(82385, 148500, 190);
    PlantedTree(82730, 148690, 150);
    PlantedTree(82250, 147790, 200);
    PlantedTree(82850, 147880, 175);
    PlantedTree(82380, 149380, 160);
    for (const int y : {148335, 148720, 149120, 149560}) Lamp(82440, y, East);
    for (const int y : {148540, 148920, 149340, 149720}) Lamp(82665, y, West);
    for (const int x : {80760, 81360, 81960}) Lamp(x, 148095, North);
    for (const int x : {81060, 81660, 83200, 83700}) Lamp(x, 147920, South);
    for (const int x : {82330, 82780}) Lamp(x, 147620, South);
    for (const int x : {82450, 82650}) Add(Bench, x, 147950, x < 82550 ? 125 : 55, 46, 14, 22);
    Add(Bench, 82330, 148640, East, 46, 14, 22);
    Add(Bench, places::Seat.at.x, places::Seat.at.y, places::Seat.facing, 46, 14, 22);
    constexpr Point BarrelPlaces[] = {{82770, 148310}, {82325, 148330}, {82115, 147500}, {82985, 147590},
                                      {81480, 147895}, {80900, 148105}, {82770, 149080}, {82330, 148950}};
    for (const Point& at : BarrelPlaces) Add(Barrels, at.x, at.y, Roll(0, 360), 34, 34, 22);
    constexpr Point CratePlaces[] = {
        {82762, 148450}, {82980, 148220}, {82120, 147690}, {81200, 148100}, {83450, 147925}};
    for (const Point& at : CratePlaces) Add(Crates, at.x, at.y, Roll(0, 360), 34, 34, 34);
    Add(Cart, 81790, 148075, 8, 44, 70, 34);
    Add(Cart, 82745, 149230, 100, 44, 70, 34);
    for (const int y : {148800, 149250}) Add(Bunting, 82550, y, South, 520, 0, 150);
    for (const int x : {81000, 81600}) Add(Bunting, x, 148000, East, 290, 0, 140);
  }

  // The length is stored as the width, so a hull lies across its facing. Add would leave it on the
  // ground under the water, hence the new z.
  void Afloat(ThingKind kind, double x, double y, double facing, double length) {
    Add(kind, x, y, facing, length, length * 0.3, length * 0.2).z = WaterLevel;
  }

  void Harbour() {
    for (int x = 81300; x < 83900; x += 210) {
      // Keeps the tops of the water steps and the pier clear: 82350 and 82560 drop out.
      if (x < 82150 || x > 82680) Add(Bollard, x, 150000, South, 10, 10, 16);
    }
    for (const int x : {81450, 81900, 82430, 82980, 83450}) Lamp(x, 149985, North);
    for (const int y : {150450, 150900, 151380, 165120, 165900, 166600}) Lamp(82492, y, East);
    for (const int x : {81650, 82900, 83330, 83600}) Add(Crates, x, Roll(149800, 149830), Roll(0, 360), 34, 34, 34);
    for (const int x : {81400, 81830, 83040, 83400}) Add(Barrels, x, Roll(149795, 149820), Roll(0, 360), 34, 34, 22);
    Afloat(Ship, 82200, 151050, 12, 620);
    Afloat(Ship, 82150, 153000, 165, 760);
    Afloat(Ship, 83750, 150600, 75, 520);
    Afloat(Boat, 82020, 150130, 100, 120);
    Afloat(Boat, 81700, 150180, 60, 110);
    Afloat(Boat, 82400, 166250, 10, 120);
  }

  void Countryside() {
    Line(Fence, {80300, 147830}, {79650, 147830}, 80, 4, 28);
    Line(Fence, {80300, 148170}, {79650, 148170}, 80, 4, 28);
    for (const int x : {81010, 81570}) Line(Fence, {x + 230, 148165}, {x, 148165}, 80, 4, 28);
    Line(Fence, {78300, 147050}, {79900, 146900}, 80, 4, 28);
    Add(Windmill, 78300, 146750, 50, 170, 170, 330);
    for (const Point& at : {Point{79500, 147250}, {79130, 147080}, {78200, 148750}, {79850, 148900}})
      Add(Haystack, at.x, at.y, 0, 76, 76, 70);
    RingOfArena();
    Add(Signpost, 79560, 147870, South, 6, 6, 62);
    for (const int y : {147880, 148120}) Lamp(80330, y, y < 148000 ? South : North);
    Add(StandingStone, places::BorderStone.x, places::BorderStone.y - 115, South, 40, 26, 88);
    Lamp(places::BorderStone.x + 60, places::BorderStone.y + 105, North);
    for (const int y : {147932, 148068}) Line(Parapet, {62720, y}, {64000, y}, 160, 14, 22);
    for (const int x : {62690, 64030}) {
      for (const int y : {147925, 148075}) Lamp(x, y, y < 148000 ? South : North);
    }
    Add(Statue, places::Glade.x - 330, places::Glade.y, East, 64, 64, 150);
    // Starts at 40 to leave a gap at angle 0, the side towards the road; the eight stones face the
    // middle.
    for (int angle = 40; angle < 360; angle += 40) {
      Add(StandingStone, places::Glade.x + 560 * std::cos(angle * Radian),
          places::Glade.y + 560 * std::sin(angle * Radian), angle + 180, 44, 28, Roll(80, 125));
    }
  }

  /// Adds a fence that is open towards the road, with lamps at the entrance and seats for spectators.
  void RingOfArena() {
    constexpr int Sides = 12;
    const auto at = [](double radius, double angle) {
      return Point{int(places::Arena.x + radius * std::cos(angle * Radian)),
                   int(places::Arena.y + radius * std::sin(angle * Radian))};
    };
    // Corner 0 lies at 105 degrees and corner 11 at 435, that is 75. The loop draws eleven of the
    // twelve sides and leaves out the one between these two, an opening of about 93 units to the
    // south.
    const auto corner = [&](int number) { return at(places::ArenaRadius, South + (number + 0.5) * 360 / Sides); };
    for (int side = 0; side + 1 < Sides; ++side) Line(Fence, corner(side), corner(side + 1), 100, 4, 28);
    for (const int side : {0, Sides - 1}) Lamp(corner(side).x, corner(side).y + 14, North);
    for (const int angle : {-15, 15, 165, 195, 225, 255}) {
      const Point seat = at(places::ArenaRadius + 32, angle);
      Add(Bench, seat.x, seat.y, angle + 180, 46, 14, 22);
    }
  }

  void FarPlaces() {
    Add(Lighthouse, places::Lighthouse.x, places::Lighthouse.y, 300, 170, 170, 560);
    AddHouse(82330, 168330, North, 160, 1);
    Add(Crates, 82680, 167080, 20, 34, 34, 34);
    Add(Barrels, 82200, 168300, 20, 34, 34, 22);

    const Point camp = places::SnowCamp, tower = places::SnowTower;
    Add(Campfire, camp.x - 130, camp.y + 230, South, 44, 44, 24);
    Add(Tent, camp.x - 330, camp.y + 180, 10, 100, 120, 70);
    Add(Tent, camp.x - 280, camp.y + 440, 320, 110, 130, 76);
    Add(Tent, camp.x + 300, camp.y - 120, 170, 100, 120, 70);
    Add(Bench, camp.x - 150, camp.y + 310, 285, 46, 14, 22);
    Add(Crates, camp.x + 230, camp.y + 90, 30, 34, 34, 34);
    Add(Barrels, camp.x - 300, camp.y + 50, 30, 34, 34, 22);
    Add(Cart, camp.x + 190, camp.y + 760, 70, 44, 70, 34);
    Add(Signpost, camp.x - 110, camp.y + 700, East, 6, 6, 62);
    for (const int y : {-500, 330, 950}) Lamp(camp.x + 110, camp.y + y, West);
    // The ground floor of the tower is open to the west.
    Line(Wall, {tower.x + 90, tower.y + 100}, {tower.x + 90, tower.y - 100}, 200, 20, 112);
    for (const int side : {-90, 90})
      Line(Wall, {tower.x - 100, tower.y + side}, {tower.x + 80, tower.y + side}, 200, 20, 112);
  }

  // The margin widens roads, areas and footprints, while the round clearings have fixed radii and
  // ignore it. The walk over the pieces placed by hand comes last because it is the longest test.
  bool IsFree(double x, double y, double margin) const {
    const auto near = [&](Point place, double radius) { return std::hypot(x - place.x, y - place.y) < radius; };
    if (RoadDistance(x, y) < 90 + margin || near(places::Pasture, 720) || near(places::Arena, 320) ||
        near(places::Glade, 700) || near(places::Isle, 620) || near(places::SnowCamp, 620) ||
        near(places::BorderStone, 240))
      return false;
    const auto within = [&](const auto& area) {
      return x > area.minX - margin && x < area.maxX + margin && y > area.minY - margin && y < area.maxY + margin;
    };
    return std::ranges::none_of(Paved, within) && std::ranges::none_of(AllFloors, within) &&
           std::none_of(things.begin(), things.begin() + built,
                        [&](const Thing& thing) { return FootprintOf(thing).Covers(x, y, margin); });
  }

  /// Returns the density of trees: they stand in groves, and closely along the road through the wood.
  static double Cover(const Tile& tile, double x, double y, double z) {
    const double groves = Noise(x, y, 2100, 41), road = RoadDistance(x, y);
    if (tile.climate == Climate::Cold)
      return Ease(0.35, 0.6, groves + 0.3 * Ease(1600, 400, road)) * Ease(700, -700, z) * 0.6;
    const double wood = Ease(69500, 65500, x) * Ease(163000, 160000, y), high = Ease(-1500, -2700, z);
    // Open land takes the larger of a grove term and a base of 0.3, 0.1 or 0.02; wood then blends
    // this with the values for the wood. At 800 from the road, far from town, with no grove, wood
    // 0 and high 1, the result is 0.1, so a tree needs a luck below 0.1.
    const double meadow = std::max(0.5 * Ease(0.58, 0.72, groves), TownDistance(x, y) < 500 ? 0.3
                                                                   : road < 1200            ? 0.1
                                                                                            : 0.02);
    return high * std::lerp(meadow, std::max(0.42 * Ease(0.4, 0.6, groves), 0.92 * Ease(2000, 700, road)), wood);
  }

  void Grow(const Tile& tile) {
    // Each cell gives at most one plant or rock. 32768 / 208 leaves 157 whole cells on each axis,
    // so a strip of 112 at the east and south edges gets none. The values come from the cell's
    // corner and a different last argument for each use, so the order of the loops does not
    // matter.
    constexpr int Spacing = 208;
    for (int j = tile.MinY(); j + Spacing <= tile.MinY() + Tile::Size; j += Spacing) {
      for (int i = tile.MinX(); i + Spacing <= tile.MinX() + Tile::Size; i += Spacing) {
        const double x = i + Spacing * (0.1 + 0.8 * Chance(i, j, 42)), y = j + Spacing * (0.1 + 0.8 * Chance(i, j, 43));
        GrowAt(tile, x, y, Chance(i, j, 44), Chance(i, j, 45));
      }
    }
  }

  // Low luck gives a tree, high luck a rock or bush, and values between them nothing. A tree that
  // IsFree refuses leaves the place empty, because the second branch belongs to the outer test.
  void GrowAt(const Tile& tile, double x, double y, double luck, double size) {
    // 7200 degrees are twenty turns, so pieces of similar size still face different ways: 0.50
    // gives 3600, the same as 0, and 0.51 gives 3672, the same as 72.
    const double z = GroundZ(x, y), facing = size * 7200, remote = std::min(RoadDistance(x, y), TownDistance(x, y));
    const bool cold = tile.climate == Climate::Cold, shore = z < WaterLevel + 45;
    if (z < WaterLevel - 30) return;
    if (!shore && luck < Cover(tile, x, y, z)) {
      const double leafy = cold ? 0 : (x < 67000 ? 0.34 : 0.62) * Ease(-2900, -3350, z), pick = Noise(x, y, 500, 46);
      const ThingKind kind = pick > leafy ? Spruce : size < 0.4 ? Birch : BroadTree;
      const double height = (kind == Spruce ? 230 + 210 * size : 190 + 110 * size) * (TownDistance(x, y) > 0 ? 1 : 0.8);
      const double width = height * (kind == BroadTree ? 0.7 : 0.45);
      if (IsFree(x, y, 70)) Add(kind, x, y, facing, width, width, height);
    } else if (luck > (shore ? 0.72 : remote < 1500 ? 0.8 : 0.985) && IsFree(x, y, 45)) {
      const bool rock = shore || cold || Chance(int(x), int(y), 47) < 0.35;
      const double width = rock ? 30 + 110 * size * size : 45 + 45 * size;
      Add(rock ? Rock : Bush, x, y, facing, width, width, width * 0.62);
    }
  }

  std::vector<Thing> things;
  std::size_t built = 0;  // the things before this index were placed by hand
  int rolls = 0;
};

}  // namespace

// An empty footprint is refused first, since a margin would otherwise give it an extent. reach is
// a quick bound: half the diagonal is never longer than both halves together, so farther points
// need no trigonometry.
bool Footprint::Covers(double atX, double atY, double margin) const {
  const double dx = atX - x, dy = atY - y, reach = halfWidth + halfDepth + 2 * margin;
  if (halfWidth <= 0 || std::abs(dx) > reach || std::abs(dy) > reach) return false;
  if (round) return std::hypot(dx, dy) < halfWidth + margin;
  // Splits the offset along the front, to compare with the depth, and across it, to compare with
  // the width. Facing East the front is (1, 0), so dx is held against halfDepth and dy against
  // halfWidth.
  const double frontX = std::cos(facing * Radian), frontY = std::sin(facing * Radian);
  return std::abs(dx * frontX + dy * frontY) < halfDepth + margin &&
         std::abs(dy * frontX - dx * frontY) < halfWidth + margin;
}

// A kind without a case becomes a rectangle of its full width and depth, so a new kind blocks the
// way by default. Radius 0 means nothing to walk around. A tree 200 high gets a radius of 6, a
// rock 100 wide one of 42.
Footprint FootprintOf(const Thing& thing) {
  const auto circle = [&](double radius) { return Footprint{thing.x, thing.y, 0, radius, radius, true}; };
  switch (thing.kind) {
    case GateArch:
    case Bunting:
    case Bush: return circle(0);
    case Spruce:
    case BroadTree:
    case Birch: return circle(thing.height * 0.03);
    case Rock: return circle(thing.width * 0.42);
    case WallTower:
    case Fountain:
    case LampPost:
    case Barrels:
    case Planter:
    case Bollard:
    case Windmill:
    case Haystack:
    case Lighthouse:
    case Campfire: return circle(thing.width / 2);
    default: return {thing.x, thing.y, thing.facing, thing.width / 2, thing.depth / 2, false};
  }
}

int Floor::StepCount() const { return std::abs(southZ - z) / StepHeight + 1; }

// On the water steps y = 150160 is 140 of 280, so 12.5 of 25 becomes step 12, at -3683 - 60 =
// -3743. The clamp keeps y = maxY, which would give step 25, on the last one, 24.
double Floor::ZAt(double y) const {
  const int steps = StepCount(), step = std::clamp(int((y - minY) / (maxY - minY) * steps), 0, steps - 1);
  return z + step * (southZ > z ? StepHeight : -StepHeight);
}

std::span<const Thing> Things() {
  // The first call does all the work, and the language makes other threads wait for it. The list
  // does not change afterwards, so the spans stay valid. Nothing that Build calls may call
  // Things(), as that would enter this initialisation again.
  static const std::vector<Thing> things = Builder().Build();
  return things;
}

std::span<const Floor> Floors() { return AllFloors; }
std::span<const Area> PavedAreas() { return Paved; }

}  // namespace orvessa::sample
