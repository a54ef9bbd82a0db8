/*
 * Checks how clips turn keys into poses and how a ClipPlayer plays, fades and mixes them. The
 * fixture builds the path root, hips, bone with a player on the root; tests add clips, step the
 * engine in tenths of a second and read the bone's position. Clip::SetCurve() and
 * ClipPlayer::Sample() are also tested directly, without any time passing. The fixture's list owns
 * the clips that are added through it, so clearing it destroys them under the player.
 */
#include <cmath>

#include "engine/animation/clip_player.h"
#include "engine/render/camera.h"
#include "engine/render/renderer.h"
#include "engine/resources.h"
#include "engine/scene/scene_object.h"
#include "support/allocations.h"
#include "support/engine/engine_fixture.h"
#include "support/engine/near.h"

namespace engine {
namespace {

class Clips : public EngineFixture {
 protected:
  explicit Clips(const EngineOptions& options = {.graphics = Graphics::None}) : EngineFixture(options) {}

  /// Adds a clip that moves the bone evenly along x, for one second.
  ClipState& AddSlide(const std::string& name, float from, float to, ClipWrap wrap = ClipWrap::Loop) {
    Clip& clip = *clips.emplace_back(Clip::Create(name, wrap));
    // A key holds time, value, and the slopes before and after it. With both slopes equal to the
    // rise over one second, the cubic becomes a straight line.
    clip.SetCurve("hips/bone", ClipProperty::PositionX, {{0, from, 0, to - from}, {1, to, to - from, 0}});
    return player.Add(clip, name);
  }
  float XAfter(int tenths) {
    Step(tenths, 0.1);
    return bone.LocalPosition().x;
  }

