/*
 * Draws small scenes and compares single pixels and counters with values worked out by hand.
 * Things reach a frame as renderers, as Draws added for that frame alone, or through passes that
 * draw directly. Shoot then renders, At reads the picture at a scene position and PixelAt at a
 * pixel counted from the top left. Scene colours blend in linear light and are encoded afterwards,
 * so 0.5 reads back as 188 and 0.25 as 137, whereas draw lists blend in screen colours.
 */
#include "engine/render/draw_list.h"
#include "engine/render/frame/stage.h"
#include "support/engine/drawing_fixture.h"
#include "support/engine/own_allocations.h"

namespace engine {
namespace {

using testing::ElementsAre;

class DrawingTest : public DrawingFixture {
 protected:
  // Builds a rectangle from two triangles that share corners 0 and 2 and appends it under the
  // given clip. v runs against y, since a texture's first row is its bottom one.
  static void AddBox(DrawList& list, Rect box, Color color, Ref<Texture> picture = {}, Rect clip = NoClip) {
    std::vector<DrawVertex> corners;
    for (const Vec2& at : {Vec2(0, 0), Vec2(1, 0), Vec2(1, 1), Vec2(0, 1)})
      corners.push_back(
          {box.Position() + box.Size() * at, {at.x, 1 - at.y}, Pack(color), picture ? PictureSource : PlainSource});
    DrawList one;
    one.Add(corners, std::array{0u, 1u, 2u, 0u, 2u, 3u}, picture);
    list.Add(one, {}, 1, clip);
  }
  Subscription OnScreen(const DrawList& list, int order = PanelOrder) {
    // Captures the list by reference, so the list must outlive the returned subscription.
    return drawing.AddPass(PassPoint::Screen, order, [&list](Pass& pass) { pass.Draw(list); });
  }
};

TEST_F(DrawingTest, BlendedThingsAreDrawnFromBackToFrontInWhateverOrderTheyCome) {
  const Draw near{.mesh = quad, .material = Blended({1, 0, 0, 0.5f}), .place = Place({{0, 0, -1}})};
  const Draw far{.mesh = quad, .material = Blended({0, 1, 0, 0.5f})};
  // Half green over black, then half red over that: red 0.5 is 188 and green 0.5 * 0.5 is 137,
  // whichever was added first.
  for (const auto& draws : {std::array{near, far}, std::array{far, near}}) {
    for (const Draw& draw : draws) drawing.Add(draw);
    Shoot();
    EXPECT_THAT(At(0, 0), IsAbout({188, 137, 0}));
  }
  Show(quad, *near.material, {{0, 0, -1}});
  Show(quad, *far.material).order = 1;
  Shoot();
  EXPECT_THAT(At(0, 0), IsAbout({137, 188, 0}));
}

TEST_F(DrawingTest, ADrawLastsOneFrameAndNeedsItsMeshLayerAndCamera) {
  Material& red = Unlit(RedLight);
  Owned<Mesh> doomed = Mesh::Create(MeshData::Quad(), false);
  Camera& other = AddCamera();
  camera.layers = ~(1u << 3);
  drawing.Add({.mesh = doomed, .material = red, .place = Place({{-4, 0, 0}})});
  drawing.Add({.mesh = quad, .material = red, .place = Place({{-2, 0, 0}}), .layer = 3});
  drawing.Add({.mesh = quad, .material = red, .camera = camera});
  drawing.Add({.mesh = quad, .material = red, .place = Place({{2, 0, 0}}), .camera = other});
  // The mesh and the other camera vanish between Add and Shoot. Their draws must be dropped; a
  // lost camera must not count as none given, which would show the quad in the remaining camera.
  doomed.Reset();
  Destroy(other);
  Shoot();
  EXPECT_THAT((std::array{At(-4, 0), At(-2, 0), At(0, 0), At(2, 0)}), ElementsAre(Black, Black, Red, Black));
  Shoot();
  EXPECT_EQ(At(0, 0), Black);
}

TEST_F(DrawingTest, InstancesHaveTheirOwnPlacesAndValues) {
  Draw draw{.mesh = quad, .material = Unlit(BlueLight)};
  std::vector<Vec4> colors;
  // A grid of 16 by 8 with gaps between the quads. Instance 126 is green because 126 % 3 is 0, and
  // 127 gets no colour of its own, so it keeps the material's blue.
  for (int i = 0; i < 128; ++i) {
    draw.instances.push_back(Place({{i % 16 - 7.5f, i / 16 - 3.5f, 0}, {}, Vec3(0.8f)}));
    if (i < 127) colors.push_back(i % 3 ? RedLight : GreenLight);
  }
  draw.block.Set(BaseColor, std::span<const Vec4>(colors));
  for (int i = 0; i < 3; ++i) drawing.Add(draw);  // more than one row of the frame's data
  KeepPicture("instances-red-and-green-and-the-last-one-blue", Shoot());
  EXPECT_THAT((std::array{At(-7.5f, -3.5f), At(-6.5f, -3.5f), At(6.5f, 3.5f), At(7.5f, 3.5f), At(0, 0)}),
              ElementsAre(Green, Red, Green, Blue, Black));
  EXPECT_EQ(Counted("Draws"), 3);
  // The 129th instance; one draw takes at most 128.
  draw.instances.emplace_back();
  EXPECT_THROW(drawing.Add(draw), ArgumentError);
}

TEST_F(DrawingTest, SunAmbientAndFogLightASurface) {
  Surroundings& around = drawing.surroundings;
  Show(quad, Lit(WhiteLight));
  // The sun meets the quad at cos 60 = 0.5, which times the intensity of 0.5 makes 0.25 red.
  around.sun = {.color = {1, 0, 0}, .intensity = 0.5f, .rotation = Turn({60, 0, 0})};
  around.probe[0] = {0, 0.1f, 0.1f};
  // With a normal z of -1, green is 0.1 + 0.4 = 0.5, while blue, 0.1 - 0.4, falls below zero and
  // shows as 0.
  around.probe[2] = {0, -0.4f, 0.4f};  // the quad faces -z
  Shoot();
  EXPECT_THAT(At(0, 0), IsAbout({137, 188, 0}));

  around.sun.on = false;
  around.flatAmbient = true;
  around.ambient = {0, 1, 0};
  // The quad is 10 away, so the fog takes (10 - 5) / 20 = 0.25 and leaves 0.75 of the green, which
  // reads as 225.
  around.fog = {true, {0, 0, 1}, 5, 25};
  Shoot();
  EXPECT_THAT(At(0, 0), IsAbout({0, 225, 137}));
}

TEST_F(DrawingTest, ShadowsFallFromCastersOutOfSight) {
  drawing.surroundings.sun = {.castsShadows = true, .rotation = Turn({45, 0, 0})};
  drawing.quality.shadowDistance = 30;
  MeshRenderer& wall = Show(quad, Lit(WhiteLight), {.scale = Vec3(20)});
  const auto caster = [&](float x, Material& material) -> MeshRenderer& {
    // At 45 degrees light falls as far as it advances, so a shadow from (x, 200, -200) lands on
    // (x, 0, 0) while its caster is far out of view.
    return Show(quad, material, {{x, 200, -200}});
  };
  caster(-4, FromCode("", "", "color = v"));  // the standard caster
  caster(-2, Lit(WhiteLight));
  caster(0, Lit(WhiteLight)).castsShadows = false;
  caster(2, Lit({1, 1, 1, 0})).materials[0]->Switch("_ALPHATEST_ON", true);
  caster(4, Lit(WhiteLight)).materials[0]->SetPass(ShadowCasterPass, false);
  drawing.Add(
      {.mesh = quad, .material = Lit(WhiteLight), .instances = {Place({{6, 200, -200}})}, .castsShadows = true});
  // cos 45 = 0.707 encodes to 219.
  const auto lit = IsAbout({219, 219, 219});
  Shoot();
  EXPECT_THAT((std::array{At(-4, 0), At(-2, 0), At(0, 0), At(2, 0), At(4, 0), At(6, 0), At(-4, 1)}),
              ElementsAre(Black, Black, lit, lit, lit, Black, lit));
  wall.receivesShadows = false;
  Shoot();
  EXPECT_THAT(At(-4, 0), lit);
}

TEST_F(DrawingTest, TheSkyLiesBehindOpaqueAndBlendedThings) {
  camera.farPlane = 20;
  drawing.surroundings.sky = FromCode("", "v.xyz = Position", "color = vec4(0.0, step(0.0, v.y), step(0.0, v.x), 1.0)");
  // Just short of the far plane: seen from z -10 it is 19.9 away, and the plane is at 20.
  Square(RedLight, {0, 0, 9.9f});
  Show(quad, Blended({1, 0, 0, 0.5f}), {{-3, 3, 0}});
  Shoot();
  EXPECT_THAT((std::array{At(0, 0), At(-5, 3), At(5, -3), At(-3, 3)}),
              ElementsAre(Red, Green, Blue, IsAbout({188, 188, 0})));
  camera.clear = WhiteLight;
  Shoot();
  EXPECT_EQ(At(-5, 3), White);
}

TEST_F(DrawingTest, PassesRunInOrderAndSurviveEachOther) {
  std::string ran;
  Material& green = Unlit(GreenLight);
  RenderTexture& aside = Hold(RenderTexture::Create({.width = 4, .height = 4}));
  const Subscription passes[]{
      drawing.AddPass(PassPoint::Screen, 2, [&](Pass& pass) { ran += pass.camera ? "?" : "screen "; }),
      drawing.AddPass(PassPoint::Screen, -1, [&](Pass&) { throw DataError("broken pass"); }),
      drawing.AddPass(PassPoint::AfterCamera, 0,
                      [&](Pass& pass) {
                        ran += "after ";
                        Canvas(aside, RedLight).Picture(Texture::White(), {0, 0, 2, 2});
                        // Lies behind the red square and shows only around it, which needs the
                        // camera's depth to survive the drawing into the other target.
                        pass.Draw(quad, green, Place({{2, 0, 1}, {}, Vec3(2)}));
                        Destroy(camera);
                      }),
      drawing.AddPass(PassPoint::BeforeCamera, 9, [&](Pass& pass) {
        ran += "before ";
        pass.Draw(quad, green, Place({{-2, 0, 0}}));
        // Added before the camera draws, so it still belongs to this frame.
        drawing.Add({.mesh = quad, .material = green});
      })};
  Square(RedLight, {2, 0, 0});
  Shoot();
  EXPECT_EQ(ran, "before after screen ");
  EXPECT_THAT((std::array{At(-2, 0), At(0, 0), At(2, 0), At(2.8f, 0)}), ElementsAre(Green, Green, Red, Green));
  EXPECT_EQ(log.Count("broken pass"), 1);
  Shoot();
  EXPECT_EQ(At(2, 0), Black);  // without a camera the old picture does not stay
  log.Clear();
}

TEST_F(DrawingTest, AScreenPassIsSharpAtHalfTheRenderScale) {
  drawing.quality.renderScale = 0.5f;
  Square(RedLight);
  DrawList list;
  AddBox(list, {11, 21, 1, 5}, {1, 1, 1});
  const Subscription pass = OnScreen(list);
  Shoot();
  EXPECT_THAT((std::array{PixelAt(shot, 10, 21), PixelAt(shot, 11, 21), PixelAt(shot, 12, 21), PixelAt(shot, 11, 20)}),
              ElementsAre(Black, White, Black, Black));
  EXPECT_EQ(At(0, 0), Red);
  EXPECT_THAT(At(0.5f, 0), IsAbout({137, 0, 0}));  // the scene is not sharp
}

TEST_F(DrawingTest, ListsBlendInScreenColoursAndAreClipped) {
  Texture& picture = Hold(Texture::Create({.width = 1, .height = 2, .sampling = {Filter::Point}},
                                          Bytes{0, 0, 255, 255, 200, 100, 20, 255}));
  Texture& doomed = Hold(Texture::Create({.width = 1, .height = 1}, Bytes(4, 255)));
  DrawList list;
  AddBox(list, {0, 0, 10, 10}, {1, 1, 1, 0.5f});
  AddBox(list, {10, 0, 10, 10}, {1, 1, 1}, doomed);
  AddBox(list, {20, 0, 10, 10}, {1, 0.5f, 1}, picture);
  AddBox(list, {30, 0, 20, 20}, {0, 1, 0}, {}, {35, 2, 5, 5});
  AddBox(list, {50, 0, 10, 10}, {1, 1, 1},
         Hold(Texture::Create({.width = 1, .height = 1, .linear = true}, Bytes{200, 100, 20, 255})));
  Destroy(doomed);
  const Subscription pass = OnScreen(list);
  Shoot();
  // Half of white is 128 in screen colours; linear light would give 188. The destroyed texture
  // leaves its box black, and the tint halves 100 to 50 in the upper row.
  EXPECT_THAT((std::array{PixelAt(shot, 5, 5), PixelAt(shot, 15, 5), PixelAt(shot, 25, 2), PixelAt(shot, 25, 8)}),
              ElementsAre(IsAbout({128, 128, 128}, 1), Black, IsAbout({200, 50, 20}, 1), Blue));
  // The clip covers x 35 to 39 and y 2 to 6, so 34 and 7 lie just outside.
  EXPECT_THAT((std::array{PixelAt(shot, 35, 2), PixelAt(shot, 39, 6), PixelAt(shot, 34, 2), PixelAt(shot, 39, 7)}),
              ElementsAre(Green, Green, Black, Black));
  EXPECT_THAT(PixelAt(shot, 55, 5), IsAbout({200, 100, 20}, 1)) << "data is shown as it is stored";
}

TEST_F(DrawingTest, AKnownSceneHasKnownCounters) {
  Material& shared = Unlit(RedLight);
  for (const float z : {0, 1, 2, 5000}) Show(quad, shared, {{0, 0, z}});
  Show(Hold(Mesh::Create(MeshData::Cube(), false)), Unlit(GreenLight), {{0, 0, 5}});
  Step(2);
  // The quad at 5000 is culled. Three quads and a cube make 4 draws and 3 * 2 + 12 = 18 triangles,
  // and the quads share one batch through their common mesh and material.
  EXPECT_THAT((std::array{Counted("Draws"), Counted("Batches"), Counted("Triangles"), Counted("Passes"),
                          Counted("Live meshes")}),
              ElementsAre(4, 2, 18, 1, 2));
  // 32 bytes for a vertex and 2 for an index.
  EXPECT_EQ(Counted("Meshes"), (4 + 24) * 32 + (6 + 36) * 2);
  Stage::Current().unpacksAstc = false;
  const double textures = Counted("Textures");
  Destroy(Hold(Texture::Create({.width = 4, .height = 4, .levels = 3})));
  Hold(Texture::Create({.format = TextureFormat::Astc8x8, .width = 9, .height = 8, .layers = 2}));
  // The destroyed texture no longer counts. A width of 9 needs two blocks of 16 bytes, which over
  // two layers makes 64.
  EXPECT_EQ(Counted("Textures"), textures + 64);

  EXPECT_EQ(drawing.statistics.gpuMs, 0);
  drawing.statistics.measuresGpu = true;
  const std::int64_t before = drawing.statistics.started;
  StepUntil([&] { return drawing.statistics.started > before; });
  EXPECT_EQ(Counted("Draws"), 4);
}

TEST_F(DrawingTest, AStillFrameAllocatesNothing) {
  drawing.surroundings.sun.castsShadows = true;
  drawing.surroundings.sky = Hold(Material::Create(*engine.resources.ShaderAt("Engine/GradientSky"), "sky"));
  drawing.quality = {.renderScale = 0.75f, .shadowDistance = 20, .shadowMap = 64};
  Show(quad, Lit(RedLight));
  auto& line = SceneObject::Create("line").Add<LineRenderer>();
  line.points = {{0, 0, 0}, {1, 1, 0}};
  line.materials = {Blended(GreenLight)};
  Draw draw{.mesh = quad, .material = Unlit(BlueLight), .instances = {Mat4(1), Mat4(1)}};
  draw.block.Set(BaseColor, RedLight);
  DrawList list;
  AddBox(list, {0, 0, 10, 10}, {1, 1, 1}, Texture::Grey());
  const Subscription pass = OnScreen(list);
  const auto frame = [&] {
    draw.block.Set(BaseColor, GreenLight);
    drawing.Add(draw);
    // Looking up a missing picture must not allocate either, even with a name too long for a
    // string's internal buffer.
    engine.resources.Picture("Nowhere/a picture with a long name");
    Step();
  };
  // The first frames may allocate while buffers grow to their size.
  for (int i = 0; i < 3; ++i) frame();
  const OwnAllocations allocations;
  frame();
  EXPECT_EQ(allocations.Count(), 0);
  // Proves that the counter works: growing from 2 to 100 has to allocate once.
  draw.instances.reserve(100);
  EXPECT_EQ(allocations.Count(), 1);
}

}  // namespace
}  // namespace engine
