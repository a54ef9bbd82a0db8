/*
 * Checks what the readers of collision metadata accept, refuse and compute, without loading a
 * single model. Three small JSON documents describe cells, actors and a region's geometry; they
 * are parsed afresh on every use, so a test can spoil its copy without touching another's. Actors
 * point into the geometry list by position, so the catalog tests need both documents to agree. The
 * remaining tests turn matrices into poses and feed damaged text to the same readers.
 */
#include <gtest/gtest.h>

#include "diagnostics/inspection/collision_actor_catalog.h"
#include "diagnostics/inspection/collision_streaming.h"
#include "runtime/json.h"
#include "runtime/text.h"
#include "support/await.h"
#include "support/content/refusals.h"
#include "support/import/mutations.h"

namespace orvessa {
namespace {

using support::ExpectRefusals;
using support::ExpectToSurviveDamage;
using support::Refusal;
using support::Thrown;
using Representation = CollisionActorRepresentation;

// The two ids differ only in case and still name separate cells. The second cell leaves out
// source_actors, which is allowed, while its environment_fragments may be empty but not absent.
// Its origin sits right on the limit of 1e8 in both directions.
constexpr std::string_view IndexText = R"({"schema_version":1,"cell_size_metres":40.96,"cells":[
  {"id":"a","environment_fragments":[0,1],"source_actors":[1,2,3],"origin_gltf_metres_y_up":[819.2,0,1474.56]},
  {"id":"A","environment_fragments":[],"origin_gltf_metres_y_up":[0,-1e8,1e8]}],
  "environment_fragments":[
  {"cell":"a","file":"ground.glb","source_triangle_mapping":"ground.json","origin_gltf_metres_y_up":[819.2,0,1474.56],"triangles":2},
  {"cell":"a","file":"more/floor.glb","source_triangle_mapping":"floor.json","origin_gltf_metres_y_up":[819.2,0,1474.56]}]})";

// The fields mesh and collision_model are positions in GeometryText: 0 is house.glb, 1 is
// hull.glb, 2 is an entry without a file, and -1 means no collision model. Reordering that list
// would change what these actors show.
constexpr std::string_view ActorsText = R"([
  {"source_actor":1,"mesh":0,"collision_model":1,"name":"House","class":"Thing","hidden":true,
   "matrix_gltf_metres_y_up":[1,0,0,0, 0,1,0,0, 0,0,1,0, 2,3,4,1]},
  {"source_actor":2,"mesh":0,"collision_model":0,"name":"Shed","class":"Thing",
   "matrix_gltf_metres_y_up":[1,0,0,0, 0,1,0,0, 0,0,1,0, 0,0,0,1]},
  {"source_actor":3,"mesh":2,"collision_model":-1,"name":"Marker","class":"Thing",
   "matrix_gltf_metres_y_up":[1,0,0,0, 0,1,0,0, 0,0,1,0, 0,0,0,1]}])";

// The last entry has no file. An actor may point to it, as the marker does, but then has nothing
// to show for its mesh.
constexpr std::string_view GeometryText = R"({"schema_version":1,"region":"22_22","geometry":[
  {"source":"House","kind":"mesh","file":"house.glb","source_vertices":8,"source_triangles":12},
  {"source":"House","kind":"hull","file":"hull.glb"},{"source":"None","kind":"mesh"}]})";

std::vector<CollisionActorTransform> Actors() { return FromJson<std::vector<CollisionActorTransform>>(ActorsText); }
CollisionRegionGeometry Geometry() { return FromJson<CollisionRegionGeometry>(GeometryText); }

