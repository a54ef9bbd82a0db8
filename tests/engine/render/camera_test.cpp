/*
 * Checks the camera's mathematics without a graphics device and then, by reading pixels back, that
 * drawing agrees with it. ToScreen and ThroughScreen are tested against each other and against the
 * matrices, and culling against boxes placed by hand beside each frustum plane. Pixel y counts
 * upwards from the bottom in ToScreen but downwards from the top in PixelAt.
 */
#include "support/engine/drawing_fixture.h"

namespace engine {
namespace {

using CameraTest = DrawingFixture;

class WithoutGraphicsTest : public DrawingFixture {
 protected:
  WithoutGraphicsTest() : DrawingFixture({Graphics::None, 320, 180}) {}
};

TEST_F(WithoutGraphicsTest, ToScreenAndThroughScreenUndoEachOther) {
  camera.Owner().SetLocal({{3, 2, -7}, Turn({20, 130, 5}), Vec3(3)});
  // Empty gives a perspective view, 4 an orthographic one.
  for (const std::optional<float> halfHeight : {std::optional<float>(), {4}}) {
    camera.halfHeight = halfHeight;
    for (const Vec2& pixel : {Vec2(0, 0), Vec2(160, 90), Vec2(301, 17), Vec2(-40, 400)}) {
      const Vec3 point = camera.ThroughScreen(pixel).At(12);
      EXPECT_LT(glm::distance(Vec2(camera.ToScreen(point)), pixel), 0.01f);
      const Vec4 clip = camera.Projection() * camera.WorldToCamera() * Vec4(point, 1);
      // Clip space runs from -1 to 1, so adding 1 and multiplying by half of 320 by 180 gives
      // pixels.
      EXPECT_LT(glm::distance((Vec2(clip) / clip.w + 1.0f) * Vec2(160, 90), pixel), 0.01f);
    }
    // Behind the camera the depth is negative, and it stays in world units in spite of the owner's
    // scale of 3.
    EXPECT_NEAR(camera.ToScreen(camera.Owner().Position() - camera.Owner().Forward() * 2.0f).z, -2, 1e-4f);
  }
}

TEST_F(WithoutGraphicsTest, EachPlaneHasBoxesJustInsideAndJustOutside) {
  camera.halfHeight.reset();
  camera.fieldOfView = 90;
  camera.aspect = 2;
  camera.farPlane = 50;
  camera.Owner().SetLocal({{5, 1, 0}, Turn({0, 90, 0})});
  // In camera space: with 90 degrees and aspect 2 the view at depth 10 reaches 10 up and down and
  // 20 to each side. The last two points lie on the near and far planes.
  const std::array<Vec3, 6> onPlanes{{{-20, 0, 10}, {20, 0, 10}, {0, -10, 10}, {0, 10, 10}, {0, 0, 0.3f}, {0, 0, 50}}};
  const std::array<Plane, 6> frustum = camera.Frustum();
  for (int i = 0; i < 6; ++i) {
    const Vec3 point = MovePoint(camera.Owner().LocalToWorld(), onPlanes[i]), normal = frustum[i].normal;
    // How far a box of half size 0.1 extends along the normal. Normals point inwards, so a centre
    // moved out by 0.01 less than this still touches the view.
    const float reach = glm::dot(glm::abs(normal), Vec3(0.1f));
    EXPECT_TRUE(IsInside(frustum, {point - normal * (reach - 0.01f), Vec3(0.1f)})) << i;
    EXPECT_FALSE(IsInside(frustum, {point - normal * (reach + 0.01f), Vec3(0.1f)})) << i;
  }
}

TEST_F(WithoutGraphicsTest, EverythingWorksButPictures) {
  RenderTexture& target = Hold(RenderTexture::Create({.width = 8, .height = 8}));
  target.ReleaseContents();
  Canvas(target, RedLight).Picture(Texture::White(), {0, 0, 8, 8});
  // 32 bytes are 2 by 4 pixels. Two layers leave 2 by 2 each, which makes two levels, of size 2
  // and 1.
  Texture& array = Hold(Texture::FromPng(EncodePng({2, 4, Bytes(32)}), "array", {}, 2));
  EXPECT_EQ(Hold(Texture::CopyLayer(array, 1)).Options().levels, 2);
  MeshRenderer& square = Square(RedLight);
  drawing.Add({.mesh = quad, .material = square.materials[0]});
  const Subscription pass = drawing.AddPass(PassPoint::Screen, 0, [](Pass&) { FAIL(); });
  engine.display.Resize(90, 160);
  Step(2);
  EXPECT_TRUE(target.HasContents() && square.WasSeen() && square.materials[0]->Uses().IsSupported());
  EXPECT_EQ(camera.PixelSize(), Vec2(90, 160));
  EXPECT_EQ(Counted("Live arrays"), 1);
  EXPECT_THROW(Counted("Draws"), KeyNotFoundError);
  EXPECT_THROW(ReadPixels(target), NotSupportedError);
  EXPECT_THROW(ScreenBitmap(), NotSupportedError);
}

TEST_F(CameraTest, AThingIsDrawnWhereToScreenSaysAlsoAfterTheScreenTurned) {
  camera.halfHeight.reset();
  camera.Owner().SetRotation(Turn({10, -5, 0}));
  const Vec3 point(1, 2, 3);
  Square(RedLight, point);
  for (const BitmapSize size : {BitmapSize{320, 180}, BitmapSize{180, 320}}) {
    engine.display.Resize(size.width, size.height);
    Shoot();
    ASSERT_EQ((BitmapSize{shot.width, shot.height}), size);
    const glm::ivec2 pixel = camera.ToScreen(point);
    EXPECT_TRUE(pixel.x > size.width / 2 && pixel.y > size.height / 2);
    EXPECT_EQ(PixelAt(shot, pixel.x, size.height - pixel.y), Red);
  }
}

TEST_F(CameraTest, APortraitIsDrawnBeforeTheScreenAndOnlyOfItsLayers) {
  Camera& portrait = AddCamera();
  // A higher order than the main camera's, yet the portrait must come first because the frame's
  // material samples its target.
  portrait.order = 5;
  portrait.layers = 1 << 31;
  portrait.clear = BlueLight;
  portrait.target = Hold(RenderTexture::Create({.width = 36, .height = 36}));
  camera.layers = ~portrait.layers;
  Show(quad, Unlit(RedLight), {{0, 3, -1}, {}, Vec3(3)}).Owner().SetLayer(31);
  Material& frame = Unlit(WhiteLight);
  frame.values.Set(BaseMap, portrait.target);
  Show(quad, frame, {.scale = Vec3(3)});
  Shoot();
  // The red quad covers y 1.5 to 4.5, so it fills the upper part of the portrait. At (0, 3) itself
  // the screen stays black, since the main camera skips layer 31.
  EXPECT_THAT((std::array{At(0, 1), At(0, 0), At(0, 3)}), testing::ElementsAre(Red, Blue, Black));

  Destroy(portrait.target);  // the camera must not take the screen instead
  Shoot();
  EXPECT_THAT((std::array{At(0, 0), At(0, 3)}), testing::ElementsAre(White, Black));
}

}  // namespace
}  // namespace engine
