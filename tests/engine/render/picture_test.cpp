/*
 * Checks what is done to a whole picture: colour settings, smoothing, sharpening, and the look of
 * a lit scene. Shoot draws and leaves its result in shot, which the tests compare with an earlier
 * copy, with colours calculated on the CPU, or by counting greys. Settings on drawing and camera
 * stay until they are changed, so they are set before the Shoot they are meant for.
 */
#include "support/engine/drawing_fixture.h"

namespace engine {
namespace {

class PictureTest : public DrawingFixture {
 protected:
  // Shows every grey of the screen from left to right in the upper half, and the same ramp in orange below.
  void ShowRamps() {
    // Pixel column x gets the value x / 255. ToLinear cancels the encoding for the screen, so the
    // bytes in the shot equal the column.
    Show(quad,
         FromCode("", "v = Uv0",
                  "color = ToLinear(vec4(floor(gl_FragCoord.x) / 255.0 * (v.y > 0.5 ? vec3(1.0) : vec3(1.0, 0.6, "
                  "0.3)), 1.0))"),
         {.scale = {16, 9, 1}});
  }
  int CountGreys() const {
    int count = 0;
    // Looks at the red byte of each four-byte pixel; near black and near white do not count.
    for (std::size_t i = 0; i < shot.pixels.size(); i += 4) count += shot.pixels[i] > 20 && shot.pixels[i] < 245;
    return count;
  }
};

TEST_F(PictureTest, NeutralSettingsLeaveEveryPixelAsItIs) {
  ShowRamps();
  const Bitmap plain = Shoot();
  drawing.picture.on = true;
  EXPECT_EQ(CountDifferences(Shoot(), plain), 0);
  // The picture settings cost one more draw, which the camera's own switch saves again below.
  EXPECT_EQ(Counted("Draws"), 2);

  drawing.picture.exposure = 2;
  camera.picture = false;
  EXPECT_EQ(CountDifferences(Shoot(), plain), 0);
  EXPECT_EQ(Counted("Draws"), 1);
}

TEST_F(PictureTest, EachSettingDoesWhatItSays) {
  // glm takes columns, so red goes to green, green to blue, and half of blue to red.
  const Mat3 mixer({0, 1, 0}, {0, 0, 1}, {0.5f, 0, 0});
  // The results are in linear light. Contrast -40 scales by 0.6 around 0.18, which adds 0.18 * 0.4
  // = 0.072. The last case fixes the order exposure, contrast, filter, mixer, shadow lift: with
  // contrast before exposure, 0.036 would be added instead.
  const std::pair<PictureSettings, std::function<Vec3(Vec3)>> cases[]{
      {{.exposure = -1}, [](Vec3 c) { return c / 2.0f; }},
      {{.contrast = -40}, [](Vec3 c) { return c * 0.6f + 0.072f; }},
      {{.filter = {1, 0.5f, 0}}, [](Vec3 c) { return Vec3(c.r, c.g / 2, 0); }},
      {{.saturation = -100}, [](Vec3 c) { return Vec3(0.2126f * c.r + 0.7152f * c.g + 0.0722f * c.b); }},
      {{.mixer = mixer}, [](Vec3 c) { return Vec3(c.b / 2, c.r, c.g); }},
      {{.shadowLift = 1}, [](Vec3 c) { return glm::sqrt(c); }},
      {{.exposure = -1, .contrast = -40, .filter = {1, 0.5f, 0}, .mixer = mixer, .shadowLift = 1}, [](Vec3 c) {
         c = c * 0.3f + 0.072f;
         return glm::sqrt(Vec3(0, c.r, c.g / 2));
       }}};
  ShowRamps();
  const Bitmap plain = Shoot();
  for (const auto& [settings, expected] : cases) {
    drawing.picture = settings;
    // The assignment has replaced the whole struct, including this switch.
    drawing.picture.on = true;
    Shoot();
    for (const int x : {60, 128, 230}) {
      for (const int y : {40, 140}) {
        const Pixel was = PixelAt(plain, x, y);
        const Color is = ToScreen(Vec4(expected(ToLinear({was.r / 255.0f, was.g / 255.0f, was.b / 255.0f})), 1));
        EXPECT_THAT(PixelAt(shot, x, y), IsAbout({int(is.r * 255), int(is.g * 255), int(is.b * 255)}))
            << &settings - &cases[0].first;
      }
    }
  }
}

TEST_F(PictureTest, SamplesAndSmoothingSoftenAnEdgeAndSharpeningHardensIt) {
  Show(quad, Unlit(WhiteLight), {{}, Turn({0, 0, 12}), Vec3(5)});
  const auto greysWith = [&](const Quality& quality) {
    drawing.quality = quality;
    Shoot();
    // Without this check an empty picture would pass as one without greys.
    EXPECT_EQ(At(0, 0), White);
    return CountGreys();
  };
  EXPECT_EQ(greysWith({}), 0);
  EXPECT_GT(greysWith({.samples = 4}), 100);
  EXPECT_GT(greysWith({.smoothEdges = true}), 100);
  EXPECT_LT(greysWith({.renderScale = 0.5f, .sharpen = true}), greysWith({.renderScale = 0.5f}));
}

TEST_F(PictureTest, PlainShapesStandInTheEveningLight) {
  engine.display.Resize(640, 360);
  camera.halfHeight.reset();
  camera.fieldOfView = 45;
  camera.Owner().SetLocal({{0, 2.2f, -8}, Turn({2, 0, 0})});
  drawing.quality = {.samples = 4, .shadowDistance = 35, .shadowMap = 2048};
  Surroundings& around = drawing.surroundings;
  around.sun = {.castsShadows = true, .color = {1, 0.88f, 0.72f}, .intensity = 2.2f, .rotation = Turn({28, 150, 0})};
  around.probe = {{{0.285f, 0.31f, 0.335f}, {0.025f, 0.11f, 0.185f}}};
  around.fog = {true, *ParseColor("#e3c49a"), 24, 200};
  around.sky = Hold(Material::Create(*engine.resources.ShaderAt("Engine/GradientSky"), "sky"));

  const auto paint = [&](const char* color) -> Material& { return Lit(ToLinear(*ParseColor(color))); };
  Mesh& cube = Hold(Mesh::Create(MeshData::Cube(), false));
  Show(cube, paint("#a2967f"), {{0, -0.5f, 0}, {}, {600, 1, 600}});
  Show(Hold(Mesh::Create(MeshData::Capsule(), false)), paint("#2f5558"), {{0, 1, 1}});
  Show(Hold(Mesh::Create(MeshData::Sphere(), false)), paint("#8a4236"), {{2.5f, 0.75f, 2}, {}, Vec3(1.5f)});
  Material& wall = paint("#d9c7a6");
  for (int i = 0; i < 8; ++i) Show(cube, wall, {{i % 2 ? 9 : -9, 2, 12 + i * i * 2}, Turn({0, i * 7, 0}), {5, 4, 5}});
  KeepPicture("shapes-in-the-evening-with-sun-shadow-fog-and-sky", Shoot());

  const auto at = [&](Vec3 point) {
    const glm::ivec2 pixel = camera.ToScreen(point);
    return PixelAt(shot, pixel.x, shot.height - pixel.y);
  };
  // The sun shines along about (0.44, -0.47, -0.76), so the middle of the capsule at (0, 1, 1)
  // casts its shadow near (0.9, 0, -0.6), close to the shaded point.
  const Pixel sunny = at({-2, 0, -1}), shaded = at({1, 0, -0.7f}), zenith = PixelAt(shot, 630, 2);
  EXPECT_GT(sunny.r, shaded.r + 60);
  EXPECT_GT(zenith.b, zenith.r);
  // The ground reaches to z = 300. At 250 it lies beyond the fog's far distance of 200, so only
  // the fog colour is left.
  EXPECT_THAT(at({0, 0, 250}), IsAbout({0xe3, 0xc4, 0x9a}, 8));
}

}  // namespace
}  // namespace engine
