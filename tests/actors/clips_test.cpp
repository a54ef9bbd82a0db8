/*
 * Checks the choice, timing and sampling of actors' clips, from plain name matching up to full
 * skill casts. The first cases call the selection and the detail policy directly, and
 * ServerActions drives one entity through postures and gestures at given times. The Animation
 * fixture builds a small skeleton with straight-line clips, so that the position of a node tells
 * which time was sampled. Its cases measure gaits before they set playback rates, skip poses for
 * unimportant actors and fit cast clips to the server's duration.
 */
#include <gmock/gmock.h>

#include "actors/animation/avatar_animation.h"
#include "actors/animation/combat_animation_selection.h"
#include "actors/animation/locomotion_calibrator.h"
#include "actors/animation/skill_animation_catalog.h"
#include "actors/animation/skill_cast_pose.h"
#include "runtime/text.h"
#include "state/world/world_entity.h"
#include "support/engine/engine_fixture.h"

namespace orvessa {
namespace {

using Names = std::vector<std::string>;
using Selection = CombatAnimationSelection;

TEST(ClipSelection, GoesByNames) {
  using enum Selection::Match;
  const Names names{"atkwait_Hand", "Atk01_Hand_M", "Atk01_Dual_Knife_M", "Atk01_Dual_M", "SwimWaiting", "SwimWait_M",
                    "Magic02",      "Magic_M",      "SpAtk01_Start"};
  // The strict match stays within the requested family, so a bow without clips gives nothing,
  // while the loose one falls back to the hand clip. A name must also end where a word ends:
  // SwimWait takes SwimWait_M and not SwimWaiting, and Swim alone finds nothing even loosely.
  const std::tuple<const char*, const char*, Selection::Match, const char*> cases[] = {
      {"Atk01_Dual_", "atk", RequestedFamilyOnly, "Atk01_Dual_M"},
      {"Atk01_Dual_", "atk", Loose, "Atk01_Dual_Knife_M"},
      {"Atk01_Bow_", "atk", RequestedFamilyOnly, ""},
      {"Atk01_Bow_", "atk", Loose, "Atk01_Hand_M"},
      {"atkwait_hand", "atk", Loose, "Atk01_Hand_M"},
      {"Cast", "Cast", RequestedFamilyOnly, "Magic_M"},
      {"SwimWait", "SwimWait", Loose, "SwimWait_M"},
      {"Swim", "Swim", Loose, ""}};
  for (const auto& [requested, action, match, clip] : cases)
    EXPECT_EQ(Selection::Select(names, requested, action, match), clip) << requested;

  const Names guard{"atk01_2HS", "wait_2HS", "death_2HS", "wait_shield", "wait_1HS", "SpAtk02", "SpAtk01_End"};
  EXPECT_EQ(Selection::NpcFamilyClip(guard, "wait", {"Pole"}), "wait_2HS");
  // A wait may be borrowed from another weapon family, as above, but a death may not, although
  // death_2HS is there.
  EXPECT_EQ(Selection::NpcFamilyClip(guard, "Death", {"Pole"}), "");
  EXPECT_EQ(Selection::NpcFamilyClip(guard, "wait", {"1HS", true}), "wait_shield");
  // The cast clip depends on the weapon: a bare hand takes the special attack, but a family with a
  // strike of its own takes that strike.
  EXPECT_EQ(Selection::NpcStrike(guard, "Cast", "Hand"), "SpAtk02");
  EXPECT_EQ(Selection::NpcStrike(guard, "Cast", "2HS"), "atk01_2HS");
  // Waits that belong to fighting, sitting or dying are no idle pose, so only longwait remains.
  EXPECT_EQ(Selection::NpcIdle(Names{"walk", "atkwait", "sitwait", "longwait"}), "longwait");
  EXPECT_EQ(Selection::NpcIdle(Names{"deathwait", "swim"}), "");
  EXPECT_EQ(ServerActionAnimation::NpcSocialClip(Names{"social05", "social02", "spwait01"}, 2), "social02");
  // There is no social07, so another social clip stands in for it.
  EXPECT_EQ(ServerActionAnimation::NpcSocialClip(Names{"social05", "social02", "spwait01"}, 7), "social05");
}

class ServerActions : public testing::Test {
 protected:
  void Begin(double now, int posture, int social = 0) {
    actor.postureAction = posture;
    actor.socialActionId = social;
    actor.sitting = posture == Posture::Sit;
    actor.actionStarted = now;
    // The new revision marks a new action even when the posture and the gesture are the same as
    // before.
    ++actor.actionRevision;
  }
  std::string_view At(double now) {
    // Each clip is said to last 1 s. The number passed with the names is their count, so it
    // changes when a case adds a clip.
    return actions.Select(actor, actor.moving ? 1 : 0, now,
                          {names, std::uint32_t(names.size()), [](std::string_view) { return 1.0; }});
  }

