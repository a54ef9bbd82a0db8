/*
 * Checks how renderers turn scene objects into pictures: hiding, property blocks, mirroring,
 * skinned bodies, lines and levels of detail. The tests set up objects through the fixture, call
 * Shoot and read pixels at world positions. WasSeen follows the pictures and not the switches, so
 * it is the next Shoot that changes it. Body supplies the skinned tests with a capsule on two
 * bones that hang below the renderer's own object.
 */
#include "engine/render/detail_group.h"
#include "engine/scene/scene.h"
#include "support/engine/drawing_fixture.h"

namespace engine {
namespace {

using testing::ElementsAre;

class RendererTest : public DrawingFixture {
 protected:
  // A capsule whose upper half follows a second bone, with a soft middle.
  SkinnedRenderer& Body() {
    MeshData data = MeshData::Capsule();
    std::vector<Vec3> points;
    data.Read(Attribute::Position, points);
    for (const Vec3& point : points) {
      // The upper half leans on bone 1, the rest on bone 0; near the middle the other bone joins
      // in with a third of that weight. Weights lie in one run in vertex order, so each vertex
      // must push as many as its boneCounts entry says.
      const int main = point.y > 0;
      const bool soft = std::abs(point.y) < 0.6f;
      data.boneCounts.push_back(soft ? 2 : 1);
      data.weights.push_back({0.6f, main});  // they do not add up to 1
      if (soft) data.weights.push_back({0.2f, 1 - main});
    }
    // The chest rests 0.5 above the hips, so its bind pose first moves points down by 0.5.
    data.bindPoses = {Mat4(1), Place({{0, -0.5f, 0}})};
    SceneObject& root = SceneObject::Create("body");
    SceneObject& hips = SceneObject::Create("hips", &root);
    SceneObject& chest = SceneObject::Create("chest", &hips);
    chest.SetLocalPosition({0, 0.5f, 0});
    auto& body = root.Add<SkinnedRenderer>();
    body.mesh = Hold(Mesh::Create(data, true));
    body.bones = {hips, chest};
    body.materials = {FromCode("", "v.xyz = WorldNormal()", "color = vec4(v.xyz * 0.4 + 0.5, 1.0)")};
    return body;
  }
};

TEST_F(RendererTest, ItShowsOnlyWhenAllReasonsAreTakenBack) {
  MeshRenderer& square = Square(RedLight);
  square.Hide(1, true);
  square.Hide(4, true);
  // Reasons are separate flags: taking back 1 leaves 4 in force.
  square.Hide(1, false);
  EXPECT_TRUE(square.WasSeen());
  Shoot();
  EXPECT_EQ(At(0, 0), Black);
  EXPECT_FALSE(square.WasSeen());
  square.Hide(4, false);
  Shoot();
  EXPECT_EQ(At(0, 0), Red);
  EXPECT_TRUE(square.WasSeen());
}

TEST_F(RendererTest, ABlockOnOneSlotLeavesTheOthersAlone) {
  const MeshData one = MeshData::Quad();
  Mesh& two = Hold(Mesh::Create(
      MeshData::Combine(std::vector<MeshData::Placed>{{&one, 0, Mat4(1)}, {&one, 0, Place({{2, 0, 0}})}}), false));
  Material& shared = Unlit(WhiteLight);
  MeshRenderer& renderer = Show(two, shared);
  renderer.materials.push_back(shared);
  Show(quad, shared, {{4, 0, 0}});
  Values block;
  block.Set(BaseColor, RedLight);
  renderer.SetBlock(block, 0);
  Shoot();
  EXPECT_THAT((std::array{At(0, 0), At(2, 0), At(4, 0)}), ElementsAre(Red, White, White));

  renderer.SetBlock(block);
  // Slot 1 is still red after this, so the renderer has kept its own copy of the values.
  block.Clear();
  block.Set(PropertyId("_Cutoff"), 0);
  renderer.SetBlock(block, 0);  // it replaces the renderer's block: the two are not mixed
  Shoot();
  EXPECT_THAT((std::array{At(0, 0), At(2, 0), At(4, 0)}), ElementsAre(White, Red, White));
}

TEST_F(RendererTest, AMirroredObjectShowsItsOutside) {
  // The camera looks along +z, so an outer face turned to it has a normal with negative z and
  // comes out red. The inside of the far wall would be green.
  Material& front = FromCode("", "v.xyz = WorldNormal()", "color = vec4(-v.z, v.z, 0.0, 1.0)");
  Mesh& cube = Hold(Mesh::Create(MeshData::Cube(), false));
  Show(cube, front, {{-2, 0, 0}, {}, {-1, 1, 1}});
  // One call mixes a plain and a mirrored instance, whose triangles wind in opposite directions.
  drawing.Add({.mesh = cube, .material = front, .instances = {Mat4(1), Place({{2, 0, 0}, {}, {1, 1, -1}})}});
  Shoot();
  EXPECT_THAT((std::array{At(-2, 0), At(0, 0), At(2, 0)}), ElementsAre(Red, Red, Red));
}

TEST_F(RendererTest, ABakedPoseLiesOnTheDrawnOne) {
  SkinnedRenderer& body = Body();
  body.Owner().SetLocal({{-1, -1, 0}, Turn({0, 30, 10}), {3, 2, 1.5f}});
  body.bones[1]->SetLocal({{0.3f, 0.8f, 0}, Turn({0, 0, -50}), {1, 1.4f, 0.7f}});
  for (const auto& [space, weights] :
       {std::pair{SkinnedRenderer::Baked::InOwnSpace, 4}, {SkinnedRenderer::Baked::InMetres, 1}}) {
    body.weightsPerVertex = weights;
    body.Owner().SetActive(true);
    const Bitmap skinned = Shoot();
    ASSERT_NE(At(-1, -1), Black);
    if (weights == 4) KeepPicture("skinned-capsule-bent-to-the-right", skinned);

    body.Owner().SetActive(false);
    MeshData baked;
    body.Bake(baked, space);
    Pose pose = body.Owner().Local();
    // Points baked in metres already contain the object's scale, which must not be applied twice.
    if (space == SkinnedRenderer::Baked::InMetres) pose.scale = Vec3(1);
    const Owned<Mesh> mesh = Mesh::Create(baked, false);
    drawing.Add({.mesh = mesh, .material = body.materials[0], .place = Place(pose)});
    EXPECT_LE(CountDifferences(Shoot(), skinned, 2), 4) << weights;

    std::vector<Vec3> points;
    baked.Read(Attribute::Position, points);
    Bounds bounds = body.WorldBounds();
    bounds.Grow(0.001f);
    EXPECT_TRUE(
        std::ranges::all_of(points, [&](Vec3 point) { return bounds.Contains(MovePoint(Place(pose), point)); }));

    // The box starts at a real point, because one begun at the origin could come out too large.
    // WorldBounds may be generous, but PosedBounds has to fit to 0.001.
    Bounds tight{MovePoint(Place(pose), points[0]), Vec3(0)};
    for (const Vec3& point : points) tight.Add(MovePoint(Place(pose), point));
    EXPECT_LT(glm::distance(body.PosedBounds().Min(), tight.Min()), 0.001f);
    EXPECT_LT(glm::distance(body.PosedBounds().Max(), tight.Max()), 0.001f);
  }
  body.mesh->DropData();
  MeshData none;
  EXPECT_THROW(body.Bake(none, SkinnedRenderer::Baked::InMetres), InvalidOperationError);
}

TEST_F(RendererTest, AClonedBodyFollowsItsOwnBonesAndALostBoneIsItsOwnObject) {
  SkinnedRenderer& body = Body();
  SkinnedRenderer& clone = *body.Owner().Clone().Find<SkinnedRenderer>();
  clone.Owner().SetPosition({100, 0, 0});  // only its bones are in sight
  clone.bones[0]->SetPosition({4, 0, 0});
  // The chest goes with the hips, its parent. The body's own object then stands in for both bones,
  // without the chest's offset of 0.5, so the top sinks from 1 to 0.5 and nothing is left at 0.7.
  Destroy(body.bones[0]);
  Shoot();
  EXPECT_NE(At(4, 0.7f), Black);
  EXPECT_NE(At(0, -0.7f), Black);
  EXPECT_EQ(At(0, 0.7f), Black);
  EXPECT_EQ(Counted("Skinned"), 2);

  // The bounds now stay with the clone's object at x = 100, out of sight.
  clone.boundsFollowPose = false;
  Shoot();
  EXPECT_FALSE(clone.WasSeen());
}

TEST_F(RendererTest, LinesFaceTheCameraAndChangeTheirWidth) {
  auto& wedge = SceneObject::Create("wedge").Add<LineRenderer>();
  wedge.points = {{-7, 0, 0}, {-1, 0, 0}};
  wedge.startWidth = 2;
  wedge.endWidth = 0;
  wedge.materials = {Unlit(RedLight)};
  auto& ring = SceneObject::Create("ring").Add<LineRenderer>();
  ring.points = {{2, -2, 0}, {2, 2, 0}, {6, 2, 0}, {6, -2, 0}};
  ring.closed = true;
  ring.materials = {Unlit(GreenLight)};
  KeepPicture("lines-a-wedge-and-a-closed-square", Shoot());
  // At x = -6.5 the wedge still reaches 1 - 0.5 / 6 = 0.92 to each side of its axis, at -2 just
  // 0.17.
  EXPECT_THAT((std::array{At(-6.5f, 0.7f), At(-2, 0.7f), At(-2, 0)}), ElementsAre(Red, Black, Red));
  // The lower edge is the one that closed adds, from the last point back to the first.
  EXPECT_THAT((std::array{At(4, -2.4f), At(1.6f, -2.4f), At(4, 0), At(4, 2.6f)}),
              ElementsAre(Green, Green, Black, Black));

  camera.Owner().SetLocal({{0, 0, 10}, Turn({0, 180, 0})});
  Shoot();
  EXPECT_EQ(At(6.5f, 0.7f), Red);
}

TEST_F(RendererTest, EachCameraGetsItsOwnLevelOfDetail) {
  MeshRenderer &fine = Square(RedLight), &coarse = Square(GreenLight);
  auto& group = fine.Owner().Add<DetailGroup>();
  group.levels = {{0.25f, {fine}}, {0.0625f, {coarse}}};
  // The share of the picture's height decides: a square of height 1 fills 1 / (2 * halfHeight),
  // which is 0.25 at 2 and 0.0625 at 8. Both limits still belong to their level.
  for (const auto& [halfHeight, level] :
       {std::pair<float, std::optional<int>>{2, 0}, {2.001f, 1}, {8, 1}, {8.001f, {}}}) {
    camera.halfHeight = halfHeight;
    EXPECT_EQ(group.LevelFor(camera), level) << halfHeight;
  }

  Camera& close = AddCamera();
  close.target = Hold(RenderTexture::Create({.width = 32, .height = 32}));
  // At 90 degrees the half height equals the distance, so 1.9 and 2.1 fall on either side of the
  // limit of 2 from above.
  for (const auto& [eye, distance] : {std::pair{&close, 1.9f}, {&camera, 2.1f}}) {
    eye->halfHeight.reset();
    eye->fieldOfView = 90;
    eye->Owner().SetPosition({0, 0, -distance});
  }
  Shoot();
  EXPECT_EQ(PixelAt(BitmapOf(*close.target), 16, 16), Red);
  EXPECT_EQ(At(0, 0), Green);

  // The chosen level stays empty when its renderer is gone; the finer one does not step in.
  Destroy(coarse.Owner());
  Shoot();
  EXPECT_EQ(At(0, 0), Black);
  group.forced = 0;
  Shoot();
  EXPECT_EQ(At(0, 0), Red);
}

TEST_F(RendererTest, TheMainCameraFadesBetweenLevelsOfDetailThatItWatches) {
  // Red is the share that the new level shows, green what the old one has lost.
  Material& adding = FromCode("property _DetailFade float\npass Main blend one one write off", "",
                              "color = max(vec4(_DetailFade, -_DetailFade, _DetailFade == 0.0, 1), 0.0)");
  // Both squares lie in the same place, so the material adds light and writes no depth, or one
  // would hide the other.
  MeshRenderer &fine = Show(quad, adding), &coarse = Show(quad, adding);
  auto& group = fine.Owner().Add<DetailGroup>();
  group.levels = {{0.25f, {fine}}, {0.01f, {coarse}}};
  group.fadeSeconds = float(10 * FrameSeconds);
  engine.scene.mainCamera = camera;
  camera.halfHeight = 1;
  Shoot();
  EXPECT_EQ(At(0, 0), Blue) << "what comes into sight is there at once";

  camera.halfHeight = 4;
  Step(5);
  Shoot();
  // Five of the ten frames give 0.5 in linear light, which is 188 on the screen.
  EXPECT_NEAR(At(0, 0).r, 188, 2) << "half of the light";
  EXPECT_NEAR(At(0, 0).g, 188, 2);
  EXPECT_EQ(At(0, 0).b, 0);
  Step(5);
  Shoot();
  EXPECT_EQ(At(0, 0), Blue);
  EXPECT_TRUE(coarse.WasSeen() && !fine.WasSeen());
}

}  // namespace
}  // namespace engine
