/*
 * Draws imported models and compares single pixels with colours worked out from the file. Most
 * tests change a material or a texture in the flag's JSON, open it, and read the middle of each
 * quarter of its picture, which is red, green, blue and white. Expected values are in sRGB while
 * light is reckoned linearly, so 188 stands for half the light, 203 for 0.6 and 231 for 0.8.
 */
#include "import_fixture.h"
#include "runtime/text_numbers.h"

namespace engine::gltf {
namespace {

using Corners = std::array<Pixel, 4>;  // in the order of reading

class ImportPictureTest : public ImportFixture {
 protected:
  ImportPictureTest() : ImportFixture(Pictures) {}

  // The flag covers x from 1 to 4 and y from 0 to 2, so these places lie well within its four
  // quarters: upper left, upper right, lower left, lower right. The surroundings are not touched,
  // so a test sets its lights before the call.
  Corners CornersOf(const GlbFile& file, std::vector<std::shared_ptr<AddOn>> addOns = {}) {
    Open(file.Pack(), std::move(addOns));
    Shoot();
    return {At(1.5, 1.5), At(3.5, 1.5), At(1.5, 0.5), At(3.5, 0.5)};
  }
  static auto Are(const Corners& corners) {
    return testing::ElementsAre(IsAbout(corners[0]), IsAbout(corners[1]), IsAbout(corners[2]), IsAbout(corners[3]));
  }
  GlbFile WithMaterial(std::string_view members) const { return flag.With(R"("name":"dyed")", members); }
  void SunOnly(Vec3 along) {
    drawing.surroundings.ambient = {};
    drawing.surroundings.sun = {.castsShadows = true, .color = {1, 1, 1}, .rotation = LookAlong(along)};
  }
};

// Brings the same picture with its rows in the other order and says so by the flag beside the
// texture. It owns the texture, so it has to live as long as the model is drawn.
class TopRowFirstAddOn final : public AddOn {
 public:
  std::optional<Task<LoadedImage>> LoadImage(ImageRequest request) override {
    texture = Texture::FromPng(*request.bytes, "top row first", {.topRowFirst = true});
    return Task<LoadedImage>::Done({texture, true});
  }

 private:
  Owned<Texture> texture;
};

TEST_F(ImportPictureTest, TheFlagLooksAsItsFileSaysAndFollowsItsBones) {
  EXPECT_THAT(CornersOf(flag), Are({Red, Green, Blue, White}));
  EXPECT_THAT(At(-2, 1), IsAbout(Black));
  // At 0.99 seconds the tip is almost 2 higher and takes the right edge along, from 0..2 to about
  // 2..4. The left edge hangs on the hip and stays.
  ClipPlayer::Sample(*import->Clips()[0], 0.99f, *root);
  KeepPicture("imported-flag-with-its-tip-raised", Shoot());
  EXPECT_THAT((Corners{At(1.2, 1.7), At(3.8, 3.4), At(3.8, 2.4), At(3.8, 1)}), Are({Red, Green, White, Black}));
}

TEST_F(ImportPictureTest, TexturesLieTheSameWayInBothOrdersOfRows) {
  // Scale comes first, then rotation, then offset. In the last case the upper left place has u =
  // 1/6 and v = 1/4: scaling halves u to 1/12, the quarter turn gives (1/4, -1/12), and the offset
  // makes it (1/4, 5/12), which is red.
  const std::pair<const char*, Corners> cases[] = {
      {"", {Red, Green, Blue, White}},
      {R"("offset":[0.5,0.5])", {White, Blue, Green, Red}},
      {R"("scale":[1,0.5])", {Red, Green, Red, Green}},
      {R"("rotation":1.5707963)", {Blue, Red, White, Green}},
      {R"("rotation":1.5707963,"scale":[0.5,1],"offset":[0,0.5])", {Red, Red, Green, Green}}};
  for (const auto& [transform, corners] : cases) {
    const GlbFile file =
        flag.With(R"({"index":0})", Concat(R"({"index":0,"extensions":{"KHR_texture_transform":{)", transform, "}}}"));
    EXPECT_THAT(CornersOf(file), Are(corners)) << transform;
    EXPECT_THAT(CornersOf(file, {std::make_shared<TopRowFirstAddOn>()}), Are(corners)) << transform;
  }
}

TEST_F(ImportPictureTest, MaterialsShowWhatTheirFilesSay) {
  const GlbFile secondSet = flag.With("TEXCOORD_0", "TEXCOORD_1").With(R"({"index":0})", R"({"index":0,"texCoord":1})");
  const GlbFile dark = flag.With(R"("metallicFactor":0)", R"("baseColorFactor":[0,0,0,1])");
  // The green quarter is translucent: a cutoff of 0.2 keeps it, the default of 0.5 drops it, and
  // blending leaves a quarter of its light, 137. Occlusion reads the red channel, so green and
  // blue turn black. The last case uses the normals (0.6, 0, 0.8) as vertex colours, which gives
  // 203 and 231.
  const std::pair<GlbFile, Corners> cases[] = {
      {secondSet, {Red, Green, Blue, White}},
      {WithMaterial(R"("alphaMode":"MASK")"), {Red, Black, Blue, White}},
      {WithMaterial(R"("alphaMode":"MASK","alphaCutoff":0.2)"), {Red, Green, Blue, White}},
      {WithMaterial(R"("alphaMode":"BLEND")"), {Red, {0, 137, 0}, Blue, White}},
      {WithMaterial(R"("occlusionTexture":{"index":0})"), {Red, Black, Black, White}},
      {WithMaterial(R"("extensions":{"KHR_materials_pbrSpecularGlossiness":{"diffuseFactor":[0.5,0,1,1],
                       "specularFactor":[0,0,0],"glossinessFactor":0,"diffuseTexture":{"index":0}}})"),
       {Pixel{188, 0, 0}, Black, Blue, {188, 0, 255}}},
      {dark.With(R"("name":"dyed")", R"("emissiveFactor":[1,0.5,0],"emissiveTexture":{"index":0})"),
       {Red, {0, 188, 0}, Black, {255, 188, 0}}},
      {flag.With(R"("TANGENT":2)", R"("COLOR_0":1)"), {Pixel{203, 0, 0}, Black, {0, 0, 231}, {203, 0, 231}}}};
  for (int index = 0; const auto& [file, corners] : cases) EXPECT_THAT(CornersOf(file), Are(corners)) << index++;
}

