// The sample character: a hooded traveller with a lantern in the left hand. Feet at the origin, looking along +z.
#pragma once

#include "modelling/shape.h"
#include "modelling/skeleton.h"

namespace modelling {

namespace bones {
// clang-format off
enum : int {
  Root, Hips, Spine, Chest, Neck, Head, Eyes, CloakTop, CloakMiddle, CloakHem, Sword,
  LeftArm, LeftForearm, LeftHand, LeftThigh, LeftShin, LeftFoot,
  RightArm, RightForearm, RightHand, RightThigh, RightShin, RightFoot,
  Lantern
};
// clang-format on
}  // namespace bones

/// The bones of one half of the body, and the sign of x there.
struct Side {
  float sign;
  int arm, forearm, hand, thigh, shin, foot;
};
constexpr Side Left{
    -1, bones::LeftArm, bones::LeftForearm, bones::LeftHand, bones::LeftThigh, bones::LeftShin, bones::LeftFoot};
constexpr Side Right{
    1, bones::RightArm, bones::RightForearm, bones::RightHand, bones::RightThigh, bones::RightShin, bones::RightFoot};

/// From the wrist to the middle of the fist.
constexpr Vec3 Grip{0, -0.06f, 0.005f};
/// From the hilt along the sheathed blade.
inline const Vec3 BladeDirection = glm::normalize(Vec3(-0.22f, -0.88f, -0.12f));

struct Clothes {
  uint32_t cloak = 0x2f5558, lining = 0x6e3b2e, coat = 0x9a8a6c;
  bool lantern = true;
};

const Skeleton& FigureSkeleton();
/// At rest, with hanging arms.
Shape Figure(const Clothes& clothes = {});
Vec3 FlameOf(const Stance& stance);

}  // namespace modelling
