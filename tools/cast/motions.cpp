/*
 * Describes how people move and turns it into clips. A motion is a function from the share of the
 * clip that has passed, 0 to 1, to a Posture, which says where fists, feet and turns should be.
 * Steady motions add waves that complete whole cycles, so the end meets the start; single actions
 * go through key postures at given shares. BodyMotions and NpcMotions pair these functions with
 * names, lengths and frame rates, and Performed samples one on a figure. The functions keep no
 * state, so a share can be asked for in any order.
 */
#include "cast/motions.h"

#include <array>

namespace modelling::cast {
namespace {

// An attack lasts one second, so the shares of its keys can be read as seconds.
constexpr float WaitSeconds = 8, WalkSeconds = 0.92f, RunSeconds = 0.68f, GuardSeconds = 1.6f, AttackSeconds = 1;
constexpr float DeathSeconds = 1.8f;

/// Standing upright, holding the weapon at rest.
Posture Carrying(Grip grip) {
  // Arms are described as right ones, and Mirrored turns them into left ones. For Grip::Hand the
  // default posture stays as it is.
  Posture p;
  const ArmPosture lowered = Holding({0.32f, 0.9f, 0.09f}, {0.1f, -0.72f, 0.68f});
  switch (grip) {
    case Grip::Hand: break;
    case Grip::Sword:
      p.rightArm = lowered;
      p.leftArm = Loose({0.345f, 0.92f, 0.09f}).Mirrored();
      break;
    case Grip::Lamp:
      p.rightArm = lowered;
      p.leftArm = Loose({0.46f, 1.24f, 0.26f}).Mirrored();
      // Set after mirroring, so x is already that of the left side.
      p.leftArm.elbow = {-0.25f, -1, -0.5f};
      break;
    case Grip::Greatsword: p.rightArm = Holding({0.27f, 1.2f, 0.28f}, {0.06f, 0.78f, -0.62f}); break;
    case Grip::Dual:
      p.rightArm = lowered;
      p.leftArm = lowered.Mirrored();
      break;
    case Grip::Pole: p.rightArm = Holding({0.37f, 1.08f, 0.22f}, {0.02f, 1, 0.04f}); break;
    case Grip::Bow: p.leftArm = Holding({0.35f, 0.98f, 0.2f}, {0.04f, 0.8f, 0.55f}).Mirrored(); break;
  }
  return p;
}

struct Gait {
  float stride;    // distance that the ground passes under a foot
  float grounded;  // fraction of the cycle during which the foot is on the ground
  float lift, crouch, bounce, lean, wind;
  float armSwing, armRaise;
};

// More than half the cycle on the ground: both feet stand for 0.56 * 2 - 1 = 0.12 of it.
constexpr Gait Walk{0.76f, 0.56f, 0.05f, 0.026f, 0.02f, 4, 15, 0.17f, 0.02f};
// Less than half on the ground, so both feet are in the air for 0.4 of the cycle. The negative
// bounce makes the hips lowest over the standing foot, where a walk has them highest.
constexpr Gait Run{0.96f, 0.3f, 0.24f, 0.055f, -0.028f, 13, 38, 0.19f, 0.2f};

LegPosture Step(const Gait& gait, float sign, float share) {
  const float t = share - std::floor(share), air = Saturate((t - gait.grounded) / (1 - gait.grounded));
  // In the air the foot leaves and arrives at nearly the ground's pace, so that it neither skids nor stubs.
  const float carried = 0.5f * (1 - gait.grounded) / gait.grounded * air * (1 - air) * (1 - 2 * air);
  const float along = t < gait.grounded ? 0.5f - t / gait.grounded : Ease(0, 1, air) - 0.5f - carried;
  // Rises as the foot rolls off and fades during the flight. In a walk it starts at 0.35 of the
  // cycle, is full at 0.61 and gone by 0.85.
  const float onToes = Ease(0.62f * gait.grounded, gait.grounded + 0.05f, t) * Ease(0.85f, gait.grounded + 0.1f, t);
  // Full at both 0 and 1, so the foot lands with its toes up and there is no jump where the cycle
  // wraps.
  const float onHeel = Ease(0.16f * gait.grounded, 0, t) + Ease(0.8f, 1, t);
  // The exponent moves the highest point forward, to about 0.42 of the flight.
  const float height = gait.lift * std::sin(std::pow(air, 0.8f) * Pi);
  return {{0.085f * sign, height, along * gait.stride - 0.06f}, 4 * sign, 48 * onToes - 14 * onHeel};
}

/// `swing` is 1 while the arm is in front.
void SwingArm(ArmPosture& arm, const Gait& gait, float swing, float freedom) {
  // Only a hanging arm is raised: full for a fist below 0.9, none above 1.1. It has to be read
  // before the next line moves the fist. Running lifts a resting fist by about 0.17 and brings it
  // 0.11 forward.
  const float raise = gait.armRaise * Ease(1.1f, 0.9f, arm.fist.y);
  arm.fist += Vec3(0, raise * (0.85f + 0.3f * swing * freedom) + 0.02f * Square(swing) * freedom,
                   gait.armSwing * swing * freedom + 0.55f * raise);
  arm.fist.x *= 1 - 0.7f * raise * freedom;
  arm.elbow.x *= 1 - 2.5f * raise;
}

Posture Striding(const Gait& gait, Grip grip, float share) {
  Posture p = Carrying(grip);
  const float swing = Wave(share + 0.25f);  // 1 while the left foot is in front
  // 1 when either foot is halfway through its time on the ground, which happens twice in a cycle.
  const float passing = Wave(2 * (share - gait.grounded / 2) + 0.25f);
  p.hips = {-0.012f * Wave(share), -gait.crouch + gait.bounce * passing, 0};
  // The yaws of hips, chest and head are 7, -14 and 7, which add up to zero, so the face keeps
  // pointing ahead while the body twists.
  p.hipsTurn = {gait.lean * 0.4f, 7 * swing, -2 * Wave(share)};
  p.chestTurn = {gait.lean * 0.6f, -14 * swing, 2 * Wave(share)};
  p.headTurn = {-gait.lean * 0.7f, 7 * swing, 0};
  p.leftLeg = Step(gait, -1, share);
  // Half a cycle behind the left foot. Each arm swings against the leg on its side.
  p.rightLeg = Step(gait, 1, share + 0.5f);
  const bool burdened = grip == Grip::Greatsword || grip == Grip::Pole;
  // With a sword the left hand may well carry a lantern, which must not be flung about.
  const bool leftIsCareful = grip == Grip::Sword || grip == Grip::Bow;
  if (leftIsCareful) p.leftArm.fist.x -= 0.04f;
  SwingArm(p.leftArm, gait, -swing, leftIsCareful ? 0.4f : 1);
  SwingArm(p.rightArm, gait, swing, burdened ? 0.15f : grip == Grip::Hand ? 1 : 0.6f);
  if (grip == Grip::Pole) p.rightArm.blade = {-0.04f, 1, 0.2f + gait.lean * 0.03f};
  // Lifts the tip of a lowered blade, from -0.72 to about -0.48 in a walk and 0.33 in a run.
  if (grip == Grip::Sword || grip == Grip::Dual) p.rightArm.blade.y += 0.15f + 4.5f * gait.armRaise;
  if (grip == Grip::Dual) p.leftArm.blade.y += 0.15f + 4.5f * gait.armRaise;
  p.lanternSwing = {gait.wind * (0.25f + 0.3f * Wave(2 * share)), 0, 5 * Wave(share - 0.15f) - 0.15f * gait.wind};
  BlowCloak(p, gait.wind, gait.wind * 0.2f, 2 * share);
  return p;
}

/// The left foot and shoulder lead; the head keeps looking ahead.
Posture Braced(float hipsYaw, Vec3 chestTurn, float lunge = 0) {
  // The feet stay planted, and `lunge` moves the hips over them and lowers them as well: 0.14 puts
  // them at -0.124. The head takes back 85% of the yaw, so a body turned by 46 degrees leaves it 7
  // off the front.
  Posture p;
  p.hips = {0, -0.075f - 0.35f * std::abs(lunge), lunge};
  p.hipsTurn = {4, hipsYaw, 0};
  p.chestTurn = chestTurn;
  p.headTurn = {-0.7f * chestTurn.x, -0.85f * (hipsYaw + chestTurn.y), 0};
  p.leftLeg = {{-0.14f, 0, 0.25f}, 0};
  p.rightLeg = {{0.16f, 0, -0.2f}, 38};
  p.leftArm = Loose({0.38f, 1.1f, 0.16f}).Mirrored();
  p.lanternSwing.x = -120 * lunge;
  BlowCloak(p, 10 + 70 * std::abs(lunge), 0, 0);
  return p;
}

Posture With(Posture p, const ArmPosture& right) {
  p.rightArm = right;
  // A raised fist turns the elbow outwards. This replaces the elbow that was passed, so callers
  // that want another one set it afterwards.
  if (right.fist.y > 1.4f) p.rightArm.elbow = {1, -0.5f, 0.2f};
  return p;
}

Posture With(Posture p, const ArmPosture& right, const ArmPosture& leftAsRight) {
  // The left arm is also given as a right one and goes through the overload above, so a raised
  // left fist gets the same elbow, mirrored.
  p.leftArm = With(p, leftAsRight).rightArm.Mirrored();
  return With(p, right);
}

Posture InBothHands(Posture p, const ArmPosture& right, float apart) {
  // The left fist isn't set here; bothHands and `apart` tie it to the weapon. Swords and fishing
  // rods pass a negative distance, poles a positive one.
  p.bothHands = 1;
  p.apart = apart;
  p.leftArm.elbow = {-0.7f, -1, 0};
  return With(p, right);
}

// The five stages of a cut, in order: the fist goes from a height of 1.08 to 1.66, then down
// through 1.56 and 1.2 to 1.04. The sword and both hands of Dual share them.
const ArmPosture SwordReady = Holding({0.28f, 1.08f, 0.3f}, {-0.1f, 0.7f, 0.7f});
const ArmPosture SwordRaised = Holding({0.36f, 1.66f, 0.04f}, {0.15f, 0.55f, -0.8f});
const ArmPosture SwordFalling = Holding({0.26f, 1.56f, 0.4f}, {0.15f, 0.95f, 0.3f});
const ArmPosture SwordStruck = Holding({0.16f, 1.2f, 0.5f}, {0.1f, 0.15f, 1});
const ArmPosture SwordSpent = Holding({0.02f, 1.04f, 0.38f}, {-0.55f, -0.3f, 0.75f});
const ArmPosture FistReady = Holding({0.17f, 1.3f, 0.26f}, {-0.3f, 0.8f, -0.4f});
const ArmPosture BowOut = Holding({0.66f, 1.45f, 0.26f}, {0, 1, 0.08f});

// The stance from which each attack starts and to which it returns, so that OnGuard and Attacking
// join without a jump.
Posture Guarding(Grip grip) {
  switch (grip) {
    case Grip::Hand: return With(Braced(18, {6, 0, 0}), FistReady, Holding({0.22f, 1.32f, 0.36f}, FistReady.blade));
    case Grip::Greatsword:
      return InBothHands(Braced(14, {4, -8, 0}), Holding({0.06f, 1.14f, 0.36f}, {0.1f, 0.78f, 0.6f}), -0.11f);
    case Grip::Dual: return With(Braced(12, {6, -6, 0}), SwordReady, Holding({0.3f, 1.1f, 0.32f}, {0.1f, 0.5f, 0.85f}));
    case Grip::Pole:
      return InBothHands(Braced(30, {4, 8, 0}), Holding({0.24f, 1.02f, 0.12f}, {-0.62f, 0.28f, 0.76f}), 0.32f);
    case Grip::Bow:
      return With(Braced(36, {3, 14, 0}), Loose({0.08f, 1.08f, 0.24f}),
                  Holding({0.42f, 1.08f, 0.28f}, {0.4f, 0.8f, 0.4f}));
    // Also covers the lamp, which is carried with a sword in the right hand.
    default: return With(Braced(14, {4, -4, 0}), SwordReady);
  }
}

Posture Shooting(float share) {
  const Posture guard = Guarding(Grip::Bow), side = Braced(42, {-2, 24, 0});
  const auto drawing = [&](Vec3 fist) {
    Posture p = With(side, Loose(fist), BowOut);
    // Replaces the elbows that With set, as both fists are above 1.4.
    p.leftArm.elbow = {-0.2f, -1, -0.4f};
    p.rightArm.elbow = {1, 0.1f, 0.5f};
    return p;
  };
  const Vec3 cheek(0.04f, 1.53f, 0.17f);
  // The equal postures at 0.42 and 0.52 hold the aim. The short step to 0.58 is the release, in
  // which the hand flies back from the cheek.
  return Through({{0, guard},
                  {0.2f, drawing({-0.26f, 1.42f, 0.27f})},
                  {0.42f, drawing(cheek)},
                  {0.52f, drawing(cheek)},
                  {0.58f, drawing({0.26f, 1.54f, 0.14f})},
                  {0.72f, drawing({0.3f, 1.48f, 0.14f})},
                  {1, guard}},
                 share);
}

Posture Whirling(float share) {
  const Posture guard = Guarding(Grip::Sword);
  Posture wound = With(Braced(25, {8, 35, 0}, -0.04f), Holding({0.48f, 1.2f, 0.05f}, {0.8f, 0.15f, -0.5f}));
  Posture flying =
      With(Braced(5, {4, 0, 0}), Holding({0.66f, 1.3f, 0.2f}, {0.9f, 0.05f, 0.45f}), Loose({0.6f, 1.25f, 0}));
  // Hips and feet rise together, so the body leaves the ground instead of stretching.
  flying.hips.y += 0.14f;
  flying.leftLeg.sole = {-0.12f, 0.14f, 0.1f};
  flying.rightLeg.sole = {0.12f, 0.18f, -0.12f};
  BlowCloak(flying, 62, 0, 0);
  const Posture landed = With(Braced(0, {14, -28, 0}, 0.12f), SwordSpent);
  Posture p = Through({{0, guard}, {0.22f, wound}, {0.4f, flying}, {0.52f, flying}, {0.7f, landed}, {1, guard}}, share);
  // One full turn between the windup at 0.22 and the landing at 0.7. It stays at -360 afterwards,
  // which looks the same as 0, so the clip ends facing as it began.
  p.spin = -360 * Ease(0.24f, 0.68f, share);
  return p;
}

Posture Casting(float share) {
  // Chosen so that the throw's own shot falls on CastShot. Were CastShot 0.6 and ThrowShot 0.2,
  // this would be 0.5, and at 0.6 the throw would be (0.6 - 0.5) / 0.5 = 0.2 through.
  constexpr float Thrown = (CastShot - ThrowShot) / (1 - ThrowShot);
  if (share > Thrown) return Throwing((share - Thrown) / (1 - Thrown));
  // The hands are fully up after 40% of the gathering. Gathering ends in the posture in which it
  // starts, which is also the first key of Throwing, so the two parts join.
  return Blend(Posture(), Gathering(share / Thrown), 2.5f * share / Thrown);
}

Posture Riding(float lean, float share) {
  Posture p;
  p.astride = 1;
  p.hipsTurn.x = 0.5f * lean;
  p.chestTurn.x = 0.5f * lean + 1.5f * Wave(share);
  // Takes back most of the lean: at 22 degrees the head is left 4.4 forward.
  p.headTurn.x = -0.8f * lean;
  p.leftLeg = {{-0.44f, 0.36f, 0.16f}, -16, 8, {-0.7f, 0.4f, 1}};
  p.rightLeg = {{0.44f, 0.36f, 0.16f}, 16, 8, {0.7f, 0.4f, 1}};
  p.rightArm = Holding({0.3f, 1.1f + 0.008f * Wave(share), 0.3f}, {0.35f, 0.85f, 0.4f});
  p.leftArm = p.rightArm.Mirrored();
  // Moves the left fist after mirroring, so that the two hands don't hold the same height.
  p.leftArm.fist += Vec3(-0.06f, 0.1f, 0);
  BlowCloak(p, 0, 4, share);
  p.cloak += Vec3(14, 30, 38 - lean);
  p.gathered = 0.9f;
  return p;
}

/// `raised` is 0 with the rod over the water and 1 with it upright.
Posture Angling(float raised, float aside = 0) {
  // Values outside 0 to 1 are used too. The rod points 28 degrees upwards at 0 and 83 at 1; the
  // 1.5 of a cast gives 110.5, which is behind the shoulder.
  const Vec3 fist(0.12f, 1.08f + 0.26f * raised, 0.34f - 0.08f * raised);
  return InBothHands(Braced(14, {5 - 14 * raised, aside - 10, 0}, -0.05f * raised),
                     Holding(fist, Turn({-28 - 55 * raised, 0, 0}) * Vec3(0, 0, 1)), -0.14f);
}

void AddFishing(std::vector<Motion>& motions) {
  const auto cast = [](float share) {
    return Through({{0, Angling(0.2f)}, {0.4f, Angling(1.5f, 20)}, {0.58f, Angling(-0.25f)}, {1, Angling(0)}}, share);
  };
  // The ends fit together: the cast finishes with the rod at 0, where the wait begins, and both
  // the pull and the end start at 0.3. The last one returns to the plain posture.
  motions.insert(
      motions.end(),
      {{"Fishing_Fly_", 1.4f, 15, cast},
       {"Fishing_wait_", 3, 4, [](float share) { return Angling(0.04f * Wave(share)); }},
       {"Fishing_pull_", 1, 12, [](float share) { return Angling(0.3f + 0.6f * During(0.3f, 0.4f, 0.3f, share)); }},
       {"Fishing_control_", 1.2f, 12,
        [](float share) { return Angling(0.35f + 0.1f * Wave(2 * share), 14 * Wave(share)); }},
       {"Fishing_end_", 1.2f, 12,
        [](float share) { return Through({{0, Angling(0.3f)}, {0.35f, Angling(1.1f)}, {1, Posture()}}, share); }}});
}

/// Adds the five motions that exist for every grip, under these names.
void AddForGrip(std::vector<Motion>& motions, Grip grip, const std::array<std::string, 5>& names) {
  // The names are taken in the order wait, walk, run, attack, guard. Eight seconds at 7.5 frames
  // make 60, which puts the blinks of Waiting on frames 12, 36 and 51; another length or rate
  // could step over them, as they are so short.
  motions.insert(motions.end(), {{names[0], WaitSeconds, 7.5f, std::bind_front(Waiting, grip)},
                                 {names[1], WalkSeconds, 26, std::bind_front(Walking, grip)},
                                 {names[2], RunSeconds, 47, std::bind_front(Running, grip)},
                                 {names[3], AttackSeconds, 24, std::bind_front(Attacking, grip)},
                                 {names[4], GuardSeconds, 5, std::bind_front(OnGuard, grip)}});
}

}  // namespace

// Postures know nothing of a figure's build; Standing applies them to it, so one motion serves all
// figures.
Clip Performed(const Figure& figure, const Motion& motion, std::string name) {
  return Record(std::move(name), motion.seconds, motion.framesPerSecond,
                [&](float share) { return Standing(figure, motion.postureAt(share)); });
}

Posture Waiting(Grip grip, float share) {
  Posture p = Carrying(grip);
  const float breath = Wave(2 * share), sway = Wave(share);
  // Looks aside twice in the clip.
  const float toLeft = During(0.26f, 0.4f, 0.09f, share), toRight = During(0.68f, 0.78f, 0.08f, share);
  p.hips = {0.016f + 0.01f * sway, -0.005f, 0};
  p.hipsTurn = {0, -4 + 1.5f * sway, 2.2f + sway};
  // The sideways tilts of hips, chest and head nearly cancel, so the weight shifts while the head
  // stays upright.
  p.chestTurn = {-1.5f - 1.6f * breath, 2 - 4 * toLeft + 4 * toRight, -3.4f - sway};
  p.headTurn = {3 + breath + 2 * toLeft - 3 * toRight, -18 * toLeft + 18 * toRight, 1.5f};
  // Each blink lies on a frame.
  for (const float blink : {0.2f, 0.6f, 0.85f}) p.eyesClosed += During(blink, blink, 0.01f, share);
  for (ArmPosture* arm : {&p.leftArm, &p.rightArm}) arm->fist.z += 0.008f * breath;
  // The lamp hangs from the left hand, so it is raised only for the look to the left.
  if (grip == Grip::Lamp) p.leftArm.fist.y += 0.06f * toLeft;
  p.lanternSwing = {2.5f * Wave(3 * share), 14 * sway, 3 * Wave(4 * share + 0.2f)};
  BlowCloak(p, 3.5f + 1.5f * sway, 2.6f, 3 * share);
  return p;
}

Posture Walking(Grip grip, float share) { return Striding(Walk, grip, share); }

Posture Running(Grip grip, float share) { return Striding(Run, grip, share); }

Posture OnGuard(Grip grip, float share) {
  // Small waves on top of the guard, all zero at both ends of the clip.
  Posture p = Guarding(grip);
  p.hips.y += 0.012f * Wave(share);
  p.chestTurn.x += 1.5f * Wave(share);
  BlowCloak(p, 10, 3, share);
  return p;
}

Posture Attacking(Grip grip, float share) {
  const Posture guard = Guarding(grip);
  // Four stages for the body, which the one-handed sword uses in full: the chest turns from 24
  // degrees to -30 while the hips move from behind the feet to in front of them.
  const Posture wound = Braced(22, {-6, 24, 0}, -0.05f), half = Braced(12, {4, 0, 0}, 0.05f);
  const Posture struck = Braced(0, {14, -22, 0}, 0.14f), spent = Braced(-2, {16, -30, 0}, 0.13f);
  switch (grip) {
    case Grip::Bow: return Shooting(share);
    case Grip::Hand: {
      const ArmPosture back = Holding({0.26f, 1.26f, 0.12f}, {-0.2f, 1, 0}),
                       out = Holding({0.3f, 1.5f, 0.56f}, {-0.7f, 0.7f, 0});
      // StrikeShot is also what the catalog of skills gives as the moment of the blow. As keys
      // must ascend, it has to stay between 0.42 and 0.6 to fit all three grips that use it.
      return Through({{0, guard},
                      {0.32f, With(wound, back, FistReady)},
                      {StrikeShot, With(struck, out, back)},
                      {0.62f, With(spent, out, back)},
                      {1, guard}},
                     share);
    }
    case Grip::Greatsword: {
      const auto swung = [](const Posture& p, Vec3 fist, Vec3 blade) {
        return InBothHands(p, Holding(fist, blade), -0.11f);
      };
      return Through({{0, guard},
                      {0.32f, swung(wound, {0.2f, 1.6f, 0.2f}, {0.3f, 0.6f, -0.75f})},
                      {0.43f, swung(half, {0.06f, 1.58f, 0.42f}, {0.05f, 0.95f, 0.3f})},
                      {0.52f, swung(struck, {0.08f, 1.22f, 0.47f}, {0.3f, 0.15f, 1})},
                      {0.64f, swung(spent, {0.04f, 1.12f, 0.42f}, {0.25f, -0.08f, 0.9f})},
                      {1, guard}},
                     share);
    }
    case Grip::Pole: {
      // The hands are 0.42 apart when drawn back and 0.16 when the thrust is out, so the pole
      // slides through one of them.
      const Posture back =
          InBothHands(Braced(36, {0, 14, 0}, -0.07f), Holding({0.36f, 1.06f, 0.04f}, {-0.75f, 0.16f, 0.64f}), 0.42f);
      const Posture out =
          InBothHands(Braced(22, {12, 2, 0}, 0.17f), Holding({0.06f, 1.2f, 0.34f}, {-0.4f, 0.22f, 0.9f}), 0.16f);
      return Through({{0, guard}, {0.34f, back}, {StrikeShot, out}, {0.6f, out}, {1, guard}}, share);
    }
    case Grip::Dual:
      // The right arm comes first in each pair. It strikes at 0.37, the left one at 0.66, each
      // while the other is between blows.
      return Through({{0, guard},
                      {0.2f, With(wound, SwordRaised, SwordReady)},
                      {0.29f, With(half, SwordFalling, SwordReady)},
                      {0.37f, With(struck, SwordStruck, SwordFalling)},
                      {0.48f, With(spent, SwordSpent, SwordRaised)},
                      {0.57f, With(half, SwordReady, SwordFalling)},
                      {0.66f, With(Braced(20, {14, 16, 0}, 0.13f), SwordReady, SwordStruck)},
                      {1, guard}},
                     share);
    default:
      return Through({{0, guard},
                      {0.3f, With(wound, SwordRaised)},
                      {0.42f, With(half, SwordFalling)},
                      {StrikeShot, With(struck, SwordStruck)},
                      {0.62f, With(spent, SwordSpent)},
                      {1, guard}},
                     share);
  }
}

Posture Gathering(float share) {
  // Zero at shares 0 and 1. Added on the right and subtracted on the left, which is mirrored
  // afterwards, it moves both fists sideways together while one rises and the other sinks.
  const Vec3 circle(0.02f * Wave(share + 0.25f) - 0.02f, 0.03f * Wave(share), 0), upright(0.15f, 1, 0.1f);
  Posture p = With(Braced(14, {-4, 4, 0}, -0.03f), Holding(Vec3(0.27f, 1.3f, 0.33f) + circle, upright),
                   Holding(Vec3(0.27f, 1.3f, 0.33f) - circle, upright));
  p.headTurn.x += 8;
  BlowCloak(p, 20, 7, 2 * share);
  return p;
}

Posture Throwing(float share) {
  const ArmPosture out = Holding({0.2f, 1.42f, 0.56f}, {0.1f, 0.85f, 0.5f}),
                   back = Holding({0.32f, 1.4f, 0.2f}, {0.2f, 1, -0.1f});
  const Posture thrown = With(Braced(6, {10, -6, 0}, 0.12f), out, out);
  // ThrowShot has to lie between 0.16 and 0.55. The repeated posture holds the hands out for a
  // moment after the spell has left.
  return Through({{0, Gathering(0)},
                  {0.16f, With(Braced(16, {-9, 6, 0}, -0.06f), back, back)},
                  {ThrowShot, thrown},
                  {0.55f, thrown},
                  {1, Posture()}},
                 share);
}

Posture Dying(float share) {
  Posture hit, kneeling, lying;
  hit.hips = {0, -0.03f, -0.05f};
  hit.chestTurn.x = -14;
  hit.headTurn.x = -18;
  hit.rightArm = Holding({0.42f, 1.05f, 0.2f}, {0.6f, 0.2f, 0.7f});
  hit.leftArm = hit.rightArm.Mirrored();

  kneeling.hips = {0, -0.46f, 0.02f};
  kneeling.hipsTurn.x = 6;
  kneeling.chestTurn.x = 16;
  kneeling.headTurn.x = 26;
  kneeling.leftLeg = {{-0.13f, 0, -0.52f}, 0, 80, {0, -0.6f, 1}};
  kneeling.rightLeg = {{0.13f, 0, -0.5f}, 0, 80, {0, -0.6f, 1}};
  kneeling.rightArm = Holding({0.36f, 0.95f, 0.16f}, {0.7f, 0.25f, 0.6f});
  kneeling.leftArm = kneeling.rightArm.Mirrored();
  kneeling.cloak = {0, 22, 62};
  kneeling.eyesClosed = 1;

  // Copies the finished kneeling posture, so what isn't replaced below, such as the closed eyes,
  // carries over.
  lying = kneeling;
  lying.hips = {0, -0.86f, 0.22f};
  lying.hipsTurn.x = 89;
  lying.chestTurn.x = 0;
  lying.headTurn = {0, 70, 0};
  lying.leftLeg = {{-0.2f, 0, -1.16f}, 0, 125, {-1, -0.1f, 0.1f}};
  lying.rightLeg = {{0.14f, 0, -1.24f}, 0, 125, {1, -0.1f, 0.1f}};
  lying.rightArm = {{0.52f, 1.62f, 0.08f}, {0.6f, 0.8f, 0}, 1, {1, -0.6f, 0}};
  lying.leftArm = {{-0.48f, 1.0f, 0.08f}, {-0.9f, -0.3f, 0}, 1, {-1, 0.3f, 0}};
  lying.cloak = {3, -3, -10};
  lying.drape = 1;

  // The chest lifts by 7 degrees for a moment and drops again, like a body that bounces on the
  // ground. The last key is at 0.95, so the clip ends at rest.
  Posture rebound = lying;
  rebound.chestTurn.x = -7;
  return Through({{0, Posture()},
                  {0.1f, hit},
                  {0.42f, kneeling},
                  {0.52f, kneeling},
                  {0.78f, lying},
                  {0.85f, rebound},
                  {0.95f, lying}},
                 share);
}

std::vector<Motion> BodyMotions() {
  // These spellings reach the clip names, and the skill catalog searches for "Atk01_" with the
  // same families. Its Fist has no entry here, because it uses Hand.
  const std::pair<Grip, std::string> families[] = {{Grip::Hand, "Hand_"},      {Grip::Sword, "1HS_"},
                                                   {Grip::Greatsword, "2HS_"}, {Grip::Dual, "Dual_"},
                                                   {Grip::Pole, "Pole_"},      {Grip::Bow, "Bow_"}};
  std::vector<Motion> motions;
  for (const auto& [grip, family] : families)
    AddForGrip(motions, grip,
               {"Wait_" + family, "Walk_" + family, "Run_" + family, "Atk01_" + family, "AtkWait_" + family});
  // The lamp gets a motion of its own only for waiting. The two riding clips are one posture with
  // a lean of 8 or 22 degrees.
  motions.insert(motions.end(), {{"Wait_shield_", WaitSeconds, 7.5f, std::bind_front(Waiting, Grip::Lamp)},
                                 {"Death_", DeathSeconds, 20, Dying},
                                 {"Magic01_", 1.5f, 16, Casting},
                                 {"SpAtk01_", 1.1f, 30, Whirling},
                                 {"Strider_", 1.2f, 6, std::bind_front(Riding, 8)},
                                 {"wyvern_", 1.2f, 6, std::bind_front(Riding, 22)}});
  AddFishing(motions);
  return motions;
}

// A character has one grip, so the names carry no family, and nothing is appended to them here.
std::vector<Motion> NpcMotions(Grip grip) {
  std::vector<Motion> motions;
  AddForGrip(motions, grip, {"wait", "walk", "run", "atk01", "atkwait"});
  const auto greeting = [grip](float share) {
    // The hand that is free waves.
    Posture p = Greeting(share);
    // The left arm has to take the waving one first, because the second assignment gives the right
    // arm back its weapon.
    if (grip != Grip::Hand) p.leftArm = p.rightArm.Mirrored(), p.rightArm = Carrying(grip).rightArm;
    return p;
  };
  motions.insert(motions.end(),
                 {{"SpAtk01", 1.5f, 16, Casting}, {"social01", 2, 15, greeting}, {"death", DeathSeconds, 20, Dying}});
  return motions;
}

}  // namespace modelling::cast
