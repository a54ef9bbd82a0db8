// The motions of the clip bank: sitting, swimming, and what people say without words.
#include "cast/motions.h"

namespace modelling::cast {
namespace {

/// Changes from the waiting posture to `posture`, and back at the end.
Posture ForAWhile(const Posture& posture, float share) {
  // Waiting is taken at 0 and not at `share`, so that a gesture leaves and rejoins one still
  // posture.
  return Blend(Waiting(Grip::Hand, 0), posture, During(0.18f, 0.8f, 0.18f, share));
}

// Replaces both arms, so a gesture that treats one arm differently must set it after this call.
Posture WithArms(Posture p, const ArmPosture& right) {
  p.rightArm = right;
  p.leftArm = right.Mirrored();
  return p;
}

// For the right arm, with x pointing away from the body; the left one is made with Mirrored().
ArmPosture Raised(Vec3 fist) { return {fist, glm::normalize(Vec3(0.15f, 0.9f, -0.4f)), 0.8f, {1, -0.7f, 0}}; }

// An intermediate posture of SittingDown, PickingUp and KnockedBack, so a change here shows in all
// three.
Posture Crouching() {
  Posture p;
  p.hips = {0, -0.5f, -0.14f};
  p.hipsTurn.x = 24;
  p.chestTurn.x = 22;
  p.headTurn.x = -14;
  p.cloak = {-8, 6, 34};
  return WithArms(p, Holding({0.3f, 1.08f, 0.34f}, {0.5f, 0.6f, 0.6f}));
}

// At 0 this is the last key of SittingDown, which lets the clip of sitting down pass into the one
// of sitting without a jump.
Posture OnGround(float share) {
  Posture p;
  p.hips = {0, -0.86f, -0.2f};
  p.hipsTurn.x = -10;
  p.chestTurn.x = 20 + 1.5f * Wave(share);
  p.headTurn = {-4, 10 * Wave(share), 0};
  p.leftLeg = {{-0.14f, 0, 0.4f}, -14, -8, {-0.3f, 1, 0.3f}};
  p.rightLeg = {{0.15f, 0, 0.5f}, 18, -22, {0.45f, 1, 0.3f}};
  p.cloak = {6, 12, 20};
  p.gathered = 1;
  return WithArms(p, Holding({0.33f, 1.14f, 0.32f}, {0.75f, 0.2f, 0.6f}));
}

Posture SittingDown(float share) {
  return Through({{0, Waiting(Grip::Hand, 0)}, {0.45f, Crouching()}, {0.85f, OnGround(0)}}, share);
}

Posture OnChair(float share) {
  Posture p;
  p.seat = 0.42f;
  p.hips.y = -0.6f;
  p.chestTurn.x = 6 + 1.5f * Wave(share);
  p.headTurn = {-2, 12 * Wave(share), 0};
  p.leftLeg = {{-0.14f, 0, 0.42f}, -10, 0, {0, 1, 1}};
  p.rightLeg = {{0.14f, 0, 0.48f}, 12, 0, {0, 1, 1}};
  p.cloak = {8, 10, 6};
  p.gathered = 0.75f;
  return WithArms(p, Holding({0.3f, 1.06f, 0.28f}, {0.6f, 0.2f, 0.75f}));
}

Posture LeavingChair(float share) {
  // Starts from the seated posture at 0, so that the clip follows on from OnChair and only the
  // changes need to be named.
  Posture leaning = OnChair(0);
  leaning.hips = {0, -0.3f, 0.16f};
  leaning.chestTurn.x = 30;
  // Draws the feet back from 0.42 and 0.48, nearer to the hips, which have moved forward to 0.16
  // to bring the weight over them.
  leaning.leftLeg.sole.z = leaning.rightLeg.sole.z = 0.24f;
  return Through({{0, OnChair(0)}, {0.45f, leaning}, {1, Waiting(Grip::Hand, 0)}}, share);
}

Posture PickingUp(float share) {
  Posture down = Crouching();
  down.hipsTurn.x = 42;
  down.chestTurn = {30, -14, 0};
  down.rightArm = Holding({0.2f, 1.26f, 0.54f}, {0.9f, 0.4f, 0});
  // The same posture at 0.42 and 0.52 keeps the hand down for a tenth of the clip before he rises.
  return Through({{0, Waiting(Grip::Hand, 0)}, {0.42f, down}, {0.52f, down}, {1, Waiting(Grip::Hand, 0)}}, share);
}

Posture Falling(float share) {
  Posture p = WithArms({}, Raised({0.6f, 1.45f + 0.06f * Wave(share), 0.1f}));
  p.chestTurn.x = 6;
  p.headTurn.x = 14;
  // The wave enters the two legs with opposite signs, so one foot rises while the other sinks.
  p.leftLeg = {{-0.14f, 0.2f + 0.05f * Wave(share), 0.12f}, -8, 20};
  p.rightLeg = {{0.14f, 0.1f - 0.05f * Wave(share), -0.16f}, 8, 35};
  BlowCloak(p, 90, 10, 2 * share);
  return p;
}

Posture KnockedBack(float share) {
  Posture flung = WithArms(Falling(0), Holding({0.4f, 1.35f, 0.42f}, {0.6f, 0.7f, 0.3f}));
  flung.hips = {0, 0.16f, -0.12f};
  flung.hipsTurn.x = -24;
  flung.chestTurn.x = 14;
  flung.leftLeg.sole = {-0.14f, 0.36f, 0.36f};
  flung.rightLeg.sole = {0.14f, 0.26f, 0.2f};
  // Drops the blown cloak that comes with Falling(0).
  flung.cloak = {};
  return Through({{0, Posture()}, {0.25f, flung}, {0.55f, Crouching()}, {1, Waiting(Grip::Hand, 0)}}, share);
}

/// Face down in the water.
Posture Prone() {
  // Only trunk and legs are settled here; Swimming and Drowning add the arms, the chest and the
  // head.
  Posture p;
  p.afloat = 1;
  p.hips.z = -0.2f;
  p.hipsTurn.x = 72;
  p.drape = 1;
  p.leftLeg = {{-0.13f, 0.55f, -1.3f}, 0, 130, {-0.3f, -1, 0.2f}};
  p.rightLeg = {{0.13f, 0.55f, -1.3f}, 0, 130, {0.3f, -1, 0.2f}};
  return p;
}

Posture Swimming(float share) {
  // `wide` stays between 0 and 1, which puts the fists 0.14 to 0.54 from the middle. `ahead` runs
  // 0.3 earlier, so the hands go round in a stroke instead of back and forth on one line.
  const float wide = 0.5f + 0.5f * Wave(share - 0.1f), ahead = Wave(share + 0.2f);
  Posture p = WithArms(Prone(),
                       {{0.14f + 0.4f * wide, 1.62f + 0.25f * ahead, 0.24f}, {0.8f, 0.5f, 0}, 0.6f, {1, -0.5f, -0.2f}});
  p.chestTurn.x = -12 - 4 * Wave(share - 0.2f);
  // Positive turns bend forward, so this lifts the face against the 72 of the hips.
  p.headTurn.x = -42;
  // Added to the height from Prone, with opposite signs for the two legs and at twice the pace of
  // the arms.
  p.leftLeg.sole.y += 0.13f * Wave(2 * share);
  p.rightLeg.sole.y -= 0.13f * Wave(2 * share);
  BlowCloak(p, 14, 5, share);
  return p;
}

Posture TreadingWater(float share) {
  Posture p =
      WithArms({}, Holding({0.5f + 0.1f * Wave(share), 1.28f, 0.24f + 0.1f * Wave(share + 0.25f)}, {0.5f, 0, 0.85f}));
  p.afloat = 0.9f;
  p.hipsTurn.x = 10;
  p.headTurn.x = -12;
  p.leftLeg = {{-0.14f, 0.14f + 0.09f * Wave(share), -0.2f + 0.1f * Wave(share + 0.25f)}, -8, 35};
  p.rightLeg = {{0.14f, 0.14f - 0.09f * Wave(share), -0.2f - 0.1f * Wave(share + 0.25f)}, 8, 35};
  BlowCloak(p, 55, 6, share);
  return p;
}

Posture Drowning(float share) {
  Posture adrift = WithArms(Prone(), Holding({0.55f, 1.5f, 0.28f}, {0.8f, 0.5f, 0.2f}));
  adrift.chestTurn.x = 14;
  adrift.headTurn.x = 16;
  adrift.eyesClosed = 1;
  // Goes straight from one posture to the other and does not return, so the clip ends with the
  // body adrift.
  return Blend(TreadingWater(0), adrift, share);
}

Posture Nodding(float share) {
  Posture p;
  // With a wave between -1 and 1 the head goes from 9 - 13 = -4 to 9 + 13 = 22, mostly forward of
  // upright.
  p.headTurn.x = 9 + 13 * Wave(3 * share - 0.25f);
  p.chestTurn.x = 3;
  return ForAWhile(p, share);
}

Posture Refusing(float share) {
  Posture p;
  p.headTurn = {4, 28 * Wave(3 * share), 0};
  // Uses the same wave as the head, so that hand and head swing in step.
  p.rightArm = Raised({0.3f + 0.07f * Wave(3 * share), 1.36f, 0.32f});
  return ForAWhile(p, share);
}

Posture Bowing(float share) {
  Posture p;
  p.hips = {0, -0.02f, -0.08f};
  p.hipsTurn.x = 22;
  p.chestTurn.x = 24;
  p.headTurn.x = 12;
  p.rightArm = Holding({0, 1.2f, 0.22f}, {-0.5f, 0.5f, 0.7f});
  p.rightArm.elbow = {1, -0.6f, 0.2f};
  // Negative x is outwards on the left side, so this moves the arm away from the bending body.
  p.leftArm.fist.x -= 0.1f;
  // Like ForAWhile, but with longer changes, since a bow should go down and come up slowly.
  return Blend(Waiting(Grip::Hand, 0), p, During(0.35f, 0.6f, 0.35f, share));
}

Posture Cheering(float share) {
  const float pump = Wave(3 * share);
  Posture p = WithArms({}, Raised({0.38f, 1.84f + 0.07f * pump, 0.1f}));
  p.hips.y = -0.03f + 0.02f * pump;
  p.chestTurn.x = -8;
  p.headTurn.x = -14;
  return ForAWhile(p, share);
}

Posture Pointing(float share) {
  Posture p;
  p.chestTurn = {4, -18, 0};
  // Nearly undoes the chest's turn of -18, so the face still looks ahead.
  p.headTurn.y = 16;
  p.rightArm = {{0.36f, 1.56f, 0.52f + 0.03f * Wave(2 * share)}, glm::normalize(Vec3(0.2f, 0.7f, 0.7f)), 1, {1, -1, 0}};
  return ForAWhile(p, share);
}

Posture Shrugging(float share) {
  Posture p = WithArms({}, Holding({0.46f, 1.2f + 0.03f * Wave(2 * share), 0.24f}, {0.7f, 0.7f, 0}));
  p.headTurn = {0, 8 * Wave(share), 12};
  return ForAWhile(p, share);
}

Posture HandsOnHips(float share) {
  Posture p = WithArms({}, {{0.23f, 1.03f, 0.05f}, glm::normalize(Vec3(0.3f, -0.3f, 0.9f)), 1, {1, 0, -0.2f}});
  p.hips.x = 0.03f;
  p.chestTurn.x = -4;
  p.headTurn = {-4, 24 * Wave(share), 0};
  // The pitch runs between 0 and -18, so the foot taps to one side of level only.
  p.leftLeg.pitch = -9 - 9 * Wave(5 * share);
  return ForAWhile(p, share);
}

Posture Laughing(float share) {
  // This posture has already been blended with waiting, so Laughing adds to it and does not call
  // ForAWhile again. `fit` fades the additions in and out.
  Posture p = HandsOnHips(share);
  const float fit = During(0.2f, 0.75f, 0.15f, share);
  p.chestTurn.x += fit * (-7 + 4 * Wave(7 * share));
  p.headTurn = glm::mix(p.headTurn, Vec3(-18, 0, 0), fit);
  p.eyesClosed = fit;
  return p;
}

Posture Clapping(float share) {
  // Each fist stays between 0.035 and 0.165 from the middle, so the mirrored hands meet without
  // crossing.
  Posture p = WithArms({}, Holding({0.1f + 0.065f * Wave(6 * share), 1.3f, 0.33f}, {0.2f, 1, 0.1f}));
  return ForAWhile(p, share);
}

Posture Grieving(float share) {
  Posture p;
  p.chestTurn.x = 13 + 2 * Wave(5 * share);
  p.headTurn.x = 26;
  p.eyesClosed = 1;
  p.rightArm = Holding({0.06f, 1.56f, 0.24f}, {0.9f, 0.3f, 0});
  p.rightArm.elbow = {0.4f, -1, 0.3f};
  return ForAWhile(p, share);
}

Posture Dancing(float share) {
  const float beat = Wave(4 * share);
  Posture p;
  p.hips = {0.06f * beat, -0.05f + 0.025f * Wave(8 * share + 0.25f), 0};
  p.hipsTurn = {0, 14 * beat, 5 * beat};
  p.chestTurn = {0, -8 * beat, -11 * beat};
  // A positive beat moves the hips to the right and lifts the left foot, a negative one does the
  // opposite. One foot is therefore on the ground at any moment.
  p.leftLeg.sole += Vec3(0, 0.16f, 0.1f) * std::max(0.0f, beat);
  p.rightLeg.sole += Vec3(0, 0.16f, 0.1f) * std::max(0.0f, -beat);
  p.rightArm = Raised({0.5f, 1.5f + 0.26f * beat, 0.2f});
  p.leftArm = Raised({0.5f, 1.5f - 0.26f * beat, 0.2f}).Mirrored();
  BlowCloak(p, 16, 10, 4 * share);
  p = ForAWhile(p, share);
  // Set after the blend, which would otherwise wind the turn back at the end. A full 360 leaves
  // the dancer facing as he began.
  p.spin = 360 * Ease(0.4f, 0.75f, share);
  return p;
}

Posture Kneeling(float share) {
  Posture p;
  p.hips = {0, -0.45f, -0.05f};
  p.headTurn.x = -12;
  p.leftLeg = {{-0.13f, 0, 0.34f}, -6};
  // The right sole is far behind and steeply pitched while the hips sink by 0.45, which puts him
  // on the right knee.
  p.rightLeg = {{0.12f, 0, -0.58f}, 0, 78, {0, -0.6f, 1}};
  p.rightArm = Holding({0.2f, 1.4f, 0.5f}, {0.3f, 0.95f, 0});
  p.cloak = {6, 26, 66};
  return ForAWhile(p, share);
}

}  // namespace

Posture Greeting(float share) {
  Posture p;
  p.chestTurn.z = 4;
  p.headTurn = {-3, 0, -5};
  p.rightArm = Raised({0.46f + 0.1f * Wave(4 * share), 1.7f, 0.16f});
  return ForAWhile(p, share);
}

std::vector<Motion> BankMotions() {
  // Plays a motion from its end to its start, so Stand_ begins in the very posture in which Sit_
  // ends. The pointer is captured by value, since the result outlives this call.
  const auto backwards = [](Posture (*motion)(float)) { return [motion](float share) { return motion(1 - share); }; };
  // Several clips share a motion and differ in the numbers beside it: Grieving serves both
  // Social_sad_ and Social_shy_, so a change to it alters both.
  return {{"Sit_", 2.5f, 10, SittingDown},
          {"SitWait_", 6, 3, OnGround},
          {"Stand_", 2.5f, 10, backwards(SittingDown)},
          {"ChairWait_", 6, 3, OnChair},
          {"ChairStand_", 1.2f, 12, LeavingChair},
          {"Rebirth_", 2.6f, 14, backwards(Dying)},
          {"DamageFly_", 1.2f, 20, KnockedBack},
          {"PicItem_", 1, 18, PickingUp},
          {"Falling_", 0.8f, 15, Falling},
          {"Swim_", 1.4f, 14, Swimming},
          {"SwimWait_", 1.8f, 8, TreadingWater},
          {"SwimDeath_", 2, 8, Drowning},
          {"Gather_", 1.2f, 12, Gathering},
          {"Throw_", 0.8f, 22, Throwing},
          {"Social_Nod_", 2, 15, Greeting},
          {"Social_Victory_", 2.2f, 14, Cheering},
          {"social_atk_", 2, 10, Pointing},
          {"Social_no_", 1.8f, 15, Refusing},
          {"Social_yes_", 1.6f, 15, Nodding},
          {"Social_bow_", 2.2f, 10, Bowing},
          {"Social_unaware_", 2, 10, Shrugging},
          {"Social_waiting_a_", 3.4f, 10, HandsOnHips},
          {"Social_laugh_", 2.4f, 15, Laughing},
          {"Social_clap_", 2.4f, 15, Clapping},
          {"Social_dance_", 4.4f, 15, Dancing},
          {"Social_sad_", 3, 10, Grieving},
          {"Social_charming_", 2.8f, 12, Greeting},
          {"Social_shy_", 2.2f, 10, Grieving},
          {"Social_Couple_Bow_", 2.6f, 10, Bowing},
          {"Social_Couple_Hifive_", 1.6f, 14, Pointing},
          {"Social_Couple_Dance_", 5, 14, Dancing},
          {"Social_Propose_", 3.4f, 10, Kneeling},
          {"Social_Provocation_", 2, 15, Laughing},
          {"Social_Beauty_", 3, 10, HandsOnHips}};
}

}  // namespace modelling::cast
