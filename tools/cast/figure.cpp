/*
 * Turns the one plain figure into each body of the game. Race, sex and `mystic` choose a body's
 * proportions, which are then scaled until the figure has the body's height. Stretched applies
 * them to one point under one bone; the constructor uses it for the joints and Fitted for carved
 * shapes, so that clothes and skeleton keep matching. Held skips the stretching and places a thing
 * at a finished joint.
 */
#include "cast/figure.h"

#include <algorithm>

namespace modelling::cast {
namespace {

using namespace bones;
using sample::Race;

constexpr float PlainHeight = 1.8f, HipLevel = 0.93f, WaistLevel = 1.1f, ChestLevel = 1.36f, BustLevel = 1.32f;
/// Every body carries its head this much lower than it is carved.
constexpr float NeckSet = 0.016f;
/// Converts the server's units to the metres used for modelling.
constexpr float MetresPerUnit = 0.039f;

// Entries must stand in the order of the `bones` enum, whose values serve as indices into this
// list.
Skeleton MakePlainSkeleton() {
  Skeleton skeleton{{"Bip01", -1, {}},
                    {"Bip01_Pelvis", Root, {0, 0.98f, 0}},
                    {"Bip01_Spine", Hips, {0, 1.1f, 0}},
                    {"Bip01_spine2", Spine, {0, 1.27f, 0}},
                    {"Bip01_Neck", Chest, {0, 1.5f, 0}},
                    {"Bip01_head", Neck, {0, 1.58f, 0}},
                    {"Bip01_headnub", Head, {0, PlainHeight, 0}},
                    {"Eyes", Head, {0, 1.682f, 0.09f}},
                    {"Cloak_Top", Chest, {0, 1.4f, -0.1f}},
                    {"Cloak_Middle", CloakTop, {0, 1.0f, -0.16f}},
                    {"Cloak_Hem", CloakMiddle, {0, 0.62f, -0.2f}}};
  // Left must come first, and each side adds its seven bones in the order in which Side counts
  // them from `arm`.
  for (const Side& side : {Left, Right}) {
    const std::string letter = side.sign < 0 ? "L" : "R", name = "Bip01_" + letter;
    const float s = side.sign;
    skeleton.insert(skeleton.end(), {{name + "_UpperArm", Chest, {0.195f * s, 1.43f, 0}},
                                     {name + "_Forearm", side.arm, {0.245f * s, 1.17f, -0.01f}},
                                     {name + "_Hand", side.forearm, {0.27f * s, 0.93f, 0.01f}},
                                     {"Weapon_" + letter + "_Bone", side.hand, {0.266f * s, 0.865f, 0.015f}},
                                     {name + "_Thigh", Hips, {0.092f * s, HipLevel, 0}},
                                     {name + "_Calf", side.thigh, {0.092f * s, 0.52f, 0.015f}},
                                     {name + "_Foot", side.shin, {0.092f * s, 0.09f, -0.01f}}});
  }
  skeleton.push_back({"Shield_L_Bone", LeftHand, skeleton[LeftWeapon].joint});
  return skeleton;
}

Proportions OfRace(const sample::Body& body) {
  switch (body.race) {
    case Race::Elf: return {1.06f, 0.97f, 1.0f, 0.92f, 0.88f, 0.9f, 1.02f, 0.88f};
    case Race::DarkElf: return {1.05f, 0.99f, 1.0f, 1.0f, 0.86f, 0.92f, 1.04f, 0.94f};
    case Race::Orc: return {0.96f, 1.06f, 1.02f, 1.3f, 1.12f, 1.08f, 1.08f, 1.36f};
    case Race::Dwarf: return {0.66f, 0.92f, 1.22f, 1.24f, 1.42f, 1.3f, 0.86f, 1.34f};
    default: return {1, 1, 1.06f, 1.04f, 1.02f, 1, 1, 1.06f};
  }
}

Proportions ProportionsOf(const sample::Body& body) {
  Proportions p = OfRace(body);
  if (body.mystic) p.shoulders *= 0.92f, p.waist *= 0.94f, p.hips *= 0.95f, p.girth *= 0.88f;
  if (body.sex == sample::Sex::Female)
    p.shoulders *= 0.87f, p.waist *= 0.8f, p.hips *= 1.03f, p.girth *= 0.84f, p.head *= 1.01f, p.bust = 0.035f;
  const float headLevel = PlainJoint(Head).y;
  // Legs up to the hips, trunk up to the lowered head joint, then the head. With all factors at 1
  // that is 0.93 + 0.634 + 0.22 = 1.784.
  const float height =
      HipLevel * p.legs + (headLevel - NeckSet - HipLevel) * p.trunk + (PlainHeight - headLevel) * p.head;
  // The factors so far are only ratios; this brings them to the body's height, where 46 units make
  // 46 * 0.039 = 1.794 metres. `bust` stays out because it is in metres already.
  for (float* measure : {&p.legs, &p.trunk, &p.head, &p.shoulders, &p.waist, &p.hips, &p.arms, &p.girth})
    *measure *= body.height * MetresPerUnit / height;
  return p;
}

float DepthFor(float breadth) { return Mix(1, breadth, 0.7f); }

}  // namespace

const Skeleton& PlainSkeleton() {
  static const Skeleton skeleton = MakePlainSkeleton();
  return skeleton;
}

// `heights` must fall and hold at least one entry, and `bones` needs one entry more. The share of
// the lower bone grows from 0 at `reach` above a height to 1 at `reach` below it.
std::function<Binding(Vec3)> Chain(std::vector<int> bones, std::vector<float> heights, float reach) {
  return [=](Vec3 point) {
    size_t i = 0;
    while (i + 1 < heights.size() && point.y < heights[i] - reach) ++i;
    return Binding{bones[i], bones[i + 1], Ease(heights[i] + reach, heights[i] - reach, point.y)};
  };
}

// `build` must be ready before the loop, because Stretched reads it. Joints are stretched from the
// plain skeleton, not from the copy being changed, so their order does not matter.
Figure::Figure(const sample::Body& body) : body(body), build(ProportionsOf(body)), skeleton(PlainSkeleton()) {
  for (int bone = 0; bone < std::ssize(skeleton); ++bone) skeleton[bone].joint = Stretched(PlainJoint(bone), bone);
}

float Figure::Depth() const { return DepthFor(std::max({build.shoulders, build.waist, build.hips})); }

Vec3 Figure::Stretched(Vec3 point, int bone) const {
  if (bone >= Head && bone <= Eyes)
    return Stretched(PlainJoint(Head) - Vec3(0, NeckSet, 0), Neck) + (point - PlainJoint(Head)) * build.head;
  for (const Side& side : {Left, Right}) {
    // The arm runs from `arm` to `weapon`. The shield has its index at the end of the list but
    // belongs to the left arm; leg bones fall through to the trunk's rules.
    if ((bone < side.arm || bone > side.weapon) && (bone != Shield || side.sign > 0)) continue;
    const Vec3 shoulder = PlainJoint(side.arm);
    return Stretched(shoulder, Chest) + (point - shoulder) * Vec3(build.girth, build.arms, build.girth);
  }
  const float y =
      point.y < HipLevel ? point.y * build.legs : HipLevel * build.legs + (point.y - HipLevel) * build.trunk;
  // A cloak hangs over what is widest, and has no waist.
  if (bone >= CloakTop && bone <= CloakHem) {
    const float breadth = Mix(build.shoulders, std::max(build.shoulders, build.hips), Ease(1.4f, 1, point.y));
    return {point.x * breadth, y, point.z * DepthFor(breadth)};
  }
  // Follows the waist at 1.1, the hips from 0.88 down and the shoulders from 1.36 up, with a
  // gradual change between them.
  const float breadth = point.y < WaistLevel ? Mix(build.waist, build.hips, Ease(WaistLevel, 0.88f, point.y))
                                             : Mix(build.waist, build.shoulders, Ease(WaistLevel, ChestLevel, point.y));
  const float bust = build.bust * Ease(0.13f, 0, std::abs(point.y - BustLevel)) * Ease(0.03f, 0.11f, point.z);
  return {point.x * breadth, y, point.z * DepthFor(breadth) + bust};
}

Shape Figure::Fitted(Shape shape) const {
  const auto stretch = [this](Vec3 point, const Binding& binding) {
    return glm::mix(Stretched(point, binding.bone), Stretched(point, binding.other), binding.otherShare);
  };
  for (Facet& facet : shape) {
    // Both halves of a quad begin at the same corner, so they still share their normal afterwards.
    constexpr float Step = 0.01f;
    const Corner first = facet.corners[0];
    // The helper axis must not be parallel to the normal, or the cross product would vanish.
    const Vec3 across =
        glm::normalize(glm::cross(facet.normal, std::abs(facet.normal.y) < 0.9f ? Vec3(0, 1, 0) : Vec3(1, 0, 0)));
    const auto along = [&](Vec3 way) {
      return stretch(first.position + way * Step, first.binding) - stretch(first.position - way * Step, first.binding);
    };
    // Two short steps along the surface are stretched and crossed again. The order of the factors
    // keeps the normal pointing outwards: without any stretching it comes out as it was.
    facet.normal = glm::normalize(glm::cross(along(across), along(glm::cross(facet.normal, across))));
    for (Corner& corner : facet.corners) corner.position = stretch(corner.position, corner.binding);
  }
  return shape;
}

Shape Figure::Held(const Shape& thing, int bone) const {
  Shape held;
  // The joint is already stretched, so the thing keeps its carved size and the result must not go
  // through Fitted again.
  Put(held, thing, At(skeleton[bone].joint));
  for (Facet& facet : held)
    for (Corner& corner : facet.corners) corner.binding = {bone};
  return held;
}

const std::vector<Figure>& Figures() {
  static const std::vector<Figure> figures(sample::Bodies().begin(), sample::Bodies().end());
  return figures;
}

// The index is the distance in memory from the first body, so `body` must be an element of
// Bodies() itself and not a copy.
const Figure& FigureOf(const sample::Body& body) { return Figures()[&body - sample::Bodies().data()]; }

const Figure& FigureOf(Race race, sample::Sex sex, bool mystic) { return FigureOf(sample::BodyOf(race, sex, mystic)); }

}  // namespace modelling::cast
