// Everything that people are and wear is carved once, on a plain figure 1.8 high: feet at the origin, looking along +z,
// arms hanging. A Figure stretches that to one of the bodies.
#pragma once

#include <functional>
#include <vector>

#include "modelling/skeleton.h"
#include "sample_game/cast.h"

namespace modelling::cast {

namespace sample = orvessa::sample;

namespace bones {
// clang-format off
enum : int {
  Root, Hips, Spine, Chest, Neck, Head, HeadTop, Eyes, CloakTop, CloakMiddle, CloakHem,
  LeftArm, LeftForearm, LeftHand, LeftWeapon, LeftThigh, LeftShin, LeftFoot,
  RightArm, RightForearm, RightHand, RightWeapon, RightThigh, RightShin, RightFoot,
  Shield
};
// clang-format on
}  // namespace bones

/// The bones of one half of the body, and the sign of x there.
struct Side {
  constexpr Side(float sign, int arm)
      : sign(sign),
        arm(arm),
        forearm(arm + 1),
        hand(arm + 2),
        weapon(arm + 3),
        thigh(arm + 4),
        shin(arm + 5),
        foot(arm + 6) {}

  float sign;
  int arm, forearm, hand, weapon, thigh, shin, foot;
};
constexpr Side Left(-1, bones::LeftArm), Right(1, bones::RightArm);

const Skeleton& PlainSkeleton();
inline Vec3 PlainJoint(int bone) { return PlainSkeleton()[bone].joint; }

/// Binds by height: `bones` from the top down, each handing over to the next within `reach` of one of `heights`.
std::function<Binding(Vec3)> Chain(std::vector<int> bones, std::vector<float> heights, float reach);

/// Each as a multiple of the plain figure's.
struct Proportions {
  float legs = 1, trunk = 1, head = 1;
  float shoulders = 1, waist = 1, hips = 1;
  float arms = 1, girth = 1;  // the arms' length and thickness
  float bust = 0;             // metres
};

class Figure {
 public:
  explicit Figure(const sample::Body& body);

  /// Adapts a shape that was carved for the plain figure.
  Shape Fitted(Shape shape) const;
  /// Turns a thing carved around the origin into a part of the figure that is moved by this bone.
  Shape Held(const Shape& thing, int bone) const;
  /// The depth of the body, as a multiple of the plain figure's.
  float Depth() const;

  const sample::Body& body;
  const Proportions build;
  /// Stances refer to it, so a figure must not be moved.
  Skeleton skeleton;

 private:
  Vec3 Stretched(Vec3 point, int bone) const;
};

/// One for each of the sample game's bodies.
const std::vector<Figure>& Figures();
const Figure& FigureOf(const sample::Body& body);
const Figure& FigureOf(sample::Race race, sample::Sex sex, bool mystic = false);

}  // namespace modelling::cast
