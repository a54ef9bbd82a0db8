/*
 * Turns the actors and geometry of a region into instances that can be placed in the engine, and
 * picks those that a cell needs. The constructor validates the geometry list first, because actors
 * refer to it by index, then converts each actor's matrix to a pose and stores up to two instances
 * under its identity. One invalid actor rejects the whole catalog. Select afterwards only looks
 * identities up and shares the stored instances.
 */
#include "diagnostics/inspection/collision_actor_catalog.h"

#include <algorithm>
#include <cmath>
#include <unordered_set>

#include "diagnostics/inspection/collision_streaming.h"
#include "runtime/demand.h"
#include "runtime/text.h"

namespace orvessa {
namespace {

using Representation = CollisionActorRepresentation;
using Data = CollisionStreamingData;

constexpr int MostPieces = 10'000'000;
constexpr std::size_t LongestFileName = 256;
constexpr double SmallestScale = 1e-12, LargestSkew = 1e-6;
// With four elements to a column, these are the ones where either the row or the column is x, but
// not both. Element 0 would change twice and keeps its sign. A position of (5, 2, 3) becomes (-5,
// 2, 3).
constexpr int MirroredElements[] = {1, 2, 3, 4, 8, 12};  // change their sign when x is mirrored on both sides

bool IsCount(int number) { return number >= 0 && number <= MostPieces; }

// Always uses the first branch that applies, so that equal files result in equal signs.
glm::dquat QuaternionOf(const glm::dmat3& m) {
  // glm indexes by column first; this lets the formulas below name the row first.
  const auto r = [&](int row, int column) { return m[column][row]; };
  glm::dquat q;
  // Each branch divides by a root that stays well above zero in its case. The identity has a trace
  // of 3, so `s` is 4 and the result is w = 1. A half turn about x has a trace of -1 and takes the
  // second branch, where `s` is again 4 and x = 1.
  if (r(0, 0) + r(1, 1) + r(2, 2) > 0) {
    const double s = 2 * std::sqrt(1 + r(0, 0) + r(1, 1) + r(2, 2));
    q = {s / 4, (r(2, 1) - r(1, 2)) / s, (r(0, 2) - r(2, 0)) / s, (r(1, 0) - r(0, 1)) / s};
  } else if (r(0, 0) > r(1, 1) && r(0, 0) > r(2, 2)) {
    const double s = 2 * std::sqrt(1 + r(0, 0) - r(1, 1) - r(2, 2));
    q = {(r(2, 1) - r(1, 2)) / s, s / 4, (r(0, 1) + r(1, 0)) / s, (r(0, 2) + r(2, 0)) / s};
  } else if (r(1, 1) > r(2, 2)) {
    const double s = 2 * std::sqrt(1 + r(1, 1) - r(0, 0) - r(2, 2));
    q = {(r(0, 2) - r(2, 0)) / s, (r(0, 1) + r(1, 0)) / s, s / 4, (r(1, 2) + r(2, 1)) / s};
  } else {
    const double s = 2 * std::sqrt(1 + r(2, 2) - r(0, 0) - r(1, 1));
    q = {(r(1, 0) - r(0, 1)) / s, (r(0, 2) + r(2, 0)) / s, (r(1, 2) + r(2, 1)) / s, s / 4};
  }
  return glm::normalize(q);
}

void ValidateGeometry(const CollisionRegionGeometry& region) {
  std::unordered_set<std::string> files;
  for (const CollisionGeometrySource& geometry : region.geometry) {
    const bool hasFile = !geometry.file.empty();
    // Geometry without a file must have no triangles. File names must differ by more than case, so
    // "A.glb" and "a.glb" in one region are refused.
    Demand(!geometry.source.empty() && !geometry.kind.empty() && IsCount(geometry.sourceVertices) &&
               IsCount(geometry.sourceTriangles) && (hasFile || geometry.sourceTriangles == 0) &&
               (!hasFile || (CollisionActorCatalog::SafeGeometryFile(geometry.file) &&
                             files.insert(ToUpper(geometry.file)).second)),
           "Invalid source collision geometry");
  }
}

}  // namespace

CollisionActorPose::CollisionActorPose(const std::vector<double>& matrix) {
  // Must come before the copy, which would otherwise write past the array of 16.
  Demand(matrix.size() == engineMatrix.size(), "Missing source actor matrix");
  for (const double value : matrix)
    Demand(Data::Finite(value) && std::abs(value) <= Data::FarthestMetres, "Invalid source actor matrix coordinate");
  std::ranges::copy(matrix, engineMatrix.begin());
  for (const int element : MirroredElements) engineMatrix[element] = -engineMatrix[element];
  // The mirroring can turn a zero in element 3 into -0, which still compares equal to 0.
  Demand(engineMatrix[3] == 0 && engineMatrix[7] == 0 && engineMatrix[11] == 0 && engineMatrix[15] == 1,
         "Source actor matrix is not affine");

  glm::dmat3 axes;
  glm::dvec3 lengths;
  for (int i = 0; i < 3; ++i) {
    const glm::dvec3 column(engineMatrix[4 * i], engineMatrix[4 * i + 1], engineMatrix[4 * i + 2]);
    // The length of a column is the scale along that axis, and what remains after the division is
    // its direction.
    lengths[i] = glm::length(column);
    // A scale of almost zero leaves no direction to divide out.
    if (lengths[i] < SmallestScale)
      throw NotSupportedError("Singular source actor transform cannot be inspected as TRS");
    axes[i] = column / lengths[i];
  }
  // Unit axes at right angles have a dot product of 0; the tolerance allows for rounding. Skewed
  // axes cannot be rebuilt from a rotation and a scale.
  for (const auto& [i, j] : {std::pair(0, 1), {0, 2}, {1, 2}}) {
    if (std::abs(glm::dot(axes[i], axes[j])) > LargestSkew)
      throw NotSupportedError("Sheared source actor transform cannot be inspected as TRS");
  }
  // A negative determinant means a mirrored actor, which no rotation can express, so the mirroring
  // moves into the x scale. Negating both the length and the axis leaves their product unchanged.
  // A matrix that flips y alone becomes a scale of (-1, 1, 1) and a half turn about z.
  if (glm::determinant(axes) < 0) {
    lengths.x = -lengths.x;
    axes[0] = -axes[0];
  }
  position = Vec3(engineMatrix[12], engineMatrix[13], engineMatrix[14]);
  scale = Vec3(lengths);
  // Taken after the mirroring has been moved, so these directions agree with `rotation`.
  up = Vec3(axes[1]);
  forward = Vec3(axes[2]);
  rotation = Quat(QuaternionOf(axes));
}

bool CollisionActorCatalog::SafeGeometryFile(std::string_view file) {
  // Accepts a bare file name only, since callers append it to a folder. The cast keeps the bytes
  // of non-ASCII letters, which may be negative as `char`, from counting as control characters.
  return std::size_t(Length16(file)) <= LongestFileName && file.ends_with(".glb") &&
         file.find_first_of("/\\:") == file.npos && file.find("..") == file.npos &&
         std::ranges::none_of(file, [](char sign) { return static_cast<unsigned char>(sign) < ' '; });
}

CollisionActorCatalog::CollisionActorCatalog(const std::vector<CollisionActorTransform>& transforms,
                                             const CollisionRegionGeometry& region) {
  const auto isListSize = [](std::size_t size) { return size >= 1 && size <= Data::MostEntries; };
  Demand(isListSize(transforms.size()) && region.schemaVersion == 1 && !region.region.empty() &&
             isListSize(region.geometry.size()),
         "Invalid source collision actor/geometry metadata");
  ValidateGeometry(region);

  // -1 stands for no geometry. With three entries, 2 is the last valid index.
  const auto isPlace = [&](int place) { return place >= -1 && place < std::ssize(region.geometry); };
  for (const CollisionActorTransform& actor : transforms) {
    Demand(actor.sourceActor >= 1 && !actor.name.empty() && !actor.className.empty() && isPlace(actor.mesh) &&
               isPlace(actor.collisionModel),
           "Invalid collision source actor identity");
    const CollisionActorPose pose(actor.matrix);
    const auto instanceOf = [&](int place, bool isModel) -> Snapshot<CollisionActorInstance> {
      // An actor without geometry is still entered, with null instances. Select then accepts its
      // identity and adds nothing for it.
      if (place < 0 || region.geometry[place].file.empty()) return nullptr;
      return std::make_shared<const CollisionActorInstance>(CollisionActorInstance{
          actor.sourceActor, actor.name, region.geometry[place].file, actor.hidden, isModel, pose});
    };
    Entry entry{instanceOf(actor.mesh, false), instanceOf(actor.collisionModel, true)};
    Demand(entries.emplace(actor.sourceActor, std::move(entry)).second, "Duplicate collision source actor");
  }
}

CollisionActorCatalog::Instances CollisionActorCatalog::Select(std::span<const int> identities,
                                                               Representation representation) const {
  // The enum is checked as a range, because a cast can give it a value that has no name.
  Demand(identities.size() <= Data::MostEntries && representation >= Representation::MeshSections &&
             representation <= Representation::Both,
         "Invalid collision actor selection");
  Instances chosen;
  std::unordered_set<int> seen;
  for (const int identity : identities) {
    const auto found = entries.find(identity);
    // An identity that is unknown or given twice fails the whole selection. `found` may be
    // dereferenced only after this.
    Demand(seen.insert(identity).second && found != entries.end(), "Missing/duplicate cell source actor");
    const auto& [sections, model] = found->second;
    const bool both = representation == Representation::Both;
    if (sections && representation != Representation::CollisionModels) chosen.push_back(sections);
    // When both are wanted and share a file, it is returned once, as sections. With "a.glb" and
    // "b.glb" both are returned, sections first.
    if (model && representation != Representation::MeshSections && !(both && sections && sections->file == model->file))
      chosen.push_back(model);
  }
  return chosen;
}

}  // namespace orvessa