TEST(CollisionIndex, EveryPieceBelongsToOneCell) {
  using Index = CollisionStreamingIndex;
  const char *index = "Invalid collision streaming index", *cell = "Invalid/duplicate collision cell",
             *fragment = "Invalid collision fragment identity",
             *reference = "Invalid/duplicate collision cell fragment reference";
  // The closest double below 819.2. A fragment's origin must equal its cell's exactly, so even
  // this smallest possible difference has to be refused.
  const double next = std::nextafter(819.2, 0);
  // An empty message marks a change that must be accepted: cells of 4096 m are allowed, cells of
  // 4096.5 m are not. GROUND.glb clashes with ground.glb, so file names are compared without
  // regard to case, unlike cell ids. There are two fragments, so position 2 is out of range, and a
  // first cell that lists only {1} leaves fragment 0 without a cell.
  ExpectRefusals<Index>(
      FromJson<Index>(IndexText), CollisionStreamingData::Validate,
      {{[](Index& i) { i.schemaVersion = 2; }, index},
       {[](Index& i) { i.cellSizeMetres = 4096; }, ""},
       {[](Index& i) { i.cellSizeMetres = 4096.5; }, index},
       {[](Index& i) { i.cellSizeMetres = NAN; }, index},
       {[](Index& i) { i.cells.clear(); }, index},
       {[](Index& i) { i.environmentFragments.reset(); }, index},
       {[](Index& i) { i.cells[1].id = "a"; }, cell},
       {[](Index& i) { i.cells[1].environmentFragments.reset(); }, cell},
       {[](Index& i) { i.cells[1].origin.pop_back(); }, "Source collision origin missing"},
       {[](Index& i) { i.cells[1].origin[1] = 1e8 + 0.5; }, "Invalid source collision origin"},
       {[](Index& i) { i.cells[0].sourceActors = {1, 1}; }, "Invalid/duplicate cell source actor"},
       {[](Index& i) { i.cells[0].sourceActors = {0}; }, "Invalid/duplicate cell source actor"},
       {[](Index& i) { i.environmentFragments->at(1).cell = "b"; }, fragment},
       {[](Index& i) { i.environmentFragments->at(1).file = "GROUND.glb"; }, fragment},
       {[](Index& i) { i.environmentFragments->at(1).file = "../floor.glb"; }, fragment},
       {[](Index& i) { i.environmentFragments->at(1).sourceTriangleMapping = "floor.txt"; }, fragment},
       {[=](Index& i) { i.environmentFragments->at(1).origin[0] = next; }, "Fragment/cell origins differ"},
       {[](Index& i) { i.cells[0].environmentFragments = {0, 0}; }, reference},
       {[](Index& i) { i.cells[0].environmentFragments = {0, 2}; }, reference},
       {[](Index& i) { i.cells[1].environmentFragments = {1}; }, reference},
       {[](Index& i) { i.cells[0].environmentFragments = {1}; }, "Unreferenced collision fragment"}});
}

TEST(CollisionActors, AreShownAsTheyLookAsWhatOneBumpsIntoOrAsBoth) {
  const CollisionActorCatalog catalog(Actors(), Geometry());
  EXPECT_EQ(catalog.ActorCount(), 3);
  // Writes the selection as one string, with a star after the name of a collision model, so that a
  // single comparison covers names, files, kinds and order.
  const auto shown = [&](std::vector<int> identities, Representation representation) {
    std::string files;
    for (const auto& instance : catalog.Select(identities, representation))
      files += Concat(instance->name, instance->isCollisionModel ? "*" : "", ' ', instance->file, ';');
    return files;
  };
  // The result follows the order of the request, not of the document. Actor 3 drops out without an
  // error, because its mesh entry has no file and it has no collision model. The house appears
  // although it is marked hidden.
  EXPECT_EQ(shown({2, 3, 1}, Representation::MeshSections), "Shed house.glb;House house.glb;");
  EXPECT_EQ(shown({2, 3, 1}, Representation::CollisionModels), "Shed* house.glb;House* hull.glb;");
  // The shed uses entry 0 both as mesh and as collision model, so it appears once, as a mesh. The
  // house has two different entries, 0 and 1, and appears twice.
  EXPECT_EQ(shown({2, 3, 1}, Representation::Both), "Shed house.glb;House house.glb;House* hull.glb;");
  // Asking twice for one actor is refused just like asking for an unknown one; neither is skipped.
  EXPECT_EQ(Refusal([&] { shown({1, 1}, {}); }), "Missing/duplicate cell source actor");
  EXPECT_EQ(Refusal([&] { shown({4}, {}); }), "Missing/duplicate cell source actor");
  EXPECT_EQ(Refusal([&] { shown({1}, Representation(3)); }), "Invalid collision actor selection");
}

TEST(CollisionActors, MustAgreeWithTheRegionsGeometry) {
  using List = std::vector<CollisionActorTransform>;
  using Region = CollisionRegionGeometry;
  const char *metadata = "Invalid source collision actor/geometry metadata",
             *identity = "Invalid collision source actor identity", *geometry = "Invalid source collision geometry";
  // Only the actors are spoilt here and the geometry stays intact. The geometry has three entries,
  // so mesh 3 is one past the end, and -2 is below the -1 that means no collision model.
  ExpectRefusals<List>(Actors(), [](const List& list) { CollisionActorCatalog(list, Geometry()); },
                       {{[](List& l) { l.clear(); }, metadata},
                        {[](List& l) { l[0].sourceActor = 0; }, identity},
                        {[](List& l) { l[0].className.clear(); }, identity},
                        {[](List& l) { l[0].mesh = 3; }, identity},
                        {[](List& l) { l[0].collisionModel = -2; }, identity},
                        {[](List& l) { l[1].sourceActor = 1; }, "Duplicate collision source actor"},
                        {[](List& l) { l[0].matrix.pop_back(); }, "Missing source actor matrix"}});
  // Now the geometry is spoilt and the actors stay intact. An entry without a file may not claim
  // triangles. File names must differ by more than case, have no folder, unlike the fragments'
  // more/floor.glb, and end in a lower-case extension.
  ExpectRefusals<Region>(Geometry(), [](const Region& region) { CollisionActorCatalog(Actors(), region); },
                         {{[](Region& r) { r.region.clear(); }, metadata},
                          {[](Region& r) { r.geometry[2].sourceTriangles = 1; }, geometry},
                          {[](Region& r) { r.geometry[1].file = "HOUSE.glb"; }, geometry},
                          {[](Region& r) { r.geometry[1].file = "a/hull.glb"; }, geometry},
                          {[](Region& r) { r.geometry[1].file = "hull.GLB"; }, geometry},
                          {[](Region& r) { r.geometry[0].sourceVertices = 10'000'001; }, geometry}});
}

