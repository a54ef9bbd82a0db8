// Files that other people's exporters wrote, from the package assimp-testmodels.
#include <gmock/gmock.h>

#include "engine/gltf/read/pictures.h"
#include "import_fixture.h"
#include "runtime/files.h"
#include "runtime/text.h"
#include "runtime/text_numbers.h"

namespace engine::gltf {
namespace {

const FilePath Samples = FilePath(SAMPLE_MODELS) / "glTF2";

Bytes Contents(const FilePath& path) { return ReadFile(path, 16 << 20); }

// Returns a sample as a GLB file. Most samples are text with files beside it, which are embedded in the text.
SharedBytes Sample(const FilePath& name) {
  const FilePath path = Samples / name;
  if (path.extension() == ".glb") return Share(Contents(path));
  GlbFile file{std::string(AsText(Contents(path)))};
  for (const auto& beside : std::filesystem::directory_iterator(path.parent_path())) {
    // The quotes are part of the address, so that a name matches as a whole string and not as the
    // end of a longer one. A file is read only when the text names it. A name without a file
    // beside the text stays as it is, and the import then refuses it as lying outside the file.
    const std::string address = '"' + beside.path().filename().string() + '"';
    if (file.json.find(address) != file.json.npos)
      file.json = Replace(file.json, address, '"' + DataUri(Contents(beside.path())) + '"');
  }
  return file.Pack();
}

// Brings samples of any size and place into one picture size. The sun beside the ambient light
// makes faces of different directions differ.
class ForeignFilesTest : public ImportFixture {
 protected:
  ForeignFilesTest() : ImportFixture({Graphics::Offscreen, 480, 480}) {
    camera.clear = Vec4(0.1, 0.12, 0.2, 1);
    drawing.surroundings.ambient = {0.55, 0.55, 0.6};
    drawing.surroundings.sun = {.color = {1, 1, 0.9}, .intensity = 0.8, .rotation = LookAlong({0.3, -0.4, -1})};
  }

