/*
 * Turns the share of a clip that has passed into a full pose of the figure. Each motion starts
 * from a fresh stance, moves the hips and torso first, and then sets feet, arms, lantern and
 * cloak. That order matters, because the limbs reach for points in model space and must be solved
 * against the final torso. Walking and running share one routine fed by a table of gait numbers,
 * while the other motions blend a few overlapping weights between 0 and 1. The clips at the end
 * are recorded by sampling these functions.
 */
#include "sample_world/figure_motion.h"

#include "sample_world/figure.h"

namespace modelling {
namespace {

using namespace bones;

constexpr float AnkleHeight = 0.09f;

/// 1 between `from` and `to`, reached and left within `edge`.
float During(float from, float to, float edge, float share) {
  // The second Ease has its ends swapped, so it falls as the share grows. With 0.26, 0.42 and 0.09
  // the result leaves 0 at 0.17, is 1 from 0.26 to 0.42 and is back at 0 by 0.51.
  return Ease(from - edge, from, share) * Ease(to + edge, to, share);
}

// Part of the yaw goes into the thigh before the leg reaches, so that the knee turns out along
// with the foot. The foot is aimed last, which keeps its angle to the ground whatever the leg
// above it does.
void PlantFoot(Stance& s, const Side& side, Vec3 ankle, float yaw = 0, float pitch = 0) {
  s.Bend(side.thigh, {0, yaw * 0.6f, 0});
  s.Reach(side.foot, ankle, Turn({0, yaw, 0}) * Vec3(0, 0.2f, 1));
  s.Aim(side.foot, Turn({pitch, yaw, 0}));
}

/// The wrist goes to `wrist`, and the lantern hangs from the fist, `swing` degrees off the plumb line.
void CarryLantern(Stance& s, Vec3 wrist, Vec3 swing) {
  // The lantern is aimed after the arm is settled, in model space, so it hangs plumb however the
  // hand is turned.
  s.Reach(LeftHand, wrist, {-0.25f, -1, -0.5f});
  s.Bend(LeftHand, {10, 0, 0});
  s.Aim(Lantern, Turn(swing));
}

/// A wave runs down the cloak, which a wind from the front lifts by `lift` degrees.
void BlowCloak(Stance& s, float lift, float flutter, float turns) {
  // Each bone trails the one above it by 0.17 of a turn and moves more freely: the looseness is
  // 0.45, 0.79 and 1.13 from top to hem.
  float lag = 0;
  for (const int bone : {CloakTop, CloakMiddle, CloakHem}) {
    const float loose = 0.45f + lag * 2;
    s.Aim(bone,
          Turn({(lift + flutter * Wave(turns - lag)) * loose, 0, flutter * 0.7f * loose * Wave(turns - lag + 0.3f)}));
    lag += 0.17f;
  }
}

// Lengths are in model units; lean, armSwing, elbow and wind are in degrees. `grounded` must lie
// strictly between 0 and 1, since both it and its remainder are divisors.
struct Gait {
  float stride;    // how far a foot travels on the ground
  float grounded;  // the share of the cycle that it is there
  float lift, crouch, bounce, lean, armSwing, elbow, wind;
};

// Places one foot for its own share of the cycle, which may run past 1 because only the fraction
// counts. The foot lands in front at 0.
void Step(Stance& s, const Side& side, const Gait& gait, float share) {
  const float t = share - std::floor(share), air = Saturate((t - gait.grounded) / (1 - gait.grounded));
  // On the ground the foot slides back evenly from half a stride in front to half a stride behind,
  // as the ground would under a figure that stays on the spot. In the air it eases forward again,
  // and both ends meet without a jump.
  const float along = t < gait.grounded ? 0.5f - t / gait.grounded : Ease(0, 1, air) - 0.5f;
  // The heel starts to rise before the foot leaves the ground. For the walk this begins at 0.36,
  // is full from 0.58 to 0.64 and is over at 0.86.
  const float onToes = During(gait.grounded, gait.grounded + 0.06f, 0.22f, t);
  // Two halves of one landing: the toes come up from 0.8 on and go flat by 0.12 of the next cycle,
  // so the value is 1 on both sides of the wrap.
  const float onHeel = Ease(0.12f, 0, t) + Ease(0.8f, 1, t);
  // Pitching the foot turns it about the ankle, so the ankle is raised along with it to keep toes
  // or heel from sinking in.
  const float height = AnkleHeight + gait.lift * std::sin(air * Pi) + 0.1f * onToes + 0.015f * onHeel;
  PlantFoot(s, side, {0.085f * side.sign, height, along * gait.stride - 0.03f}, 5 * side.sign,
            38 * onToes - 16 * onHeel);
}

Stance Striding(const Gait& gait, float share) {
  Stance s(FigureSkeleton());
  const float swing = Wave(share + 0.25f);  // 1 while the left foot is in front
  // The hips sway once a cycle, towards the foot that stands, and bob twice, once for each step.
  s[Hips].position += Vec3(-0.014f * Wave(share), -gait.crouch - gait.bounce * Wave(2 * share + 0.2f), 0);
  // The lean is split 0.4, 0.4 and 0.2 over the three bones, so the chest carries all of it. The
  // chest also ends up turned against the hips: 7 - 5 - 7 = -5 degrees at full swing.
  s.Bend(Hips, {gait.lean * 0.4f, 7 * swing, -2 * Wave(share)});
  s.Bend(Spine, {gait.lean * 0.4f, -5 * swing, 2 * Wave(share)});
  s.Bend(Chest, {gait.lean * 0.2f, -7 * swing, 0});
  // Aimed in model space, the head keeps only 0.3 of the lean; a run leans 15 degrees but the face
  // tips 4.5.
  s.Aim(Head, Turn({gait.lean * 0.3f, 0, 0}));
  Step(s, Left, gait, share);
  Step(s, Right, gait, share + 0.5f);
  s.Bend(RightArm, {-4 - gait.armSwing * swing, 0, 5});
  s.Bend(RightForearm, {-gait.elbow - 10 * swing, 0, 0});
  // Read after the torso has been bent, so the lantern arm rides along with the chest.
  const Vec3 wrist = s.InModel(Chest).position + Vec3(-0.42f, -0.06f, 0.2f - 0.04f * swing);
  CarryLantern(s, wrist, {gait.wind * (0.3f + 0.45f * Wave(2 * share)), 0, 5 * Wave(share - 0.15f)});
  BlowCloak(s, gait.wind, gait.wind * 0.2f, 2 * share);
  return s;
}

}  // namespace

// Every wave runs a whole number of times and every glance and blink is over before the end, so
// the last pose meets the first.
Stance Waiting(float share) {
  Stance s(FigureSkeleton());
  const float breath = Wave(3 * share), sway = Wave(share);
  // Twice in the clip something catches the eye: first the lantern, which rises a little, then the far side.
  const float toLantern = During(0.26f, 0.42f, 0.09f, share), away = During(0.68f, 0.8f, 0.08f, share);
  s[Hips].position += Vec3(0.02f + 0.012f * sway, -0.006f, 0);
  // The spine takes back the sway of the hips, so the shoulders stay almost level while the weight
  // shifts.
  s.Bend(Hips, {0, -5 + 1.5f * sway, 2.5f + sway});
  s.Bend(Spine, {-0.6f * breath, 0, -2.2f - sway});
  // The glance is shared by chest, neck and head: 5 + 7 + 15 = 27 degrees towards the lantern, and
  // 4 + 6 + 16 = 26 to the far side.
  s.Bend(Chest, {-1.5f - 1.1f * breath, 2 - 5 * toLantern + 4 * away, -1.8f});
  s[Chest].position.y += 0.003f * breath;
  s.Bend(Neck, {2 + breath, -7 * toLantern + 6 * away, 0});
  s.Bend(Head, {1 + 3 * toLantern - 4 * away, -3 - 15 * toLantern + 16 * away, 1.5f + 2 * toLantern});
  for (const float blink : {0.1f, 0.2f, 0.5f, 0.86f})
    s[Eyes].scale.y -= 0.85f * During(blink, blink + 0.005f, 0.01f, share);
  PlantFoot(s, Left, {-0.135f, AnkleHeight, 0.06f}, -20);
  PlantFoot(s, Right, {0.105f, AnkleHeight, -0.02f}, 12);
  s.Bend(RightArm, {1 + breath, 0, 5 + 0.8f * breath});
  s.Bend(RightForearm, {-17 - 2 * sway, 0, -5});
  // Unlike in the gaits, the wrist is fixed in model space, so the breathing chest does not drag
  // the lantern along.
  const Vec3 wrist =
      Vec3(-0.45f + 0.01f * sway, 1.29f + 0.006f * breath, 0.21f) + Vec3(0.01f, 0.085f, 0.02f) * toLantern;
  CarryLantern(s, wrist, {2.5f * Wave(5 * share), 14 * Wave(2 * share), 4 * Wave(6 * share + 0.2f)});
  BlowCloak(s, 3.5f + 1.5f * Wave(2 * share), 2.6f, 4 * share);
  return s;
}

// Each foot is down for more than half of the cycle, so for 0.08 of it, twice, both are on the
// ground.
Stance Walking(float share) {
  return Striding({.stride = 0.74f,
                   .grounded = 0.58f,
                   .lift = 0.05f,
                   .crouch = 0.026f,
                   .bounce = 0.02f,
                   .lean = 4,
                   .armSwing = 20,
                   .elbow = 22,
                   .wind = 15},
                  share);
}

// With 0.36 grounded, both feet are in the air for 0.14 of the cycle, twice. The negative bounce
// turns the bob over: the hips are lowest near 0.275 instead of 0.025.
Stance Running(float share) {
  return Striding({.stride = 0.92f,
                   .grounded = 0.36f,
                   .lift = 0.22f,
                   .crouch = 0.06f,
                   .bounce = -0.03f,
                   .lean = 15,
                   .armSwing = 36,
                   .elbow = 75,
                   .wind = 46},
                  share);
}

Stance Attacking(float share) {
  Stance s(FigureSkeleton());
  // `raised` is full from 0.34 to 0.38 and hands over to `struck` by 0.52, which holds until 0.62
  // and then fades. Both are 0 at either end, so the blow starts and finishes in the guard.
  const float raised = Ease(0, 0.34f, share) * Ease(0.52f, 0.38f, share);
  const float struck = Ease(0.38f, 0.52f, share) * Ease(1, 0.62f, share);
  s[Hips].position += Vec3(0, -0.06f - 0.07f * struck, 0.14f * struck - 0.05f * raised);
  s.Bend(Hips, {0, 10 * raised - 16 * struck, 0});
  s.Bend(Spine, {4 - 7 * raised + 10 * struck, 12 * raised - 10 * struck, 0});
  s.Bend(Chest, {4 * struck, 14 * raised - 12 * struck, 0});
  s.Aim(Head, Turn({4, 0, 0}));
  PlantFoot(s, Left, {-0.16f, AnkleHeight, -0.2f}, -30);
  PlantFoot(s, Right, {0.14f, AnkleHeight, 0.28f}, 5);
  const Vec3 guard(0.28f, 1.08f, 0.3f), high(0.36f, 1.72f, 0), low(-0.02f, 1.0f, 0.66f);
  // Nonzero only while one weight replaces the other, with a peak of 4 * 0.5 * 0.5 = 1 halfway. It
  // bows the path of the hand up and forward, which would otherwise cut straight from `high` to
  // `low`.
  const float arc = 4 * raised * struck;
  s.Reach(RightHand, guard + (high - guard) * raised + (low - guard) * struck + Vec3(0, 0.1f, 0.25f) * arc,
          {0.8f, -0.6f, -0.3f});
  // Turns a blade that points straight down. The pitch is -125 in guard, up and forward; -220 when
  // raised, up and behind; -70 when struck, forward and slightly down.
  const Quat blade = Turn({-125 - 95 * raised + 55 * struck, 10 * raised - 35 * struck, 0});
  s.Aim(RightHand, blade * Turn({60, 0, 0}));
  // The sword has a bone of its own, so it is brought to the fist here. The hand must already have
  // its final place and angle.
  s.Move(Sword, s.InModel(RightHand)(Grip));
  // The second factor first turns the blade from its slant in the sheath to straight down, which
  // is where `blade` starts from.
  s.Aim(Sword, blade * Quat(BladeDirection, Vec3(0, -1, 0)));
  CarryLantern(s, {-0.46f, 1.16f, 0.08f + 0.12f * raised - 0.1f * struck},
               {22 * (raised - struck), 0, 8 * Wave(2 * share)});
  BlowCloak(s, 12 + 14 * struck, 4, share);
  return s;
}

// Unlike the other clips this one does not return to its start: `kneeling` and `lying` both stay
// at 1, and the figure remains on the ground.
Stance Dying(float share) {
  Stance s(FigureSkeleton());
  const float hit = During(0.08f, 0.14f, 0.08f, share), kneeling = Ease(0.14f, 0.46f, share);
  // Squaring makes the fall gather speed: a quarter is done at 0.66 and all of it at 0.82. The
  // rebound begins at that moment, peaks at 0.87 and is gone by 0.92.
  const float lying = Square(Saturate((share - 0.5f) / 0.32f)), rebound = During(0.87f, 0.87f, 0.05f, share);
  s[Hips].position += Vec3(0, -0.012f - 0.42f * kneeling - 0.4f * lying + 0.02f * rebound,
                           0.3f * kneeling + 0.36f * lying - 0.04f * hit);
  s.Bend(Hips, {8 * kneeling + 80 * lying, 0, 0});
  // `kneeling` stays at 1 during the fall, so the difference curls the body forward and then
  // straightens it again.
  s.Bend(Spine, {-10 * hit + 12 * (kneeling - lying), 0, 0});
  s.Bend(Head, {-16 * hit + 24 * (kneeling - lying), 65 * lying, 0});
  s[Eyes].scale.y = 1 - 0.85f * kneeling;
  for (const Side& side : {Left, Right}) {
    s.Reach(side.foot, {0.13f * side.sign, AnkleHeight + 0.04f * kneeling, -0.13f * kneeling}, {0, -kneeling, 1});
    s.Aim(side.foot, Turn({105 * Square(kneeling) + 45 * lying, 0, 0}));
  }
  s.Bend(RightArm, {-25 * hit - 8 * lying, 0, 5 + 25 * lying});
  s.Bend(RightForearm, {-17 * (1 - lying), 0, 0});
  // The lantern is set down, and stays alight.
  const Vec3 held = s.InModel(Chest).position + Vec3(-0.42f, -0.3f * kneeling, 0.25f - 0.1f * kneeling);
  CarryLantern(s, glm::mix(held, Vec3(-0.5f, 0.06f, 1.25f), lying), {20 * hit, 0, 0});
  // Lets go of the fist gradually: at `lying` 0 the lantern stays where the hand holds it, at 1 it
  // stands on its own spot beside the hand. It has to follow CarryLantern, whose result is the
  // starting point.
  s.Move(Lantern, glm::mix(s.InModel(Lantern).position, Vec3(-0.64f, 0.31f, 1.25f), lying));
  // Bent rather than aimed, so the cloak follows the body down instead of hanging plumb.
  s.Bend(CloakTop, {10 * hit - 14 * kneeling + 5 * lying, 0, 0});
  s.Bend(CloakMiddle, {8 * (kneeling - lying) - 6 * lying, 0, 0});
  s.Bend(CloakHem, {40 * (kneeling - lying) - 4 * lying, 0, 0});

  return s;
}

std::vector<Clip> FigureClips() {
  return {Record("wait", 12, 20, Waiting), Record("walk", 1, 30, Walking), Record("run", 0.66f, 36, Running),
          Record("attack", 1, 30, Attacking), Record("death", 1.8f, 30, Dying)};
}

}  // namespace modelling
