/*
 * Computes the height of the ground and the water at any point of the world from seeded noise and
 * shapes placed by hand, so the same point always gets the same height. GroundZ finds the grid
 * square of a point and interpolates between corner heights from GridZ. GridZ takes them from
 * SnowLand for negative y and from Mainland otherwise, which layers hills, coast, capes, isle,
 * river and town. The distances to road and town feed back into the hills to keep those places
 * level. The only state is a small cache for each thread.
 */
#include "sample_game/terrain.h"

#include <algorithm>
#include <cmath>

namespace orvessa::sample {
namespace {

constexpr double TownZ = places::Square.z, QuayZ = places::Quay.z, WoodZ = places::Bridge.z, SeaBedZ = -4200;
constexpr int SlopeTop = 148736, SlopeFoot = 149760;  // the harbour street descends between these grid lines

double Length(double x, double y) { return std::sqrt(x * x + y * y); }
double Distance(double x, double y, Point to) { return Length(x - to.x, y - to.y); }
// Zero inside the interval, otherwise the distance to its nearer end: Beyond(12, 0, 10) is 2. Two
// of these passed to Length give the distance to a rectangle.
double Beyond(double value, double low, double high) { return std::max({low - value, value - high, 0.0}); }
bool IsSnowLand(double y) { return y < 0; }

/// Noise with sharp crests and round valleys.
double Crests(double x, double y, double size, std::uint32_t seed) {
  const auto crest = [&](double part, std::uint32_t salt) {
    return 1 - std::abs(2 * Noise(x, y, size * part, seed + salt) - 1);
  };
  // The weights add up to 1, so the result stays between 0 and 1 like each crest.
  return 0.62 * crest(1, 0) + 0.27 * crest(0.41, 1) + 0.11 * crest(0.15, 2);
}

/// The road runs straight through the gate, past the border stone and over the bridge, and winds between these places.
double RoadY(double x) {
  // Each product is 1 in the middle of a stretch and 0 outside it. Between x = 62200 and 66200
  // both are 0, which keeps the road straight there.
  const double winding =
      std::max(Ease(78600, 76000, x) * Ease(66200, 68500, x), Ease(62200, 60800, x) * Ease(58000, 59400, x));
  return places::WestGate.at.y + winding * (Noise(x, 0, 2300, 3) - 0.55) * 1300;
}

double PassX(double y) {
  return places::SnowCamp.x + Ease(900, 3500, std::abs(y - places::SnowCamp.y)) * (Noise(0, y, 3800, 4) - 0.5) * 3000;
}

double Inland(double x, double y) {
  // May be negative within the pasture and the glade; Ease clamps that to no hills at all. Hills
  // start 260 units away from these places and reach full height at 1900.
  const double open = std::min({RoadDistance(x, y), TownDistance(x, y), Distance(x, y, places::Pasture) - 900,
                                Distance(x, y, places::Glade) - 700});
  const double hills = 330 * Noise(x, y, 2900, 11) + 110 * Noise(x, y, 1000, 12) + 26 * Noise(x, y, 330, 13) - 110;
  const double mountains = std::max({Ease(145200, 136000, y), Ease(86500, 95500, x), Ease(52000, 37000, x)});
  return std::lerp(WoodZ, TownZ, Ease(69000, 77800, x)) + hills * Ease(260, 1900, open) +
         mountains * (900 + 2300 * Crests(x, y, 6500, 14));
}

double CoastY(double x) {
  return 150700 + 900 * Noise(x, 0, 2100, 21) + 2600 * Ease(69000, 60000, x) + 2500 * Ease(85000, 90000, x);
}

/// The capes that shelter the bay, and the rocks around the isle.
double Capes(double x, double y) {
  struct Mound {
    double x, y, radius, height;
  };
  constexpr Mound Mounds[] = {{76300, 152600, 3000, 760},  {76600, 155600, 3300, 1150}, {78000, 158600, 3400, 1500},
                              {81150, 156000, 1900, 1400}, {88200, 153200, 3900, 1400}, {88000, 157000, 4300, 2100},
                              {85500, 158400, 2900, 2000}, {84300, 156200, 1700, 1350}, {78200, 171500, 2300, 1150},
                              {86800, 172500, 3000, 1500}, {80300, 166300, 700, 590},   {83500, 176500, 3600, 1900}};
  double rise = 0;
  for (const Mound& mound : Mounds) {
    // Ease runs downwards here, from the rim at 1 to the middle. As it ends at -0.15, a mound
    // reaches about 95 percent of its height in its centre.
    const double share = Ease(1, -0.15, Length(x - mound.x, y - mound.y) / mound.radius);
    // The highest mound counts, not the sum, so overlapping mounds don't pile up.
    rise = std::max(rise, mound.height * share);
  }
  return SeaBedZ + rise * (0.72 + 0.45 * Crests(x, y, 2400, 22));
}

double Isle(double x, double y) {
  constexpr Point Middle{82250, 167950};
  const double out = Distance(x, y, Middle) + 330 * (Noise(x, y, 700, 23) - 0.5) * Ease(166700, 167400, y);
  const double knolls =
      150 * Noise(x, y, 520, 24) * Ease(750, 1100, Distance(x, y, {82150, 167800})) * Ease(167300, 167900, y);
  return std::lerp(SeaBedZ, places::Isle.z + knolls, Ease(2150, 950, out));
}

/// The ground in town. The quay is built over its last step, beyond which the water is too deep to stand in.
double Town(double y) {
  if (y <= SlopeFoot) return std::lerp(TownZ, QuayZ, std::clamp((y - SlopeTop) / (SlopeFoot - SlopeTop), 0.0, 1.0));
  return std::lerp(-3875, SeaBedZ, Ease(150016, 151800, y));
}

/// Returns `land` with the river, which falls over a cliff, and flows between two grid lines in a bed of its own.
double WithRiver(double x, double y, double land) {
  constexpr double Bed[] = {-3770, -3900, -3810, -3745};
  constexpr int FirstColumn = 62976 / GridStep, Columns = 4;
  const double aside = Beyond(x, FirstColumn * GridStep, (FirstColumn + Columns - 1) * GridStep);
  if (y < places::Waterfall.y) {
    const double cliff = -3330 + 130 * Ease(0, 500, aside) + (places::Waterfall.y - y) * 0.06;
    return std::lerp(land, std::max(land, cliff), Ease(2400, 500, aside));
  }
  // With `aside` at 0, x lies between the first and the fourth column, which keeps the index
  // within 0 to 3. Taking the minimum lets the river cut into the land but not raise it.
  if (aside == 0) return std::min(land, Bed[int(x) / GridStep - FirstColumn]);
  const double bank = WoodZ + 330 * Ease(146700, 145500, y);
  // Land well below the wood is left as it is; otherwise the bank would lift the sea bed at the
  // river's mouth.
  return land < WoodZ - 60 ? land : std::lerp(bank, land, Ease(GridStep, 1500, aside));
}

double Mainland(double x, double y) {
  const double shore = std::lerp(SeaBedZ, Inland(x, y), Ease(-1500, 1100, CoastY(x) - y));
  const double wild = WithRiver(x, y, std::max({shore, Capes(x, y), Isle(x, y)}));
  const double aside = Length(Beyond(x, 80380, 84230), Beyond(y, 146680, 151500));
  // The town is blended in last and replaces everything else inside its rectangle, then fades out
  // over 1100 units.
  return std::lerp(Town(y), wild, Ease(0, 1100, aside));
}

double SnowLand(double x, double y) {
  const double along = std::abs(y - places::SnowCamp.y), camp = Distance(x, y, places::SnowCamp);
  const double aside = std::min(std::abs(x - PassX(y)), camp - 700);
  const double drifts = 150 * Noise(x, y, 1300, 31) + 36 * Noise(x, y, 380, 32) - 60;
  // The second term closes the pass at both ends, beyond 7000 units from the camp.
  const double mountains = std::max(Ease(500, 7000, aside), Ease(7000, 14000, along));
  return places::SnowCamp.z + drifts * Ease(250, 1000, aside) + mountains * (900 + 3300 * Crests(x, y, 5200, 33));
}

}  // namespace

double Ease(double from, double to, double value) {
  // `from` may be greater than `to`, which gives a falling curve: Ease(10, 0, 2) has t = 0.8. They
  // must not be equal, as that divides by zero.
  const double t = std::clamp((value - from) / (to - from), 0.0, 1.0);
  return t * t * (3 - 2 * t);
}

double Chance(int x, int y, std::uint32_t seed) {
  std::uint32_t state = std::uint32_t(x) * 0x9e3779b1u ^ std::uint32_t(y) * 0x85ebca77u ^ seed * 0xc2b2ae3du;
  state = (state ^ state >> 16) * 0x7feb352du;
  state = (state ^ state >> 15) * 0x846ca68bu;
  // Keeps the upper 24 bits and divides by 2^24, so the result can be 0 but stays below 1.
  return double((state ^ state >> 16) >> 8) / (1 << 24);
}

double Noise(double x, double y, double size, std::uint32_t seed) {
  const double u = x / size, v = y / size;
  // Rounds down and not towards zero, so that cells on both sides of 0 have the same size.
  const int i = int(std::floor(u)), j = int(std::floor(v));
  const auto row = [&](int at) { return std::lerp(Chance(i, at, seed), Chance(i + 1, at, seed), Ease(0, 1, u - i)); };
  return std::lerp(row(j), row(j + 1), Ease(0, 1, v - j));
}

double RoadDistance(double x, double y) {
  if (IsSnowLand(y)) return Length(x - PassX(y), Beyond(y, places::SnowCamp.y - 7000, places::SnowCamp.y + 7000));
  const double road = Length(Beyond(x, places::Glade.x, places::WestGate.at.x), y - RoadY(x));
  const double towLighthouse = std::lerp(places::IslePier.x, places::Lighthouse.x, Ease(166900, 168300, y));
  return std::min(road, 10 + Length(x - towLighthouse, Beyond(y, 166700, places::Lighthouse.y)));
}

double TownDistance(double x, double y) { return Length(Beyond(x, 80500, 84100), Beyond(y, 146900, 150020)); }

// Keeps the latest heights: computing one takes many noises, and callers soon need the same one again.
int GridZ(int column, int row) {
  struct Known {
    int column, row, z;
    // Tells an unused entry, which is all zeros, from the real grid point 0, 0.
    bool set;
  };
  constexpr unsigned Columns = 256, Rows = 4;
  thread_local std::array<Known, Columns * Rows> recent{};
  // Four neighbouring rows get separate parts of the cache, so the two rows that GroundZ needs
  // don't displace each other. Points 256 columns apart share an entry, hence the comparison of
  // both coordinates below.
  Known& known = recent[unsigned(row) % Rows * Columns + unsigned(column) % Columns];
  if (known.set && known.column == column && known.row == row) return known.z;
  const double x = double(column) * GridStep, y = double(row) * GridStep;
  known = {column, row, int(std::lround(IsSnowLand(y) ? SnowLand(x, y) : Mainland(x, y))), true};
  return known.z;
}

double GroundZ(double x, double y) {
  const int column = int(std::floor(x / GridStep)), row = int(std::floor(y / GridStep));
  const bool straight = IsCutFromNorthWest(column, row);
  // The other kind of square is mirrored.
  const double u = straight ? x / GridStep - column : column + 1 - x / GridStep, v = y / GridStep - row;
  const auto corner = [&](int i, int j) { return GridZ(column + (straight ? i : 1 - i), row + j); };
  const double first = corner(0, 0), last = corner(1, 1), between = u > v ? corner(1, 0) : corner(0, 1);
  // Follows the two edges of the triangle that holds the point. With corners 0, 10 and 30, u =
  // 0.75 and v = 0.25, this gives 0 + 10 * 0.75 + 20 * 0.25 = 12.5.
  return first + (between - first) * std::max(u, v) + (last - between) * std::min(u, v);
}

std::optional<double> WaterZ(double x, double y) {
  for (const WaterBox& box : {Sea, River}) {
    // The ground is computed last, only for points inside a box. Ground level with the surface
    // counts as dry.
    if (x >= box.minX && x <= box.maxX && y >= box.minY && y <= box.maxY && GroundZ(x, y) < box.maxZ) return box.maxZ;
  }
  return {};
}

}  // namespace orvessa::sample
