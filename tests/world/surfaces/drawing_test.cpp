/*
 * Checks what reduces the cost of drawing: merging a chunk's renderers, culling detail, pushing
 * the level back in depth and lowering the resolution. Merging adds joined renderers under the
 * anchor and hides their sources, so the tests compare which renderers remain visible. Culling
 * hides renderers too, and the two must not undo each other. The last tests move from the scene to
 * the renderer's settings.
 */
#include "chunk_fixture.h"
#include "engine/device/device.h"
#include "engine/gltf/defer_agent.h"
#include "engine/render/camera.h"
#include "engine/render/display.h"
#include "engine/scene/scene.h"
#include "measure/perf_flags.h"
#include "settings/graphics/game_graphics_settings.h"
#include "support/engine/drawing_fixture.h"
#include "world/drawing/world_chunk_draw_merge.h"
#include "world/drawing/world_depth_priority.h"
#include "world/drawing/world_detail_culling.h"
#include "world/picture/mobile_render_budget.h"

namespace orvessa {
namespace {

using Merge = WorldChunkDrawMerge;
constexpr int DenseCubes = 125;  // 1500 triangles

class Merging : public ChunkFixture {
 protected:
  std::vector<MeshRenderer*> Drawn() const {
    std::vector<MeshRenderer*> all;
    anchor->Collect(all, Include::ActiveOnly);
    // A renderer can be hidden for several reasons at once and counts as drawn when none is left.
    std::erase_if(all, [](const MeshRenderer* renderer) { return renderer->HiddenFor() != 0; });
    return all;
  }
};

TEST_F(Merging, JoinsWhatSharesMaterialAndCellAndLeavesTheRest) {
  anchor->SetPosition({100, 0, 0});
  Material& glass = Paint("glass");
  glass.SetQueue(BlendedQueue);
  const std::array merged{&Put("a", {{1, 0, 1}}, stone), &Put("b", {{7.5f, 2, 1}}, stone),
                          &Put("next cell", {{8.5f, 0, 1}}, stone), &Put("dense", {{3, 0, 1}}, stone, DenseCubes)};
  // Each is kept out for its own reason: the name, blending, a mirrored scale, and a dense mesh
  // with no partner in its material.
  const std::array left{&Put("tree", {{1, 0, 1}}, stone), &Put("pane", {{1, 0, 1}}, glass),
                        &Put("mirrored", {{1, 0, 1}, {}, {-1, 1, 1}}, stone),
                        &Put("dense alone", {{1, 0, 1}}, Paint("gold"), DenseCubes)};
  // Four sources become two draws, as the cell border lies between x = 7.5 and 8.5.
  EXPECT_EQ(Await(Merge::Apply(anchor)), (Merge::Result{2, 4}));
  for (const MeshRenderer* source : merged) EXPECT_TRUE(Merge::IsMergedSource(source) && Merge::Drawable(source));
  for (const MeshRenderer* source : left) EXPECT_EQ(source->HiddenFor(), 0u) << source->Owner().name;
  // The four left alone and the two joined ones. Index 4 is the first joined one, and its bounds
  // include the anchor's offset of 100.
  ASSERT_EQ(Drawn().size(), 6u);
  EXPECT_EQ(Drawn()[4]->WorldBounds(), Bounds::Between({100.5f, -0.5f, 0.5f}, {108, 2.5f, 1.5f}));
  EXPECT_EQ(Await(Merge::Apply(anchor)), Merge::Result{});

  anchor->Find<Merge>()->Restore();
  EXPECT_EQ(Drawn().size(), 8u);
  // With this little memory nothing is merged, though the sources are visible again.
  engine.device.facts.memoryMb = 3072;
  EXPECT_EQ(Await(Merge::Apply(anchor)), Merge::Result{});
}

TEST_F(Merging, AnAtlasJoinsPackMaterialsThatDifferInSliceAndTint) {
  PerfFlags::Set("atlasmerge", 1);
  const Owned<Texture> array = Texture::Create({.width = 1, .height = 1, .layers = 2});
  for (const int slice : {0, 1, 1}) {
    Material& material = Paint("wall", "Mobile/PackObject");
    material.values.Set(shading::BaseArray, array);
    material.values.Set(shading::BaseSlice, slice);
    // The list starts with "stone", so a size of 4 means the third wall. Its different cutoff
    // keeps it out of the other two's draw, hence two draws for three sources.
    if (materials.size() == 4) material.values.Set(shading::Cutoff, 0.2f);
    // The mirrored walls are merged too, unlike a mirrored object without the atlas.
    Put("wall", {{1, 0, 1}, {}, {slice ? -1 : 1, 1, 1}}, material);
  }
  EXPECT_EQ(Await(Merge::Apply(anchor)), (Merge::Result{2, 3}));
  EXPECT_EQ(Drawn().at(0)->materials[0]->name, "wall (atlas)");
  EXPECT_EQ(Drawn().at(0)->mesh->Fields().size(), 5u);
  PerfFlags::Set("atlasmerge", 0);
}

TEST_F(Merging, OneThatDoesNotEndIsUndone) {
  Put("a", {{1, 0, 1}}, stone);
  Put("b", {{9, 0, 1}}, stone);
  // Stops after the first joined object exists, with a budget of 0 to spread the work over frames.
  // The sources lie in two cells, so a second one is still due, and nothing has been swapped yet:
  // two are drawn.
  const auto halfWay = [&](const CancelToken& token) {
    const auto merging = Merge::Apply(anchor, std::make_shared<gltf::FrameBudgetAgent>(0), token);
    StepUntil([&] { return anchor->ChildCount() == 3; });
    EXPECT_EQ(Drawn().size(), 2u);
    return merging;
  };
  const CancelSource cancel;
  const auto cancelled = halfWay(cancel.Token());
  cancel.Cancel();
  EXPECT_THROW(Await(cancelled), CancelledError);
  EXPECT_EQ(anchor->ChildCount(), 2);

  const auto orphaned = halfWay({});
  // Destroys the materials in the middle of the work, which then ends with an empty result.
  // "stone" may not be used after this.
  materials.clear();
  EXPECT_EQ(Await(orphaned), Merge::Result{});
  EXPECT_EQ(anchor->ChildCount(), 2);
  EXPECT_FALSE(anchor->Find<Merge>());
}

TEST_F(Merging, CullingHidesByDistanceAndNeverBringsBackWhatIsMerged) {
  Put("plain", {{1, 0, 1}}, stone);
  const MeshRenderer& joins = Put("dense", {{1, 0, 1}}, stone, DenseCubes);
  const MeshRenderer& alone = Put("dense tree", {{1, 0, 1}}, stone, DenseCubes);
  // One cube short of the 1500 triangles, so it is not culled.
  Put("light tree", {{1, 0, 1}}, stone, DenseCubes - 1);
  WorldDetailCulling::Apply(*anchor);
  WorldDetailCulling::CheckAll({2000, 0, 1});  // the camera has not yet followed a teleport
  Await(Merge::Apply(anchor));
  // The objects stand at x = 1, so this is 30.1 away and 31 is exactly 30, which still shows them.
  EXPECT_EQ(WorldDetailCulling::CheckAll({31.1f, 0, 1}), 2);
  EXPECT_NE(alone.HiddenFor(), 0u);
  EXPECT_EQ(WorldDetailCulling::CheckAll({31, 0, 1}), 0);
  EXPECT_EQ(alone.HiddenFor(), 0u);
  // Its distance no longer hides it, but its merge does.
  EXPECT_NE(joins.HiddenFor(), 0u);
}

TEST_F(Merging, ADeferredOneWaitsUntilTheCameraComesNear) {
  Camera& camera = SceneObject::Create("eye").Add<Camera>();
  engine.scene.mainCamera = camera;
  camera.farPlane = 100;
  camera.Owner().SetPosition({165, 0, 0});
  const MeshRenderer& source = Put("a", {}, stone);
  Merge::Defer(anchor, true);
  Merge::PumpDeferred(false);
  EXPECT_FALSE(anchor->Find<Merge>());
  // With a far plane of 100, 165 is too far for the merge to start and 163 is near enough.
  camera.Owner().SetPosition({163, 0, 0});
  StepUntil([&] {
    Merge::PumpDeferred(false);
    return log.Count("queue drained roots=1 draws=1 primitives=1") == 1;
  });
  EXPECT_TRUE(Merge::IsMergedSource(&source));
}

TEST_F(Merging, TheLevelIsPushedBackWithoutTheThingsOnIt) {
  Material& own = Paint("own");
  const std::array level{&Put("environment-1", {}, stone), &Put("environment-2", {}, stone),
                         &Put("environment-3", {}, own)};
  Put("barrel", {}, stone);
  WorldDepthPriority::Apply(*anchor);
  // "barrel" shares this material, so the level gets a pushed copy, one for both of its pieces.
  // "own" is used by the level alone and is changed in place.
  EXPECT_EQ(stone.Vector(shading::DepthPush), Vec4(0));
  EXPECT_EQ(level[0]->materials[0]->Vector(shading::DepthPush), Vec4(0.002f, 0.0008f, 0, 0));
  EXPECT_EQ(level[0]->materials, level[1]->materials);
  EXPECT_EQ(level[2]->materials[0].Get(), &own);
  EXPECT_NE(own.Vector(shading::DepthPush), Vec4(0));
}

TEST(Resolution, StepsDownWhileThatHelpsAndComesBackEverLater) {
  ResolutionSteps steps;
  double now = 0;
  const auto secondsUntil = [&](int level, double gpuMs) {
    const double began = now;
    while (steps.Level() != level && now - began < 1000) steps.Observe({now += 0.02, 0.02, gpuMs / 1000, 60, 60, 2});
    return now - began;
  };
  EXPECT_NEAR(secondsUntil(1, 25), 2, 0.1);
  // The GPU time is still 25 ms at the lower level, so the step is taken back, and the next
  // attempt waits 90 seconds instead of 2.
  EXPECT_NEAR(secondsUntil(0, 25), 3, 0.1) << "it gained nothing";
  EXPECT_NEAR(secondsUntil(1, 25), 90, 0.1);
  EXPECT_NEAR(secondsUntil(0, 10), 40, 0.5);
  // The shorter side is brought down to 900 pixels.
  EXPECT_FLOAT_EQ(MobileRenderBudget::Scale(1080, 2400), 900.0f / 1080);
}

using RenderBudget = DrawingFixture;

TEST_F(RenderBudget, OnlyAPhoneLeavesOutPixelsBeforeItsGpuIsSlow) {
  MobileRenderBudget budget(engine);
  engine.display.Resize(3840, 2160);
  // No GPU time has been reported, so the phone's 0.7 comes from the size of the display.
  for (const auto& [phone, scale] : {std::pair{false, 1.0f}, {true, 0.7f}}) {
    engine.device.facts.isPhone = phone;
    budget.Step();
    EXPECT_FLOAT_EQ(drawing.quality.renderScale, scale);
  }
}

TEST_F(RenderBudget, TheRendererFollowsTheSettingsAndTheFlags) {
  // Has to stay alive while the settings are applied: it carries them over to the renderer,
  // without a call to Step.
  const MobileRenderBudget budget(engine);
  GameGraphicsSettings::SetResolution(RenderResolution::Scale55);
  GameGraphicsSettings::SetMsaa(true);
  GameGraphicsSettings::SetShadows(ShadowQuality::Far);
  GameGraphicsSettings::Apply();
  EXPECT_FLOAT_EQ(drawing.quality.renderScale, 0.55f);
  EXPECT_EQ(drawing.quality.samples, 2);
  EXPECT_EQ(drawing.quality.shadowMap, 2048);
  EXPECT_TRUE(drawing.surroundings.sun.castsShadows);

  Square(RedLight);
  PerfFlags::Set("bbcolor", 1);
  using enum OldScreen::Depth;
  for (const auto& [flag, depth] : {std::pair{0, Loaded}, {1, Cleared}, {7, Discarded}}) {
    PerfFlags::Set("bbdepth", flag);
    EXPECT_TRUE(drawing.oldScreen.discardsColor && drawing.oldScreen.depth == depth) << flag;
    Shoot();
    // The picture must come out the same however the old depth is treated.
    EXPECT_EQ(At(0, 0), Red) << flag;
  }
}

}  // namespace
}  // namespace orvessa