TEST_F(ImportPictureTest, SunAndFogReachLitSurfacesAndOnlyFogTheUnlit) {
  SunOnly({0, 0, -1});
  const GlbFile unlit = WithMaterial(R"("extensions":{"KHR_materials_unlit":{}})");
  EXPECT_THAT(CornersOf(flag)[3], IsAbout({231, 231, 231}));  // its normals lean: 0.8 of the light
  EXPECT_THAT(CornersOf(unlit)[3], IsAbout(White));
  // The camera stands 10 away and the fog is complete at 2, so nothing but its colour is left.
  drawing.surroundings.fog = {.on = true, .color = {0, 0, 1}, .start = 1, .end = 2};
  for (const GlbFile& file : {flag, unlit}) EXPECT_THAT(CornersOf(file), Are({Blue, Blue, Blue, Blue}));
}

TEST_F(ImportPictureTest, OnlyADoubleSidedSurfaceHasABackAndThatIsLitFromBehind) {
  // Seen from behind, the flag is mirrored on the screen. Standing at x = -5 keeps it over the
  // same four places, with left and right exchanged, so corner 2 now shows the white quarter.
  camera.Owner().SetLocal({{-5, 0, -10}});
  SunOnly({0, 0, 1});
  EXPECT_THAT(CornersOf(flag), Are({Black, Black, Black, Black}));
  EXPECT_THAT(CornersOf(WithMaterial(R"("doubleSided":true)"))[2], IsAbout({231, 231, 231}));
}

TEST_F(ImportPictureTest, ANormalMapBendsTheLightTheSameWayWithAndWithoutTangents) {
  // The texel leans to the right and upwards. The flag's tangent, too, leans away from the viewer.
  const GlbFile bent = flag.With(R"("baseColorTexture":{"index":0},)", "")
                           .With(R"("name":"dyed")", R"("normalTexture":{"index":0})")
                           .WithPicture({1, 1, {204, 204, 195, 255}});
  for (const GlbFile& file : {bent, bent.With(R"("TANGENT":2,)", "").With(R"("NORMAL":1,)", "")}) {
    // The comma sets the sun before the picture is taken. The flag has lost its colours, so red
    // measures the light alone.
    const auto brightness = [&](Vec3 along) { return SunOnly(along), CornersOf(file)[0].r; };
    EXPECT_GT(brightness({0, -1, -1}), brightness({0, 1, -1}) + 80);
    EXPECT_GT(brightness({1, 0, -1}), brightness({-1, 0, -1}) + 80);
  }
}

TEST_F(ImportPictureTest, ACutOutLetsTheSunThroughItsHoles) {
  SunOnly({1, 0, -1});
  drawing.quality.shadowDistance = 30;
  Show(quad, Lit(WhiteLight), {{0, 0, -4}, Turn({0, 180, 0}), Vec3(20)});
  // The light shifts by 4 to the left on its way to the wall 4 behind. The shadow of the red
  // quarter thus falls around -2.5, the hole left by the green one around -0.5. There the sun
  // meets the wall at 45 degrees: 0.707 of the light, or 219.
  CornersOf(WithMaterial(R"("alphaMode":"MASK")"));
  KeepPicture("imported-cut-out-and-its-shadow", shot);
  EXPECT_THAT(At(-2.5, 1.5), IsAbout(Black));
  EXPECT_THAT(At(-0.5, 1.5), IsAbout({219, 219, 219}));
  EXPECT_THAT(At(-0.5, 0.5), IsAbout(Black));
}

TEST_F(ImportPictureTest, ALargePictureArrivesWholeAndItsLevelsKeepItsLight) {
  Bitmap stripes{700, 300};
  for (int y = 0; y < stripes.height; ++y)
    for (int x = 0; x < stripes.width; ++x)
      stripes.pixels.insert(stripes.pixels.end(), {Byte(x % 2 * 255), Byte(y * 255 / stripes.height), 100, 255});
  const GlbFile file = flag.WithPicture(stripes);
  // Columns of 0 and 255 alternate in red. Smaller levels must average their light, which gives
  // 188; averaging the bytes would give 128.
  EXPECT_THAT(CornersOf(file)[0], IsAbout({188, 188, 100}, 6));
  EXPECT_EQ(CountDifferences(BitmapOf(*import->Textures()[0]), stripes), 0);
}

// 70002 is beyond 65535, the largest number that a 16-bit index can hold.
TEST_F(ImportPictureTest, ALargeMeshArrivesWhole) {
  // The mesh has so many vertices that it is uploaded in pieces and needs long indices; only the last triangles can be
  // seen.
  EXPECT_THAT(CornersOf(GlbFile::LargeFlag(70002)), Are({Red, Green, Blue, White}));
}

}  // namespace
}  // namespace engine::gltf