  WorldEntity actor{1};
  Names names{"Sit_M", "SitWait_M"};
  ServerActionAnimation actions;
};

TEST_F(ServerActions, SittingDownIsStretchedAndGettingUpIsItsReverse) {
  Begin(10, Posture::Sit);
  EXPECT_EQ(At(12.4), "Sit_M");
  // At a rate of 0.4 the clip of 1 s takes 2.5 s, so it still plays at 12.4 and has given way to
  // the waiting clip at 12.6.
  EXPECT_FLOAT_EQ(actions.PlaybackSpeed(), 0.4f);
  EXPECT_EQ(At(12.6), "SitWait_M");
  Begin(20, Posture::Stand);
  EXPECT_EQ(At(20.5), "Sit_M");
  EXPECT_FLOAT_EQ(actions.PlaybackSpeed(), -0.4f);
  // The reverse starts at the clip's end: after 0.5 s at -0.4 it has gone back by 0.2 and stands
  // at 0.8.
  EXPECT_FLOAT_EQ(actions.SampleTime("Sit_M", 20.5), 0.8f);
  EXPECT_EQ(At(22.6), "");
}

TEST_F(ServerActions, ALateClipStartsAtItsBeginningButNoOldOrBrokenGestureComesBack) {
  Begin(10, Posture::None, 7);
  EXPECT_EQ(At(10), "");
  EXPECT_TRUE(actions.MissingReportable());
  names.push_back("Social_bow_M");
  EXPECT_EQ(At(12), "Social_bow_M");
  // The clip came 2 s after the action but is sampled from its start, not from 2 s in.
  EXPECT_EQ(actions.SampleTime("Social_bow_M", 12), 0);
  actor.moving = true;
  EXPECT_EQ(At(12.1), "");
  actor.moving = false;
  // A changed list of names makes the selection look again, and the gesture that movement broke
  // off must still not return.
  names.push_back("Swim_M");
  EXPECT_EQ(At(12.2), "");

  Begin(20, Posture::None, 12);
  At(20);
  names.push_back("Social_dance_M");
  // The clip is there now, but the gesture is 60 s old and no longer worth starting.
  EXPECT_EQ(At(80), "");
}

TEST(ActorLodPolicy, GivesWayUnderPressureAndComesBack) {
  ActorLodPolicy policy;
  std::vector<int> counts;
  const auto spend = [&](double milliseconds, double seconds) {
    policy.ObserveMainThread(milliseconds, 10, seconds);
    counts.push_back(policy.EffectiveDetailedActors());
  };
  // Each second over the limit of 10 ms takes away a quarter, rounded down, but never goes below 8
  // actors: 24, 18, 13, 9, 8.
  for (int i = 0; i < 6; ++i) spend(12, 1);
  EXPECT_DOUBLE_EQ(policy.Interval(VisualLod::Reduced, 10), 0.15);
  EXPECT_EQ(policy.DressedActors(), 24);
  // Two calm stretches of 3 s do not add up, because the observation at the limit between them
  // starts the count again. The 4 s ones that follow give back 4 actors each.
  spend(8, 3), spend(10, 1), spend(8, 3);
  for (int i = 0; i < 6; ++i) spend(8, 4);
  EXPECT_THAT(counts, testing::ElementsAre(24, 18, 13, 9, 8, 8, 8, 8, 8, 12, 16, 20, 24, 28, 32));

  using enum VisualLod;
  // The same input keeps whichever level the actor already has, so an actor near the border does
  // not flicker between the two.
  EXPECT_EQ(policy.Select(40, 55, false, Reduced), Reduced);
  EXPECT_EQ(policy.Select(40, 55, false, Far), Far);
  EXPECT_EQ(policy.Select(40, 70, true, Far), Full);
}

class Animation : public EngineFixture {
 protected:
  // Adds a clip that moves the node from x = 0 to `metres`.
  ClipState& AddClip(std::string name, float seconds, float metres = 0, const char* path = "Bip01") {
    Clip& clip = *clips.emplace_back(Clip::Create(name));
    // With this slope as the tangent at both keys the curve is a straight line, and the position
    // grows evenly with time.
    const float slope = metres / seconds;
    clip.SetCurve(path, ClipProperty::PositionX, {{0, 0, slope, slope}, {seconds, metres, slope, slope}});
    return player.Add(clip, name);
  }