  std::vector<Owned<Clip>> clips;
  SceneObject& root = SceneObject::Create("root");
  SceneObject& bone = SceneObject::Create("bone", &SceneObject::Create("hips", &root));
  ClipPlayer& player = root.Add<ClipPlayer>();
};

TEST_F(Clips, SegmentsAreCubicOrStepsAndTheEndsHold) {
  const Owned<Clip> clip = Clip::Create("clip", ClipWrap::HoldLast);
  clip->SetCurve("", ClipProperty::PositionX, {{1, 99}, {2, 99}, {4, 99}});
  // An infinite slope on either side of a segment turns it into a step: the value stays 5 until
  // second 2, then 6 until second 4.
  clip->SetCurve("", ClipProperty::PositionY, {{1, 5, 0, INFINITY}, {2, 6}, {4, 7, -INFINITY, 0}});
  // Setting a curve again replaces it, so none of the 99s may show up.
  clip->SetCurve("", ClipProperty::PositionX, {{1, 0, 0, 4}, {2, 1, 0, 0}, {4, 3, 0, 0}});
  clip->SetCurve("", ClipProperty::PositionZ, {{0, 0, 0, 2}, {5, 10, 2, 0}});
  clip->SetCurve("nowhere", ClipProperty::ScaleX, {{0, 0}});
  root.SetLocalScale({1, 2, 3});
  // At 1.5 the slope of 4 adds 4 * 0.125 to the halfway value 0.5, which gives x = 1. At 2.5 a
  // quarter of the segment from 1 to 3 has passed, and 1 + 2 * 0.15625 = 1.3125.
  const std::pair<float, Vec3> cases[] = {{0, {0, 5, 0}},        {1.5, {1, 5, 3}}, {2, {1, 6, 4}},
                                          {2.5, {1.3125, 6, 5}}, {4, {3, 7, 8}},   {9, {3, 7, 10}}};
  for (const auto& [time, position] : cases) {
    ClipPlayer::Sample(*clip, time, root);
    EXPECT_TRUE(Near(root.LocalPosition(), position)) << time;
  }
  EXPECT_EQ(root.LocalScale(), Vec3(1, 2, 3));
  // The longest curve decides, here the one for z.
  EXPECT_EQ(clip->Length(), 5);
  // Keys out of order and values that are no numbers are refused.
  EXPECT_THROW(clip->SetCurve("", ClipProperty::ScaleX, {{1, 0}, {0, 0}}), ArgumentError);
  EXPECT_THROW(clip->SetCurve("", ClipProperty::ScaleX, {{0, NAN}}), ArgumentError);
}

TEST_F(Clips, CurvesAreTheSameTogetherAsAlone) {
  const std::vector<ClipKey> curves[] = {{{1, 3, 0, 2}, {3, -1, 4, -3}, {4, 2, 1, 0}},
                                         {{0, 1, 0, 0.5f}, {2.5f, 4, -2, INFINITY}, {3.5f, 0, 0, 1}, {6, 1, 1, 0}},
                                         {{2, 7}}};
  const Owned<Clip> together = Clip::Create("together", ClipWrap::HoldLast);
  std::vector<Owned<Clip>> alone;
  for (int axis = 0; axis < 3; ++axis) {
    // This relies on the properties for x, y and z following one another.
    const auto property = ClipProperty(int(ClipProperty::PositionX) + axis);
    together->SetCurve("", property, curves[axis]);
    alone.push_back(Clip::Create("alone", ClipWrap::HoldLast));
    alone.back()->SetCurve("", property, curves[axis]);
  }
  for (float time = 0; time < 7; time += 0.23f) {
    // Each of these clips writes its own axis and leaves the others, so together they build up the
    // expected position.
    for (const Owned<Clip>& clip : alone) ClipPlayer::Sample(*clip, time, root);
    const Vec3 expected = root.LocalPosition();
    ClipPlayer::Sample(*together, time, root);
    EXPECT_TRUE(Near(root.LocalPosition(), expected)) << time;
  }
}

TEST_F(Clips, EachWrapEndsItsOwnWayInBothDirections) {
  const struct {
    ClipWrap wrap;
    // From 0.5, 1.2 seconds lead to 1.7 or -0.7, which a loop wraps to 0.7 and 0.3. The other
    // wraps stop at the end they reach, and Once also stops playing there.
    float speed, x;
    bool playing;
  } cases[] = {{ClipWrap::Loop, 1, 7, true},      {ClipWrap::Loop, -1, 3, true},  {ClipWrap::HoldLast, 1, 10, true},
               {ClipWrap::HoldLast, -1, 0, true}, {ClipWrap::Once, 1, 10, false}, {ClipWrap::Once, -1, 0, false}};
  for (const auto& [wrap, speed, x, playing] : cases) {
    ClipState& state = AddSlide("slide", 0, 10, wrap);
    state.speed = speed;
    state.time = 0.5f;
    player.Play("slide");
    EXPECT_NEAR(XAfter(12), x, 1e-3);
    EXPECT_EQ(player.IsPlaying("slide"), playing);
  }
  // Adding a clip under a name in use replaces the state, so six rounds leave one.
  EXPECT_EQ(player.States().size(), 1u);
  EXPECT_FALSE(player.Play("Slide"));
}

TEST_F(Clips, AFadeThatAnotherInterruptsGoesOnFromWhereItIs) {
  const ClipState &a = AddSlide("a", 0, 0), &b = AddSlide("b", 10, 10), &c = AddSlide("c", 100, 100);
  player.Play("a");
  player.Play("b", 1);
  EXPECT_NEAR(XAfter(4), 4, 1e-3);
  player.Play("c", 0.4f);
  // At 0.4 seconds the mix of a and b stood at 4. Halfway through the new fade, half of that and
  // half of 100 make 52: the older clips keep their proportion while they fade out together.
  EXPECT_NEAR(XAfter(2), 52, 1e-3);
  EXPECT_NEAR(XAfter(2), 100, 1e-3);
  EXPECT_FALSE(a.enabled || b.enabled);
  EXPECT_EQ(b.time, 0);
  EXPECT_EQ(c.weight, 1);
}

TEST_F(Clips, WeightsCountOnlyForWhatAClipTouchesAndTurnsMixTheShortWay) {
  const auto addTurn = [&](const std::string& name, Quat turn, float weight) {
    ClipState& state = player.Add(*clips.emplace_back(Clip::Create(name)), name);
    const Vec4 values(turn.x, turn.y, turn.z, turn.w);
    for (int i = 0; i < 4; ++i) {
      state.clip->SetCurve("hips/bone", ClipProperty(int(ClipProperty::RotationX) + i), {{0, values[i]}});
    }
    state.enabled = true;
    state.weight = weight;
    return state.clip;
  };
  // An inactive root keeps the player from updating by itself; the pose comes from the explicit
  // Sample().
  root.SetActive(false);
  addTurn("a", Turn({0, 20, 0}), 0.2f)->SetCurve("hips/bone", ClipProperty::PositionY, {{0, 8}});
  // A negated quaternion is the same turn. Mixed without regard to its sign, it would not give the
  // 50 degrees halfway between 20 and 80.
  addTurn("b", -Turn({0, 80, 0}), 0.2f);
  bone.SetLocalPosition({1, 2, 3});
  player.Sample();
  // Just one clip sets y, so its weight of 0.2 counts as the whole there; x and z have no curve
  // and keep their values.
  EXPECT_TRUE(Near(bone.LocalPosition(), {1, 8, 3}));
  EXPECT_TRUE(Near(Angles(bone.LocalRotation()), {0, 50, 0}));
}

TEST_F(Clips, AClipIsFilledOnceForAllPlayersAndKnowsItsLengthBefore) {
  const Owned<Clip> clip = Clip::Create("lazy");
  int fills = 0;
  const auto fill = [&](Clip& filled) {
    ++fills;
    filled.SetCurve("hips/bone", ClipProperty::PositionX, {{0, 4}, {2, 4}});
  };
  clip->FillLater(fill, 2);
  // No test code calls Play() here: the clip named by first starts on its own, in the clone as
  // well.
  player.Add(*clip, player.first = "lazy");
  SceneObject& clone = root.Clone();
  EXPECT_EQ(clip->Length(), 2);
  EXPECT_EQ(fills, 0);
  EXPECT_EQ(XAfter(1), 4);
  EXPECT_EQ(clone.AtPath("hips/bone")->LocalPosition().x, 4);
  EXPECT_EQ(fills, 1);

  const Owned<Clip> unknown = Clip::Create("of unknown length");
  unknown->FillLater(fill);
  // Without a stated length the clip has to be filled to know it.
  EXPECT_EQ(unknown->Length(), 2);
}

TEST_F(Clips, APlayerOutlivesItsBonesAndClipsAndAllocatesNothingMeanwhile) {
  AddSlide("slide", 3, 3);
  player.Play("slide");
  // These steps come before the count, so that whatever is set up at the start is not counted.
  Step(2);
  const support::Allocations allocations;
  Step(2);
  EXPECT_EQ(allocations.Count(), 0);

  // The fixture's bone is gone from here on, so XAfter() must not be used any more. The player
  // finds the successor by its path.
  Destroy(bone);
  Step();
  const SceneObject& successor = SceneObject::Create("bone", &root.Child(0));
  Step();
  EXPECT_EQ(successor.LocalPosition().x, 3);
  clips.clear();
  Step();
  EXPECT_FALSE(player.IsPlaying());
}

class WatchedClips : public Clips {
 protected:
  WatchedClips() : Clips(Pictures) {}
};

TEST_F(WatchedClips, ABodyThatNobodySeesIsNotPosedButKeepsItsTime) {
  const Owned<Mesh> cube = Mesh::Create(MeshData::Cube(), false);
  const Owned<Material> paint = Material::Create(*engine.resources.ShaderAt("Engine/Unlit"), "paint");
  auto& renderer = root.Child(0).Add<MeshRenderer>();
  renderer.mesh = cube;
  renderer.materials = {paint};
  SceneObject& eye = SceneObject::Create("eye");
  eye.Add<Camera>();
  eye.SetPosition({0, 0, 5});
  AddSlide("slide", 0, 10);
  player.onlyWhenSeen = true;
  player.Play("slide");

  // The eye looks along z, away from the cube, until it is moved to -5. The slide covers 10 a
  // second, so reaching 6 after six tenths shows that time ran on unseen.
  const float lastSeen = XAfter(1);
  EXPECT_EQ(XAfter(3), lastSeen);
  eye.SetPosition({0, 0, -5});
  EXPECT_NEAR(XAfter(2), 6, 1e-3);
}

}  // namespace
}  // namespace engine
