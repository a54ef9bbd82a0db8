/*
 * Turns a posture in the plain figure's measures into a stance of one figure's bones, and mixes
 * postures over time. Through finds the two keys around a share and blends their postures number
 * by number. Standing places trunk, legs, arms, cloak and lantern in that order, because limbs are
 * reached from the trunk and the lantern hangs from the left fist. The root moves last, once the
 * heights of neck and hips are settled.
 */
#include "cast/posture.h"

#include <algorithm>
#include <array>
#include <stdexcept>

#include "cast/weapons.h"

namespace modelling::cast {
namespace {

using namespace bones;

using Numbers = std::array<float*, sizeof(Posture) / sizeof(float)>;

// Gives the addresses of all 64 floats in a fixed order, so that Through can treat a posture as a
// row of numbers. A field added to Posture but not listed here leaves the count short and throws.
// The pointers last only as long as `p`.
Numbers NumbersOf(Posture& p) {
  Numbers numbers{};
  size_t count = 0;
  const auto add = [&](std::initializer_list<Vec3*> triples, std::initializer_list<float*> singles) {
    for (Vec3* triple : triples)
      for (int axis = 0; axis < 3; ++axis) numbers[count++] = &(*triple)[axis];
    for (float* single : singles) numbers[count++] = single;
  };
  add({&p.hips, &p.hipsTurn, &p.chestTurn, &p.headTurn},
      {&p.bothHands, &p.apart, &p.spin, &p.seat, &p.afloat, &p.astride});
  add({&p.cloak, &p.lanternSwing}, {&p.cloakSway, &p.drape, &p.gathered, &p.eyesClosed});
  for (ArmPosture* arm : {&p.leftArm, &p.rightArm}) add({&arm->fist, &arm->blade, &arm->elbow}, {&arm->firm});
  for (LegPosture* leg : {&p.leftLeg, &p.rightLeg}) add({&leg->sole, &leg->knee}, {&leg->yaw, &leg->pitch});
  if (count != numbers.size()) throw std::logic_error("A number of a posture would not be mixed");
  return numbers;
}

/// A swimmer's origin lies this far under the surface.
constexpr float SwimDepth = 1.05f;
/// Distance from the hip joint to the surface on which a figure sits or lies.
constexpr float SeatThickness = 0.135f;

void PlaceTrunk(Stance& s, const Figure& figure, const Posture& p) {
  s[Hips].position += p.hips * Vec3(figure.build.hips, figure.build.legs, figure.build.legs);
  // Keeps the hips above the seat by the thickness of the body; with a seat of 0, a lying figure
  // stays on top of the ground.
  s[Hips].position.y = std::max(s[Hips].position.y, p.seat + SeatThickness * figure.Depth());
  s.Bend(Hips, p.hipsTurn);
  s.Bend(Spine, p.chestTurn * 0.5f);
  s.Bend(Chest, p.chestTurn * 0.5f);
  s.Bend(Neck, p.headTurn * 0.4f);
  s.Bend(Head, p.headTurn * 0.6f);
  s[Eyes].scale.y = 1 - 0.85f * p.eyesClosed;
}

void PlaceLeg(Stance& s, const Figure& figure, const Side& side, const LegPosture& leg, float seat) {
  const Vec3 rest = figure.skeleton[side.foot].joint;
  const Quat yaw = Turn({0, leg.yaw, 0}), turn = Turn({leg.pitch, leg.yaw, 0});
  // The foot rolls over a point ahead of the ankle for a positive pitch, otherwise over one behind
  // it. Only yaw moves this pivot, while pitch turns the ankle around it, so toes or heel stay in
  // place.
  const Vec3 pivot(0, 0, (leg.pitch > 0 ? 0.18f : -0.07f) * Mix(1, figure.build.hips, 0.7f));
  // Short legs dangle from a seat.
  const float dangling = std::max(0.0f, 1.2f * seat - figure.skeleton[side.shin].joint.y);
  const Vec3 sole = leg.sole * Vec3(figure.build.hips, figure.build.legs, figure.build.legs) + Vec3(0, dangling, 0);
  s.Bend(side.thigh, {0, leg.yaw * 0.6f, 0});
  s.Reach(side.foot, sole + yaw * pivot + turn * (Vec3(0, rest.y, 0) - pivot), yaw * leg.knee);
  s.Aim(side.foot, turn);
}

/// Converts a position relative to the plain figure's chest to this figure in its current stance.
Vec3 ByChest(const Stance& s, const Figure& figure, Vec3 plain) {
  const Proportions& build = figure.build;
  const float shoulderLevel = PlainJoint(RightArm).y;
  // Up to a height of 1 the wider of hips and shoulders counts, so that hanging hands clear broad
  // hips; from 1.3 only the shoulders do.
  const float breadth = Mix(std::max(build.hips, build.shoulders), build.shoulders, Ease(1, 1.3f, plain.y));
  const Vec3 place(plain.x * breadth, figure.skeleton[RightArm].joint.y + (plain.y - shoulderLevel) * build.arms,
                   plain.z * Mix(build.arms, figure.Depth(), 0.5f));
  return s.InModel(Chest)(place - figure.skeleton[Chest].joint);
}

void PlaceArm(Stance& s, const Side& side, Vec3 fist, Vec3 blade, const ArmPosture& arm) {
  const Vec3 elbow = s.InModel(Chest).rotation * arm.elbow, grip = s[side.weapon].position;
  // The wrist's place depends on how the hand is turned, and that on the forearm: a few rounds settle both.
  Vec3 wrist = fist;
  for (int round = 0; round < 3; ++round) {
    for (const int bone : {side.arm, side.forearm, side.hand}) s[bone].rotation = {};
    s.Reach(side.hand, wrist, elbow);
    const Quat loose = s.InModel(side.hand).rotation;
    // The held thing points along the hand's z axis. Of all turns about that axis, this takes the
    // one that keeps the back of the hand nearest to its loose direction.
    const Vec3 back = loose * Vec3(0, 1, 0), up = glm::normalize(back - blade * glm::dot(back, blade) * 0.999f);
    const Vec3 across = glm::normalize(glm::cross(up, blade));
    const Quat held = glm::quat_cast(glm::mat3(across, glm::cross(blade, across), blade));
    s.Aim(side.hand, glm::slerp(loose, held, arm.firm));
    // The fist is where the weapon sits, so the wrist lies back from it by the weapon's offset in
    // the turned hand.
    wrist = fist - s.InModel(side.hand).rotation * grip;
  }
}

void PlaceArms(Stance& s, const Figure& figure, const Posture& p) {
  const auto bladeOf = [&](const ArmPosture& arm) { return s.InModel(Chest).rotation * glm::normalize(arm.blade); };
  // The right arm goes first, because `bothHands` draws the left fist and blade towards the pose
  // of the right weapon.
  PlaceArm(s, Right, ByChest(s, figure, p.rightArm.fist), bladeOf(p.rightArm), p.rightArm);
  const Pose held = s.InModel(RightWeapon);
  ArmPosture left = p.leftArm;
  left.firm = Mix(left.firm, 1, p.bothHands);
  PlaceArm(s, Left, glm::mix(ByChest(s, figure, left.fist), held({0, 0, p.apart}), p.bothHands),
           glm::normalize(glm::mix(bladeOf(left), held.rotation * Vec3(0, 0, 1), p.bothHands)), left);
  // Weapons are as much larger or smaller as their bearer is.
  const float size = figure.skeleton[HeadTop].joint.y / PlainJoint(HeadTop).y;
  for (const int bone : {LeftWeapon, RightWeapon}) s[bone].scale = Vec3(size);
}

void HangCloak(Stance& s, const Posture& p) {
  const float lean = p.hipsTurn.x + p.chestTurn.x, yaw = p.hipsTurn.y + 0.7f * p.chestTurn.y;
  const float onBack = p.hipsTurn.x + 0.8f * p.chestTurn.x;
  // With hips bent by 20 degrees and chest by 30, the top follows the back by 20 + 0.8 * 30 = 44,
  // while a drape of 0.3 turns the lower segments by only 0.3 * 50 = 15. The lifts in `cloak` are
  // added to these.
  s.Aim(CloakTop, Turn({p.cloak.x + std::max(onBack, p.drape * lean), yaw, 0.4f * p.cloakSway}));
  s.Aim(CloakMiddle, Turn({p.cloak.y + p.drape * lean, yaw, 0.8f * p.cloakSway}));
  s.Aim(CloakHem, Turn({p.cloak.z + p.drape * lean, yaw, p.cloakSway}));
  // The cloak lies flat on a figure that is lying.
  s[CloakMiddle].scale.z = 1 - 0.6f * Ease(0.5f, 1, p.drape);
  s[CloakHem].position *= 1 - 0.55f * p.gathered;
  s[CloakHem].scale.y = 1 - 0.55f * p.gathered;
}

/// Hangs the lantern vertically from the fist, or stands it beside the hand when it would reach into the ground.
void HangLantern(Stance& s, const Posture& p) {
  const Vec3 fist = s.InModel(LeftWeapon).position;
  const float raised = std::max(0.0f, LanternDrop - fist.y);
  s.Move(Shield, fist + Vec3(-0.5f * raised, raised, 0));
  // The swing fades out over the first 0.05 of raising, since a lantern standing on the ground
  // cannot swing.
  s.Aim(Shield, Turn(p.lanternSwing * Ease(0.05f, 0, raised)));
}

}  // namespace

ArmPosture ArmPosture::Mirrored() const {
  const Vec3 mirror(-1, 1, 1);
  return {fist * mirror, blade * mirror, firm, elbow * mirror};
}

ArmPosture Loose(Vec3 fist) { return {.fist = fist, .elbow = {0.45f, -0.5f, -0.8f}}; }

ArmPosture Holding(Vec3 fist, Vec3 blade) { return {fist, glm::normalize(blade), 1, Loose(fist).elbow}; }

Stance Standing(const Figure& figure, const Posture& posture) {
  Stance s(figure.skeleton);
  PlaceTrunk(s, figure, posture);
  PlaceLeg(s, figure, Left, posture.leftLeg, posture.seat);
  PlaceLeg(s, figure, Right, posture.rightLeg, posture.seat);
  PlaceArms(s, figure, posture);
  HangCloak(s, posture);
  HangLantern(s, posture);
  // A swimmer whose neck is 1.4 high sinks by 0.35, which puts it at SwimDepth. A rider's hips end
  // up 0.8 * SeatThickness above the origin.
  s[Root].position.y = posture.afloat * (SwimDepth - s.InModel(Neck).position.y) +
                       posture.astride * (0.8f * SeatThickness - s.InModel(Hips).position.y);
  s.Bend(Root, {0, posture.spin, 0});
  return s;
}

// Needs at least two keys with strictly rising shares, as it divides by their distances. Shares
// outside the keys give the first or last posture. Angles mix as plain numbers, so a spin from 0
// to 360 is a full turn.
Posture Through(std::initializer_list<Key> list, float share) {
  const Key* keys = list.begin();
  const int last = int(list.size()) - 1;
  int at = 0;
  while (at + 1 < last && share > keys[at + 1].share) ++at;
  Posture near[] = {keys[std::max(at - 1, 0)].posture, keys[at].posture, keys[at + 1].posture,
                    keys[std::min(at + 2, last)].posture};
  const Numbers before = NumbersOf(near[0]), from = NumbersOf(near[1]), to = NumbersOf(near[2]),
                after = NumbersOf(near[3]);
  const float length = keys[at + 1].share - keys[at].share, t = Saturate((share - keys[at].share) / length);
  // At the first and last key the neighbour is the key itself, so the difference is 0 whatever the
  // length, and the motion starts and ends level.
  const float lengthBefore = at > 0 ? keys[at].share - keys[at - 1].share : 1;
  const float lengthAfter = at + 2 <= last ? keys[at + 2].share - keys[at + 1].share : 1;
  // The harmonic mean of two slopes is level wherever a number turns round or rests.
  const auto slope = [](float a, float b) { return a * b > 0 ? 2 * a * b / (a + b) : 0; };
  Posture result;
  const Numbers mixed = NumbersOf(result);
  for (size_t i = 0; i < mixed.size(); ++i) {
    const float rise = *to[i] - *from[i];
    // Neighbouring slopes are scaled to the current stretch: after a rise of 2 within 0.2, a
    // stretch of 0.4 that rises by 6 compares 4 with 6 and leaves at 2 * 4 * 6 / 10 = 4.8.
    const float leaving = slope((*from[i] - *before[i]) * length / lengthBefore, rise);
    const float arriving = slope(rise, (*after[i] - *to[i]) * length / lengthAfter);
    *mixed[i] = *from[i] + rise * Ease(0, 1, t) + t * (1 - t) * (leaving * (1 - t) - arriving * t);
  }
  return result;
}

void BlowCloak(Posture& posture, float lift, float flutter, float turns) {
  constexpr float Lag = 0.17f;
  // Lower segments lift more and follow later: a lift of 10 without flutter gives 3, 7 and 11
  // degrees. Earlier cloak angles are replaced.
  for (int length = 0; length < 3; ++length)
    posture.cloak[length] = (lift + flutter * Wave(turns - Lag * length)) * (0.3f + 0.4f * length);
  posture.cloakSway = 0.7f * flutter * Wave(turns + 0.1f);
}

}  // namespace modelling::cast
