#pragma once

#include <array>
#include <memory>
#include <optional>
#include <span>
#include <string>
#include <string_view>
#include <unordered_map>
#include <vector>

#include "engine/math.h"
#include "runtime/collections.h"
#include "settings/base.h"

namespace orvessa {

// Name and transform of an actor: an element of the file "actors.json".
struct CollisionActorTransform {
  int sourceActor = 0;
  int mesh = -1, collisionModel = -1;  // indices in the region's geometry; -1: none
  std::string name, className;
  bool hidden = false;
  std::vector<double> matrix;  // in the coordinates of the files, column by column
};
void Fields(auto& json, CollisionActorTransform& actor) {
  json("source_actor", actor.sourceActor);
  json("mesh", actor.mesh);
  json("collision_model", actor.collisionModel);
  json("name", actor.name);
  json("class", actor.className);
  json("hidden", actor.hidden);
  json("matrix_gltf_metres_y_up", actor.matrix);
}

struct CollisionGeometrySource {
  std::string source, kind, file;
  int sourceVertices = 0, sourceTriangles = 0;
};
void Fields(auto& json, CollisionGeometrySource& geometry) {
  json("source", geometry.source);
  json("kind", geometry.kind);
  json("file", geometry.file);
  json("source_vertices", geometry.sourceVertices);
  json("source_triangles", geometry.sourceTriangles);
}

// Content of the file "collision-region.json".
struct CollisionRegionGeometry {
  int schemaVersion = 0;
  std::string region;
  std::vector<CollisionGeometrySource> geometry;
};
void Fields(auto& json, CollisionRegionGeometry& region) {
  json("schema_version", region.schemaVersion);
  json("region", region.region);
  json("geometry", region.geometry);
}

// What is shown for each actor: its visible mesh, its collision model, or both.
enum class CollisionActorRepresentation { MeshSections, CollisionModels, Both };

// Converts a matrix of the files to position, rotation and scale in the engine's space. Throws DataError for an invalid
// matrix, and NotSupportedError for one that cannot be expressed this way.
class CollisionActorPose {
 public:
  explicit CollisionActorPose(const std::vector<double>& matrix);
  double MatrixElement(int index) const { return engineMatrix.at(index); }

  Vec3 position, scale, up, forward;
  Quat rotation;

 private:
  std::array<double, 16> engineMatrix;
};

struct CollisionActorInstance {
  int sourceActor;
  std::string name, file;
  bool hidden, isCollisionModel;
  CollisionActorPose pose;
};

// The actors of a region. Immutable. All errors are DataErrors.
class CollisionActorCatalog {
 public:
  using Instances = std::vector<Snapshot<CollisionActorInstance>>;

  CollisionActorCatalog(const std::vector<CollisionActorTransform>& transforms, const CollisionRegionGeometry& region);

  int ActorCount() const { return int(entries.size()); }
  // Returns the geometry to show for these actors, in their order.
  Instances Select(std::span<const int> identities, CollisionActorRepresentation representation) const;
  static bool SafeGeometryFile(std::string_view file);

 private:
  struct Entry {
    Snapshot<CollisionActorInstance> sections, model;
  };

  std::unordered_map<int, Entry> entries;
};

}  // namespace orvessa
