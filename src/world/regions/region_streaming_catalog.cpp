/*
 * Turns a streaming manifest into a checked list of chunks and selects from it by place, view or
 * circle. The constructor compares each chunk with the declared files and records its position by
 * id. The plain queries return ids in alphabetical order, SelectCircular in the order for loading.
 * Chunks named as retained get a wider limit, so that they do not come and go at a border.
 */
#include "world/regions/region_streaming_catalog.h"

#include <algorithm>

#include "content/trust/sha256_digest.h"
#include "runtime/demand.h"
#include "runtime/text.h"
#include "world/regions/world_streaming_rank.h"

namespace orvessa {
namespace {

using DeclaredFiles = std::unordered_map<std::string_view, const DeclaredFile*>;
using Rank = WorldStreamingRank;

constexpr int LongestId = 64, SmallestGeometry = 20;
constexpr double WidestCircle = 640, WidestHysteresis = 128, ForwardMargin = 24;

// The order of the values matters: it is the first criterion when entries are sorted, so Immediate
// comes first.
enum class CircularClass { Immediate, Near, Circle, Forward, Retained };

// The generated comparison follows the order of the fields: class, key, then id. Ids are unique,
// so ties are always decided. The id is a view of the catalog's own string.
struct CircularEntry {
  CircularClass kind;
  Rank::Key key;
  std::string_view id;
  auto operator<=>(const CircularEntry&) const = default;
};

// False for NaN and infinity as well, and for magnitudes from 1e9 on.
bool Finite(double value) { return std::abs(value) < 1e9; }
bool Finite(Vec3 position) { return Finite(position.x) && Finite(position.y) && Finite(position.z); }
bool Within(double value, double most) { return 0 <= value && value <= most; }
double Square(double value) { return value * value; }

bool Same(const DeclaredFile& a, const DeclaredFile& b) {
  return a.path == b.path && a.sha256 == b.sha256 && a.bytes == b.bytes;
}

RegionStreamChunk ReadChunk(const RegionStreamingPart& part, const DeclaredFiles& declared) {
  const std::vector<double>&origin = part.origin, &min = part.bounds.min, &max = part.bounds.max;
  const auto file = declared.find(part.geometry.path);
  // The order of the conditions matters: the file must be found before it is compared. The sizes
  // are checked here because the loop below indexes three axes.
  Demand(!part.id.empty() && Length16(part.id) <= LongestId && IsHash(part.geometry.sha256) &&
             part.geometry.bytes >= SmallestGeometry && file != declared.end() && Same(*file->second, part.geometry) &&
             origin.size() == 3 && min.size() == 3 && max.size() == 3,
         "Stream geometry/bounds identity invalid");
  for (int axis = 0; axis < 3; ++axis)
    Demand(Finite(origin[axis]) && Finite(min[axis]) && Finite(max[axis]) && min[axis] <= max[axis],
           "Invalid stream bounds");
  // Reversing x also swaps its ends: 10 to 30 in the source becomes -30 to -10. Without the swap
  // min would exceed max.
  return {.id = part.id,
          .geometry = part.geometry,
          .origin = {-origin[0], origin[1], origin[2]},
          .min = {-max[0], min[1], min[2]},
          .max = {-min[0], max[1], max[2]}};
}

void RequirePlace(Vec3 position, double margin) {
  if (!Finite(position) || !Finite(margin) || margin < 0)
    throw ArgumentError("Finite position and nonnegative margin required");
}

void RequireBounded(const CircularInterest& of) {
  // Within also refuses negative numbers and NaN. A radius of 384 with 256 ahead just reaches the
  // limit of 640.
  if (!Finite(of.center) || !Finite(of.direction.x) || !Finite(of.direction.y) || !Within(of.nearRadius, of.radius) ||
      !Within(of.hysteresis, WidestHysteresis) || !Within(of.ahead, MobileWorldPolicy::Ahead) ||
      !Within(of.radius + of.ahead, WidestCircle))
    throw ArgumentError("Bounded circular interest required");
}

// The horizontal distance decides whether a chunk belongs to the circle, the ranking distance only
// its class there. With a radius of 288 and a hysteresis of 32, a chunk 300 m away and off the
// path is kept if held, but not newly selected.
std::optional<CircularClass> Classify(const RegionStreamChunk& chunk, const CircularInterest& of, bool held) {
  const double flat = chunk.DistanceSquared(of.center.x, of.center.z);
  if (flat <= Square(of.radius)) {
    const double ranked = Rank::DistanceSquared(chunk, of.center);
    // A near radius smaller than the immediate one limits this class too.
    if (ranked <= Square(std::min(Rank::Immediate, of.nearRadius))) return CircularClass::Immediate;
    return ranked <= Square(of.nearRadius) ? CircularClass::Near : CircularClass::Circle;
  }
  // Tested before the hysteresis, so that a held chunk on the path ranks as Forward and not as
  // Retained.
  if (of.ahead > 0 && chunk.OnPath(of.center, of.direction, of.radius + of.ahead, ForwardMargin))
    return CircularClass::Forward;
  if (held && flat <= Square(of.radius + of.hysteresis)) return CircularClass::Retained;
  return {};
}

}  // namespace

RegionStreamingCatalog::RegionStreamingCatalog(const RegionStreamingManifest& source, const DeclaredFile& region,
                                               const std::vector<DeclaredFile>& declared) {
  Demand(source.schemaVersion == 1 && !source.chunks.empty() && source.chunks.size() <= MostChunks &&
             Same(source.regionIndex, region),
         "Streaming region identity differs");
  // Keys and pointers refer to `declared`, so the table serves only within this constructor.
  DeclaredFiles files;
  for (const DeclaredFile& file : declared)
    Demand(files.emplace(file.path, &file).second, "Duplicate declared stream file");
  for (const RegionStreamingPart& part : source.chunks) {
    chunks.push_back(ReadChunk(part, files));
    // Positions are stored rather than pointers, because the vector may move its elements as it
    // grows. The chunk must be added first for size() - 1 to be its position.
    Demand(places.emplace(part.id, chunks.size() - 1).second, "Duplicate stream chunk");
  }
}

const RegionStreamChunk& RegionStreamingCatalog::Chunk(const std::string& id) const {
  const auto found = places.find(id);
  Demand(found != places.end(), "Unknown stream chunk");
  return chunks[found->second];
}

template <class F>
ChunkIds RegionStreamingCatalog::Sorted(F wanted) const {
  ChunkIds ids;
  for (const RegionStreamChunk& chunk : chunks)
    if (wanted(chunk)) ids.push_back(chunk.id);
  // Makes the result independent of the manifest's order.
  std::ranges::sort(ids);
  return ids;
}

// Returns one flag for each chunk, at the same position as in `chunks`. A repeated id does no
// harm; an unknown one is an error.
std::vector<bool> RegionStreamingCatalog::Held(const ChunkIds& retained) const {
  std::vector<bool> held(chunks.size());
  for (const std::string& id : retained) {
    const auto found = places.find(id);
    Demand(found != places.end(), "Unknown retained chunk");
    held[found->second] = true;
  }
  return held;
}

ChunkIds RegionStreamingCatalog::Around(Vec3 position, double margin) const {
  RequirePlace(position, margin);
  const glm::dvec3 point(position);
  return Sorted([&](const RegionStreamChunk& chunk) {
    return glm::all(glm::greaterThanEqual(point, chunk.min - margin)) &&
           glm::all(glm::lessThanEqual(point, chunk.max + margin));
  });
}

ChunkIds RegionStreamingCatalog::Column(Vec3 position) const {
  RequirePlace(position, 0);
  // The distance is 0 at any height above or below the box and on its edges, so a point on a
  // shared border can yield several chunks.
  return Sorted([&](const RegionStreamChunk& chunk) { return chunk.DistanceSquared(position.x, position.z) == 0; });
}

ChunkIds RegionStreamingCatalog::AroundOrColumn(Vec3 position, double margin) const {
  ChunkIds around = Around(position, margin);
  // The column helps when the position is far above or below the chunks and the margin reaches
  // none.
  return around.empty() ? Column(position) : around;
}

ChunkIds RegionStreamingCatalog::Select(const RegionFrustum& planes, double prefetchMargin, const ChunkIds& retained,
                                        double hysteresis) const {
  if (!Finite(prefetchMargin) || !Finite(hysteresis) || prefetchMargin < 0 || hysteresis < 0)
    throw ArgumentError("Six view planes and nonnegative margins required");
  const std::vector<bool> held = Held(retained);
  return Sorted([&](const RegionStreamChunk& chunk) {
    // The address gives the chunk's position. This needs Sorted to pass references to the
    // catalog's own elements; a copy would give a wrong index.
    return chunk.Visible(planes, prefetchMargin + (held[&chunk - chunks.data()] ? hysteresis : 0));
  });
}

ChunkIds RegionStreamingCatalog::SelectCircular(const CircularInterest& interest, const ChunkIds& retained) const {
  RequireBounded(interest);
  const std::vector<bool> held = Held(retained);
  std::vector<CircularEntry> entries;
  for (std::size_t i = 0; i < chunks.size(); ++i) {
    const RegionStreamChunk& chunk = chunks[i];
    // The bottom sheet is left out here only; the other queries can still return it.
    const auto kind = chunk.WorldBottomPlane() ? std::nullopt : Classify(chunk, interest, held[i]);
    if (!kind) continue;
    const double ranked = Rank::DistanceSquared(chunk, interest.center);
    // HeldSquared takes a plain distance, hence the root, while the other values stay squared.
    const double order = Rank::OrderSquared(held[i] ? Rank::HeldSquared(std::sqrt(ranked)) : ranked,
                                            Rank::Visible(chunk, interest.view));
    const glm::dvec2 offset = chunk.OffsetFrom(interest.center.x, interest.center.z);
    // A box whose middle lies exactly at the centre has no direction; atan2(0, 0) is 0, which puts
    // it into sector 4.
    const int sector = MobileWorldPolicy::Sector(offset.x, offset.y);
    entries.push_back({*kind, Rank::KeyOf(order, sector, interest.viewSector), chunk.id});
  }
  std::ranges::sort(entries);
  ChunkIds ids;
  ids.reserve(entries.size());
  // Only now are the ids copied, so the result does not depend on the catalog's strings.
  for (const CircularEntry& entry : entries) ids.emplace_back(entry.id);
  return ids;
}

}  // namespace orvessa
