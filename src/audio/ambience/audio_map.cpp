/*
 * Turns the JSON sound map of one tile into checked data and finds the emitters near a point and
 * the music volume around it. The constructor validates everything and sorts it into square cells
 * over x and z; height plays no part in them. EmittersNear gives only candidates, which the caller
 * tests with IsHeard, while SelectVolume tests the meshes itself. The cells hold indices into the
 * two vectors, so these must keep their order after construction.
 */
#include "audio/ambience/audio_map.h"

#include <algorithm>
#include <unordered_set>

#include "runtime/demand.h"
#include "runtime/json.h"
#include "runtime/text.h"

namespace orvessa {

void Fields(auto& json, AudioMap::Emitter& emitter) {
  json("id", emitter.id);
  json("type", emitter.type);
  json("random", emitter.random);
  json("clip", emitter.clip);
  json("position", emitter.position);
  json("radius", emitter.radius);
  json("volume", emitter.volume);
  json("pitch", emitter.pitch);
}

void Fields(auto& json, AudioMap::Volume& volume) {
  json("id", volume.id);
  json("music", volume.day.music);
  json("interval", volume.day.interval);
  json("random", volume.day.random);
  json("night", volume.night.music);
  json("nightInterval", volume.night.interval);
  json("nightRandom", volume.night.random);
  json("force", volume.force);
  json("points", volume.points);
  json("triangles", volume.triangles);
}

namespace {

constexpr int AmbientVersion = 2, MaximumVolumeCells = 64;
// A closed mesh needs at least four corners of three coordinates each, hence 4 * 3 values.
constexpr std::size_t MostEmitters = 100'000, MostVolumes = 4096, FewestValues = 4 * 3, MostValues = 65'536 * 3;
// The limit on cells stays below the largest int, about 2.1e9, with room to add `reach`. A radius
// of at most 80 makes `reach` at most 3.
constexpr float CellSize = 32, FarthestCell = 1e9f, LargestRadius = 80;

// An odd direction, to which no edge of a real mesh is parallel.
constexpr Vec3 Probe(0.8193583f, 0.37192824f, 0.43625832f);
constexpr float Parallel = 1e-7f, EdgeSlack = 1e-5f, SameDistance = 0.001f;

struct MapFile {
  std::int32_t ambientVersion = 0;
  std::string name;
  // Optional, so that a missing list can be told from an empty one: the first is rejected, the
  // second is valid.
  std::optional<std::vector<AudioMap::Emitter>> emitters;
  std::optional<std::vector<AudioMap::Volume>> volumes;
};
void Fields(auto& json, MapFile& map) {
  json("ambientVersion", map.ambientVersion);
  json("name", map.name);
  json("emitters", map.emitters);
  json("volumes", map.volumes);
}

bool AllFinite(const std::vector<float>& values) {
  return std::ranges::all_of(values, [](float value) { return std::isfinite(value); });
}

void Validate(const AudioMap::Emitter& emitter) {
  // A NaN fails these comparisons. The pitch has no upper limit, so infinity needs its own test.
  Demand(emitter.id > 0 && !emitter.clip.empty() && emitter.position.size() == 3 && emitter.radius > 0 &&
             emitter.radius <= LargestRadius && emitter.volume >= 0 && emitter.volume <= 1 &&
             std::isfinite(emitter.pitch) && emitter.pitch > 0 && emitter.type >= 0 &&
             emitter.type <= AudioMap::Emitter::LastType && emitter.random >= 0,
         "Invalid ambient source");
  Demand(AllFinite(emitter.position), "Nonfinite ambient position");
}

// Rounding down puts -1 into cell -1 and 1 into cell 0. The clamp comes before the cast because
// converting a float beyond int's range is undefined.
int Cell(float coordinate) { return int(std::clamp(std::floor(coordinate / CellSize), -FarthestCell, FarthestCell)); }

// Without the inner casts a negative z would spread its sign bits over x. Cell (0, -1) gives
// 0x00000000FFFFFFFF.
std::uint64_t CellKey(int x, int z) { return std::uint64_t(std::uint32_t(x)) << 32 | std::uint32_t(z); }

// Returns the distance from `origin` to the triangle along the probe, negative if the triangle lies behind.
std::optional<float> ProbeDistance(Vec3 origin, Vec3 a, Vec3 b, Vec3 c) {
  // This is the Möller–Trumbore test: u and v are the weights of the hit along ab and ac, and the
  // hit is inside while neither is negative and their sum is at most 1.
  const Vec3 ab = b - a, ac = c - a, across = glm::cross(Probe, ac), offset = origin - a;
  const float determinant = glm::dot(ab, across);
  if (std::abs(determinant) < Parallel) return {};
  const Vec3 along = glm::cross(offset, ab);
  const float u = glm::dot(offset, across) / determinant, v = glm::dot(Probe, along) / determinant;
  // The slack keeps a ray from slipping between two triangles at their common edge. Contains then
  // merges the double hit.
  if (u < -EdgeSlack || u > 1 + EdgeSlack || v < -EdgeSlack || u + v > 1 + EdgeSlack) return {};
  return glm::dot(ac, along) / determinant;
}

}  // namespace

void AudioMap::Volume::Prepare() {
  Demand(points.size() >= FewestValues && points.size() <= MostValues && points.size() % 3 == 0 && triangles &&
             triangles->size() <= MostValues && triangles->size() % 3 == 0,
         "Invalid audio volume geometry");
  Demand(AllFinite(points), "Nonfinite audio volume");
  lowest = highest = {points[0], points[1], points[2]};
  for (std::size_t i = 0; i < points.size(); ++i) {
    lowest[i % 3] = std::min(lowest[i % 3], points[i]);
    highest[i % 3] = std::max(highest[i % 3], points[i]);
  }
  // Contains reads corners without checks and relies on this.
  for (const int index : *triangles) Demand(index >= 0 && index < std::ssize(points) / 3, "Invalid audio volume index");
  // Only the track list is taken over; the night keeps its own interval and order.
  if (night.music < 0) night.music = day.music;
}

// A ray from inside crosses the surface an odd number of times. A ray through an edge meets two triangles there, which
// count once.
bool AudioMap::Volume::Contains(Vec3 point) const {
  // A cheap test against the bounding box, which spares most distant points the loop over the
  // triangles.
  if (glm::clamp(point, lowest, highest) != point) return false;
  const auto corner = [&](std::size_t i) {
    const float* values = &points[3 * (*triangles)[i]];
    return Vec3(values[0], values[1], values[2]);
  };
  // Reused between calls to save allocations, and separate for each thread, so concurrent calls do
  // not disturb each other.
  static thread_local std::vector<float> hits;
  hits.clear();
  for (std::size_t i = 0; i < triangles->size(); i += 3) {
    const std::optional<float> distance = ProbeDistance(point, corner(i), corner(i + 1), corner(i + 2));
    if (!distance) continue;
    // A point on the surface counts as inside.
    if (std::abs(*distance) < SameDistance) return true;
    const auto isSame = [&](float other) { return std::abs(other - *distance) < SameDistance; };
    if (*distance > 0 && std::ranges::none_of(hits, isSame)) hits.push_back(*distance);
  }
  // Hits at 2 and 5 mean the point is outside, a single hit at 5 that it is inside.
  return hits.size() % 2 == 1;
}

AudioMap::AudioMap(std::string_view json, std::string_view tile) {
  auto file = FromJson<MapFile>(SkipMark(json));
  // The lists are tested for presence before their sizes are read.
  Demand(file.name == tile && file.emitters && file.volumes && file.emitters->size() <= MostEmitters &&
             file.volumes->size() <= MostVolumes,
         "Invalid source audio map");
  // With another version the volumes still serve the music; only the ambience is off.
  hasAmbience = file.ambientVersion == AmbientVersion;
  emitters = std::move(*file.emitters);
  volumes = std::move(*file.volumes);
  for (int i = 0; i < std::ssize(volumes); ++i) {
    // Prepare sets the bounds that IndexVolume needs.
    volumes[i].Prepare();
    IndexVolume(i);
  }
  std::unordered_set<int> ids;
  for (int i = 0; i < std::ssize(emitters); ++i) {
    const Emitter& emitter = emitters[i];
    // Must precede At(), which reads three coordinates without a check.
    Validate(emitter);
    Demand(ids.insert(emitter.id).second, "Duplicate ambient source");
    emitterCells[CellKey(Cell(emitter.At().x), Cell(emitter.At().z))].push_back(i);
    // A radius of 40 gives 40 / 32 = 1.25, so 2 cells.
    reach = std::max(reach, int(std::ceil(emitter.radius / CellSize)));
  }
}

void AudioMap::IndexVolume(int place) {
  const Volume& volume = volumes[place];
  const int left = Cell(volume.lowest.x), right = Cell(volume.highest.x);
  const int near = Cell(volume.lowest.z), far = Cell(volume.highest.z);
  // A box from 0 to 300 on both axes covers 10 by 10 cells, more than 64, so it goes to `wide`,
  // which every query searches. The product is taken in 64 bits because it can exceed an int.
  if (std::int64_t(right - left + 1) * (far - near + 1) > MaximumVolumeCells) return wide.push_back(place);
  for (int x = left; x <= right; ++x) {
    for (int z = near; z <= far; ++z) volumeCells[CellKey(x, z)].push_back(place);
  }
}

void AudioMap::EmittersNear(Vec3 point, std::vector<int>& found) const {
  found.clear();
  // An emitter is filed only under the cell of its centre, so the search spans the largest radius:
  // with a `reach` of 2, 25 cells.
  for (int x = -reach; x <= reach; ++x) {
    for (int z = -reach; z <= reach; ++z) {
      const auto cell = emitterCells.find(CellKey(Cell(point.x) + x, Cell(point.z) + z));
      if (cell != emitterCells.end()) found.insert(found.end(), cell->second.begin(), cell->second.end());
    }
  }
}

const AudioMap::Volume* AudioMap::SelectVolume(Vec3 point) const {
  const auto rank = [](const Volume* volume) {
    const Vec3 diagonal = volume->highest - volume->lowest;
    // The smallest rank wins: forced volumes first, since false sorts before true, then the
    // shorter diagonal, then the earlier place in the vector.
    return std::tuple(!volume->force, glm::dot(diagonal, diagonal), volume);
  };
  const Volume* choice = nullptr;
  const auto consider = [&](const std::vector<int>& places) {
    for (const int place : places) {
      const Volume* volume = &volumes[place];
      // The rank is compared first, so the costly mesh test runs only for a volume that would win.
      if ((!choice || rank(volume) < rank(choice)) && volume->Contains(point)) choice = volume;
    }
  };
  if (const auto cell = volumeCells.find(CellKey(Cell(point.x), Cell(point.z))); cell != volumeCells.end())
    consider(cell->second);
  consider(wide);
  return choice;
}

}  // namespace orvessa
