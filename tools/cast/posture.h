// Postures in the measures of the plain figure, so that one posture serves all bodies.
#pragma once

#include <initializer_list>

#include "cast/figure.h"

namespace modelling::cast {

/// Positions relative to the chest, as they would be if the figure stood upright.
struct ArmPosture {
  Vec3 fist;
  Vec3 blade{0, 0, 1};  // direction of the held thing
  float firm = 0;       // 0: the hand simply continues the forearm, and `blade` is ignored
  Vec3 elbow;           // direction in which the elbow bends

  ArmPosture Mirrored() const;
};

/// A relaxed right arm with this position of the fist, its elbow back and a little out.
ArmPosture Loose(Vec3 fist);
ArmPosture Holding(Vec3 fist, Vec3 blade);

struct LegPosture {
  Vec3 sole;                 // under the ankle, while the foot lies flat
  float yaw = 0, pitch = 0;  // rolls the foot over its toes or its heel, which stay in place
  Vec3 knee{0, 0.2f, 1};
};

/// Only numbers, so that postures mix. Angles are degrees.
struct Posture {
  Vec3 hips;  // offset from their position at rest
  Vec3 hipsTurn, chestTurn, headTurn;
  ArmPosture leftArm = Loose({0.305f, 0.89f, 0.06f}).Mirrored(), rightArm = Loose({0.305f, 0.89f, 0.06f});
  /// At 1 the left hand holds what the right one does, `apart` further along it.
  float bothHands = 0, apart = 0;
  LegPosture leftLeg{{-0.125f, 0, 0.04f}, -16}, rightLeg{{0.11f, 0, -0.02f}, 12};

  Vec3 cloak{3, 3, 3};  // angles by which its three segments are lifted
  float cloakSway = 0;
  float drape = 0.3f;  // how much its lower segments follow the back
  float gathered = 0;  // 1: it lies in folds on the ground
  Vec3 lanternSwing;
  float eyesClosed = 0;

  float spin = 0;     // of the whole figure
  float seat = 0;     // metres: the hips are no lower than on a seat of this height
  float afloat = 0;   // at 1 the neck is at the surface of the water
  float astride = 0;  // at 1 the origin is the saddle
};

Stance Standing(const Figure& figure, const Posture& posture);

struct Key {
  float share;
  Posture posture;
};
/// Interpolates smoothly between the keys, without overshooting.
Posture Through(std::initializer_list<Key> keys, float share);
inline Posture Blend(const Posture& from, const Posture& to, float share) {
  return Through({{0, from}, {1, to}}, share);
}

/// Returns 1 between `from` and `to`, with transitions of the length `edge` before and after.
inline float During(float from, float to, float edge, float share) {
  return Ease(from - edge, from, share) * Ease(to + edge, to, share);
}

/// Moves the cloak in a wave, lifted by a wind from the front by `lift` degrees.
void BlowCloak(Posture& posture, float lift, float flutter, float turns);

}  // namespace modelling::cast