  std::vector<Owned<Clip>> clips;
  SceneObject& body = SceneObject::Create("body");
  SceneObject& root = SceneObject::Create("Bip01", &body);
  ClipPlayer& player = body.Add<ClipPlayer>();
  ActorLodPolicy policy;
  LocomotionCalibrator gaits{engine};
  // The animation takes the policy and the calibrator, so both are declared before it.
  AvatarAnimation& animation = body.Add<AvatarAnimation>(policy, gaits);
};

TEST_F(Animation, FeetKeepUpWithTheGround) {
  SceneObject::Create("Bip01 L Foot", &body);
  // The second foot has a prefix and underscores in its name, and must be recognised all the same.
  SceneObject::Create("rig:Bip01_R_Foot", &body);
  ClipState& striding = AddClip("run", 0.8f, 1.2f);
  ClipState& inPlace = AddClip("Walk_Hand", 1, -0.4f, "Bip01 L Foot");
  ClipState& still = AddClip("walk_still", 1);
  gaits.ScheduleCalibration(body);
  StepUntil([&] { return gaits.PendingCount() == 0; });
  EXPECT_EQ(root.LocalPosition().x, 0) << "the template keeps its pose";

  animation.Initialize(body);
  body.SetLocalScale(Vec3(2));
  animation.ObserveMovement({}, {0, 9, 0.24}, 0.1, true);
  // The body moves 0.24 m in 0.1 s, or 2.4 m/s, and the height of 9 is ignored. At scale 2, run
  // covers 1.5 * 2 = 3 m/s and needs a rate of 0.8; the foot of Walk_Hand covers 0.4 * 2 = 0.8 m/s
  // and needs 3. A clip without motion keeps the given 1.25.
  const std::pair<ClipState*, float> rates[] = {{&striding, 0.8f}, {&inPlace, 3}, {&still, 1.25f}};
  for (const auto& [state, rate] : rates) {
    animation.SetMovement(*state, 1.25);
    EXPECT_NEAR(state->speed, rate, 1e-3) << state->name;
  }
}

TEST_F(Animation, ATemplateWhoseMeasurementFailedIsMeasuredWhenItIsAskedForAgain) {
  struct Stubborn : Component {
    Component* CloneTo(SceneObject&, const CloneMap&) const override {
      // The exchange returns false once, so the first clone throws and the later ones succeed. The
      // flag is mutable because cloning is const.
      if (!std::exchange(refused, true)) throw InvalidOperationError("Not yet");
      return nullptr;
    }
    mutable bool refused = false;
  };
  SceneObject::Create("Bip01 L Foot", &body);
  SceneObject::Create("Bip01 R Foot", &body);
  const ClipState& run = AddClip("run", 0.8f, 1.2f);
  body.Add<Stubborn>();
  for (const bool measured : {false, true}) {
    gaits.ScheduleCalibration(body);
    // A failed measurement must leave the queue too, or this wait would not end.
    StepUntil([&] { return gaits.PendingCount() == 0; });
    EXPECT_EQ(gaits.ReferenceFor(run.clip) != nullptr, measured);
  }
}

TEST_F(Animation, AnUnimportantActorIsPosedNowAndThenAndLosesNoTime) {
  ClipState& before = AddClip("wait", 1);
  // The walk covers 1 m in each second, so after the fade the root's x equals the sampled time of
  // the clip.
  ClipState& walk = AddClip("walk", 2, 2);
  animation.Initialize(body);
  animation.PlayVisualClip(before, 0);
  animation.PlayVisualClip(walk, 0.15f);
  std::set<float> poses;
  for (int frame = 1; frame <= 110; ++frame) {
    animation.BeginVisualLod({.rank = 40, .distance = 5, .important = false}, FrameSeconds);
    animation.SampleVisualLod(7, frame * FrameSeconds);
    Step();
    poses.insert(root.LocalPosition().x);
  }
  // Of 110 frames only about 11 give a new pose. The set counts a repeated position once.
  EXPECT_NEAR(double(poses.size()), 11, 1);
  EXPECT_NEAR(walk.time, 0.2, 1e-3);
  animation.BeginVisualLod({.rank = 40, .distance = 5, .important = true}, FrameSeconds);
  Step();
  // The actor has become important, so one step brings the pose from 0.2 up to the present time;
  // what the skipped frames left out is made up.
  EXPECT_NEAR(root.LocalPosition().x, 0.22, 1e-3);

  // Called so that the names may be kept. The removal and the addition below leave their number at
  // two, so a check of the count alone would miss the change.
  animation.Names();
  player.Remove("wait");
  AddClip("bow", 1);
  EXPECT_THAT(animation.Names(), testing::ElementsAre("walk", "bow"));
}

// Skill 3 names combo 2, which does not exist, so the catalog counts two skills. For the second
// family, slot 0 has clip 99, outside the list, and slot 1 has -1, which leaves no clip to play.
constexpr std::string_view Catalog = R"({"schema": 1, "families": ["Hand", "1HS", "2HS", "Dual", "Pole", "Bow", "Fist"],
  "bodies": ["", "", "", "", "", "", "", "", "", "", "", "", "", ""],
  "clips": ["gather", "throw"], "clipSeconds": [1, 0.6], "clipShots": [-1, 0.5],
  "combos": [{"slots": [0, 1], "loop": 1}, {"slots": [0, 1]}],
  "skills": [{"id": 1, "min": 1, "max": 9, "combo": 0}, {"id": 2, "min": 1, "max": 9, "combo": 1}, {"id": 3, "combo": 2}],
  "pawns": [{"body": 4, "slot": 0, "clips": [0, 99, 0, 0, 0, 0, 0]}, {"body": 4, "slot": 1, "clips": [1, -1, 1, 1, 1, 1, 1]}]})";