  /// Draws the whole model, and returns the number of its triangles.
  int Portray(const FilePath& name, Vec3 along = {0, 0, -1}) {
    std::vector<Renderer*> renderers;
    Open(Sample(name)).Collect(renderers, Include::Everything);
    BoundsOfPoints all;
    for (const Renderer* renderer : renderers) all.Add(renderer->WorldBounds());
    // Half the diagonal of the box is the radius of a sphere around it, whatever the direction of
    // view. With radius 1 the camera stands 2 away, the sphere reaches from 1 to 3, and the planes
    // at 0.5 and 4 do not cut it.
    const float radius = glm::length(all.Box().extents);
    camera.Owner().SetLocal({all.Box().center - Unit(along) * radius * 2.0f, LookAlong(along)});
    camera.halfHeight = radius;
    camera.nearPlane = radius / 2;
    camera.farPlane = radius * 4;
    Shoot();
    // The count is that of the last picture, so Shoot has to come first.
    return static_cast<int>(Counted("Triangles"));
  }
};

TEST_F(ForeignFilesTest, WellFormedOnesAreDrawnWithAllTheirTriangles) {
  const struct {
    const char *file, *picture;
    int triangles;
    Vec3 along{0.5, -0.5, -1};
  } cases[] = {{"2CylinderEngine-glTF-Binary/2CylinderEngine.glb", "two-cylinder-engine", 121496},
               {"BoxTextured-glTF-Binary/BoxTextured.glb", "textured-box", 12},
               {"BoxBadNormals-glTF-Binary/BoxBadNormals.glb", "box-with-bad-normals", 12},
               {"BoxTextured-glTF-Embedded/BoxTextured.gltf", "embedded-box", 12},
               {"BoxTextured-glTF-pbrSpecularGlossiness/BoxTextured.gltf", "glossy-box", 12},
               {"BoxTexcoords-glTF/boxTexcoords.gltf", "box-with-uv-sets", 12},
               {"simple_skin/simple_skin.gltf", "skinned-strip", 8},
               {"textureTransform/TextureTransformTest.gltf", "texture-transforms", 24, {0, 0, -1}},
               {"ClearCoat-glTF/ClearCoatTest.gltf", "clear-coats", 37116, {0, 0, -1}}};
  for (const auto& [file, picture, triangles, along] : cases) {
    EXPECT_EQ(Portray(file, along), triangles) << file;
    KeepPicture(Concat("foreign-model-", picture), shot);
    // A copy, because the next Shoot replaces the picture. Once the model is gone, more than a
    // tenth of the 480 x 480 pixels, 23040, must have changed: the triangles have to be seen, not
    // just counted.
    const Bitmap shown = shot;
    root.Reset();
    EXPECT_GT(CountDifferences(shown, Shoot(), 8), shown.width * shown.height / 10) << file;
  }
}

TEST_F(ForeignFilesTest, StripsFansAndListsOfAnyIndexTypeGiveTheSameSquare) {
  // Pads the number to two digits: 6 gives 06, and 12 stays 12.
  const auto mode = [](int number) {
    return Concat("glTF-Asset-Generator/Mesh_PrimitiveMode/Mesh_PrimitiveMode_", number / 10, number % 10, ".gltf");
  };
  EXPECT_EQ(Portray(mode(6)), 2);
  const Bitmap list = shot;
  for (const int triangles : {4, 5, 11, 12, 13, 14, 15}) {
    Portray(mode(triangles));
    EXPECT_EQ(CountDifferences(shot, list, 1), 0) << triangles;
  }
  for (const int pointsOrLines : {0, 1, 2, 3, 7}) {
    // Open, unlike Portray, leaves the camera where the last square put it, so that the picture
    // can be compared with the list. Points and lines must load, but draw nothing.
    Open(Sample(mode(pointsOrLines)));
    EXPECT_GT(CountDifferences(Shoot(), list, 8), 10000);
    EXPECT_EQ(Counted("Triangles"), 0);
  }
}

TEST_F(ForeignFilesTest, BrokenAndUnsupportedOnesAreRefused) {
  // The second text is a part of the expected message. The first file lies outside the glTF2
  // folder, so its name goes through the parent folder.
  const std::pair<const char*, const char*> cases[] = {
      {"../glTF/BoxTextured-glTF-Binary/BoxTextured.glb", "GLB version 1"},
      {"BoxWithInfinites-glTF-Binary/BoxWithInfinites.glb", "not finite"},
      {"draco/2CylinderEngine.gltf", "unknown extension"},
      {"glTF-Sample-Models/AnimatedMorphCube-glTF/AnimatedMorphCube.gltf", "Morph target animation"},
      {"IndexOutOfRange/IndexOutOfRange.gltf", "names no vertex"},
      {"IncorrectVertexArrays/Cube.gltf", "ends"},
      {"MissingBin/BoxTextured.gltf", "outside the file"},
      {"RecursiveNodes/RecursiveNodes.gltf", "below itself"},
      {"wrongTypes/badArray.gltf", "primitives"},
      {"wrongTypes/badObject.gltf", "is no object"},
      {"wrongTypes/badUint.gltf", "index"}};
  Step();  // the first picture makes an object of the engine's own
  for (const auto& [file, problem] : cases) EXPECT_THAT(ProblemOf(Sample(file)), testing::HasSubstr(problem)) << file;
}

TEST(ForeignPictureTest, AJpegIsReadUprightAndRefusedWhenCutOrTooLarge) {
  const Bytes file = Contents(Samples / "../OBJ/SpiderTex.jpg");
  Allowance allowance(1 << 30);
  const Bitmap picture = DecodePicture(file, LargestBitmapSide, allowance);
  KeepPicture("foreign-jpeg", picture);
  // Two places at different heights tell an upright picture from one whose rows are turned over.
  EXPECT_THAT(PixelAt(picture, 20, 10), IsAbout({76, 68, 49}));
  EXPECT_THAT(PixelAt(picture, 200, 240), IsAbout({59, 51, 30}));
  // A limit one below the width already refuses the picture, and with another error than damaged
  // data gives.
  EXPECT_THROW(DecodePicture(file, picture.width - 1, allowance), NotSupportedError);
  // Steps of 397 bytes try cuts all through the file without decoding it once for every length.
  for (std::size_t length = 3; length < file.size(); length += 397)
    EXPECT_THROW(DecodePicture(ToBytes(ByteSpan(file).first(length)), LargestBitmapSide, allowance), DataError)
        << length;
}

}  // namespace
}  // namespace engine::gltf