TEST(CollisionActors, StandInTheEnginesSpaceAsTheyDoInTheFiles) {
  using Matrix = std::vector<double>;
  // Matrices are stored column by column, so elements 12 to 14 hold the translation and 3, 7, 11
  // and 15 the bottom row.
  const Matrix plain{1, 0, 0, 0, 0, 1, 0, 0, 0, 0, 1, 0, 2, 3, 4, 1};
  const CollisionActorPose moved(plain);
  // The engine's x axis points the other way than in the files, so x = 2 becomes -2 while y and z
  // stay.
  EXPECT_EQ(moved.position, Vec3(-2, 3, 4));
  EXPECT_EQ(moved.scale, Vec3(1));
  EXPECT_EQ(moved.rotation, Quat(1, 0, 0, 0));

  // Quarter turns about each axis, half turns, and a mirror: each takes its own branch to the quaternion.
  const Matrix cases[] = {
      {0, 0, -2, 0, 0, 3, 0, 0, 4, 0, 0, 0, 0, 0, 0, 1},  {1, 0, 0, 0, 0, -1, 0, 0, 0, 0, -1, 0, 0, 0, 0, 1},
      {-1, 0, 0, 0, 0, 1, 0, 0, 0, 0, -1, 0, 0, 0, 0, 1}, {-1, 0, 0, 0, 0, -1, 0, 0, 0, 0, 1, 0, 0, 0, 0, 1},
      {-1, 0, 0, 0, 0, 1, 0, 0, 0, 0, 1, 0, 0, 0, 0, 1},  {0, 1, 0, 0, -1, 0, 0, 0, 0, 0, 1, 0, 0, 0, 0, 1}};
  for (const Matrix& matrix : cases) {
    const CollisionActorPose pose(matrix);
    // Scaling and then turning a unit vector rebuilds one column of the matrix. This tests the
    // pose by its effect and leaves open which of two equal quaternions, q or -q, was chosen.
    for (int column = 0; column < 3; ++column) {
      Vec3 unit(0);
      unit[column] = 1;
      const Vec3 shown = pose.rotation * (unit * pose.scale);
      // Mirroring x on both sides flips an element if exactly one of its row and column is 0. In
      // the first case, column 0 is (0, 0, -2), so row 2 must come out as 2; element (0, 0) would
      // be flipped twice and keeps its sign.
      for (int row = 0; row < 3; ++row)
        EXPECT_NEAR(shown[row], matrix[4 * column + row] * ((row == 0) != (column == 0) ? -1 : 1), 1e-6);
    }
  }
  // No rotation can express a mirror, so it has to survive as a negative scale.
  EXPECT_LT(CollisionActorPose(cases[4]).scale.x, 0);

  const auto refusal = [&](int element, double value) {
    Matrix spoilt = plain;
    spoilt[element] = value;
    return Thrown([&] { CollisionActorPose{spoilt}; });
  };
  // The first column becomes zero and has no direction to turn to. Next, 0.017 tilts the first
  // column towards the second, so the two are no longer perpendicular. Both are valid matrices
  // that a pose cannot express, hence NotSupportedError; the last two are bad data, hence
  // DataError.
  EXPECT_EQ(refusal(0, 0), "NotSupportedError: Singular source actor transform cannot be inspected as TRS");
  EXPECT_EQ(refusal(1, 0.017), "NotSupportedError: Sheared source actor transform cannot be inspected as TRS");
  EXPECT_EQ(refusal(3, 1), "DataError: Source actor matrix is not affine");
  EXPECT_EQ(refusal(12, INFINITY), "DataError: Invalid source actor matrix coordinate");
}

TEST(CollisionData, DamagedDocumentsAreRefusedOrHarmless) {
  // Damage can leave a well-formed matrix that is singular or sheared, so NotSupportedError counts
  // as a proper answer. Any other exception goes on to the helper.
  const auto survive = [](std::string_view text, const std::function<void(std::string_view)>& read) {
    ExpectToSurviveDamage(AsBytes(text), [&](ByteSpan bytes) {
      try {
        read(AsText(bytes));
      } catch (const NotSupportedError&) {
        // The matrix is no pose.
      }
    });
  };
  survive(IndexText, [](auto text) { CollisionStreamingData::Validate(FromJson<CollisionStreamingIndex>(text)); });
  // The other document stays intact, so a refusal here comes from the damaged actors.
  survive(ActorsText,
          [](auto text) { CollisionActorCatalog(FromJson<std::vector<CollisionActorTransform>>(text), Geometry()); });
  survive(GeometryText, [](auto text) { CollisionActorCatalog(Actors(), FromJson<CollisionRegionGeometry>(text)); });
}

}  // namespace
}  // namespace orvessa