TEST_F(Animation, ACastIsFittedToTheServersTime) {
  const SkillAnimationCatalog catalog(Catalog);
  EXPECT_EQ(catalog.SkillCount(), 2);
  // The replaced text occurs only in the second combo, which then has four slots and must be
  // refused.
  EXPECT_THROW(SkillAnimationCatalog(Replace(Catalog, "[0, 1]}", "[0, 1, 0, 1]}")), DataError);
  AddClip("Gather", 1), AddClip("throw", 0.6f), AddClip("swing", 1);
  const Names names{"Gather", "throw", "swing"};
  const struct {
    int skill, family;
    double hit;
    // The second case would need a rate near 4 to fit 1.6 s of clips into 0.4 s but gets 3, so the
    // pose is held until 1.6 / 3, past the hit. The third stops at 0.35 and is held until 10. The
    // last has no usable clip and stretches the 1 s swing over 2 s.
    const char* last;
    double lastStart, rate, heldUntil;
  } cases[] = {{1, 0, 2, "throw", 1.3, 1, 2},
               {2, 0, 0.4, "throw", 1 / 3.0, 3, 1.6 / 3},
               {2, 0, 10, "throw", 1 / 0.35, 0.35, 10},
               {2, 1, 2, "swing", 0, 0.5, 2}};
  for (const auto& [skill, family, hit, last, lastStart, rate, heldUntil] : cases) {
    ActorCombatPresentation fight;
    fight.castSkillId = skill;
    fight.castSkillLevel = 55;
    fight.castDuration = hit;
    SkillCastPose pose;
    pose.Resolve(catalog, fight,
                 {1, SkillAnimationCatalog::Body("character-melf"), family, player, names, "", "swing"});
    // Looks slightly after the expected start, so that rounding cannot select the phase before it.
    const SkillCastPose::Phase& phase = pose[pose.PhaseAt(lastStart + 0.01)];
    EXPECT_EQ(phase.clip, last);
    EXPECT_NEAR(phase.start, lastStart, 1e-4);
    EXPECT_NEAR(phase.rate, rate, 1e-4);
    EXPECT_NEAR(fight.castPoseUntil, heldUntil, 1e-4);
    // Only the combo of skill 1 sets a loop, so only there may the first clip repeat to fill the
    // time.
    EXPECT_EQ(pose[0].loops, skill == 1);
  }
}

}  // namespace
}  // namespace orvessa
