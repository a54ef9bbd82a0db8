/*
 * Carves the clothes and the bare hands and shins of a human figure, as separate shapes to be worn
 * together. The public functions each start a fresh Carver, call the shared helpers with colours
 * and return its shape. The helpers hang on one set of measures: the trunk rings, SkirtRing and
 * the plain joints of the skeleton, so that pieces from different functions meet or lie over one
 * another by a small lift. The carver's paint and binding persist between calls. Some helpers set
 * both, others leave the paint to the caller, so the order of calls matters.
 */
#include "cast/clothes.h"

#include <algorithm>

#include "cast/figure.h"
#include "cast/paints.h"
#include "modelling/carver.h"

namespace modelling::cast {
namespace {

using namespace bones;
using namespace paints;

// WaistLevel is where trunk and skirt meet. Shade darkens the inner side of cloth.
constexpr int TrunkSides = 12, ArmSides = 7, LegSides = 8;
constexpr float WaistLevel = 1.02f, Shade = 0.3f;

// From the waist up; this order matters, because panels count rows from the waist and BreastCloth
// searches for the first ring above a height. The first ring equals SkirtRing(WaistLevel), which
// closes the waist.
const std::vector<Ring> TrunkRings{{WaistLevel, 0.148f, 0.11f},    {1.1f, 0.152f, 0.114f},
                                   {1.2f, 0.168f, 0.124f, 0.004f}, {1.33f, 0.188f, 0.132f, 0.008f},
                                   {1.452f, 0.192f, 0.098f},       {1.525f, 0.052f}};

// The bones run from the top down, with the heights at which one hands over to the next.
Binding OnTrunk(Vec3 point) { return Chain({Chest, Spine, Hips}, {1.27f, 1.1f}, 0.08f)(point); }

/// Each half of a skirt goes with its leg; the seam between them stays in the middle.
Binding OnSkirt(Vec3 point) {
  const Side& side = point.x < 0 ? Left : Right;
  // Points within 0.01 of the middle must be caught first, or rounding of x would send them with
  // one leg or the other.
  if (std::abs(point.x) < 0.01f) return point.y < 0.85f ? Binding{LeftThigh, RightThigh, 0.5f} : Binding{Hips};
  // The two cases agree at 0.55, where both give the thigh alone. Below, the shin gains up to 0.6
  // at 0.25, so a long hem follows the knee without folding sharply.
  if (point.y < 0.55f) return {side.thigh, side.shin, 0.6f * Ease(0.55f, 0.25f, point.y)};
  return {Hips, side.thigh, Ease(1.02f, 0.8f, point.y)};
}

Ring SkirtRing(float y) {
  constexpr float HipLevel = 0.9f;
  // `overHips` runs from 0 at the waist to 1 at the hips and stays there; below the hips the skirt
  // flares by 0.12 per unit of height. At y 0.3 the width is 0.192 + 0.12 * 0.6 = 0.264.
  const float overHips = Saturate((WaistLevel - y) / (WaistLevel - HipLevel)), below = std::max(0.0f, HipLevel - y);
  return {y, Mix(0.148f, 0.192f, overHips) + 0.12f * below, Mix(0.11f, 0.14f, overHips) + 0.12f * below};
}

struct SkirtCut {
  float hem;
  uint32_t cloth, trim;
  float slit = 0;  // how fast it opens in front
};

void CarveSkirt(Carver& c, const SkirtCut& cut) {
  constexpr int Pleats = 14;
  constexpr float TrimHeight = 0.03f;
  // The first two levels bound the trim. A fixed level is used only if it clears the trim by
  // another trim height, which keeps the levels rising and avoids slivers: a hem of 0.6 gives 0.6,
  // 0.63, 0.76, 0.9 and 1.02.
  std::vector<float> levels{cut.hem, cut.hem + TrimHeight};
  for (const float y : {0.45f, 0.6f, 0.76f, 0.9f, WaistLevel})
    if (y > cut.hem + 2 * TrimHeight) levels.push_back(y);
  const auto point = [&](int i, int j) {
    // Half of the front opening, as an angle. It is zero from the hips up and at most 0.2: the
    // coat with slit 0.35 opens by 0.35 * 0.3 = 0.105 at its hem of 0.6.
    const float y = levels[j], gap = std::clamp(cut.slit * (0.9f - y), 0.0f, 0.2f);
    // Pleats alternate outwards and inwards and fade to nothing at the waist, where the skirt has
    // to fit the trunk. Their number must be even: without a slit the first and last column fall
    // on the same line and need the same pleat.
    const float angle = Mix(gap, 2 * Pi - gap, float(i) / Pleats),
                pleat = 1 + (i % 2 ? -0.09f : 0.09f) * (WaistLevel - y);
    return SkirtRing(y).PointAt(angle) * Vec3(pleat, 1, pleat);
  };
  c.bind = OnSkirt;
  c.Paint(cut.trim);
  // The inner colour derives from the current paint, so Paint has to come first.
  c.Sheet(Pleats, 1, point, c.color * Shade);
  c.Paint(cut.cloth);
  c.Sheet(Pleats, int(levels.size()) - 2, [&](int i, int j) { return point(i, j + 1); }, c.color * Shade);
}

void CarveTrunk(Carver& c, uint32_t cloth) {
  c.bind = OnTrunk;
  c.Paint(cloth);
  c.Lathe({}, TrunkRings, TrunkSides);
}

/// A band down the front or the back, lying on the trunk.
void CarvePanel(Carver& c, float middle, float halfAngle, int lastRing, float lift) {
  c.bind = OnTrunk;
  // Covers the trunk from the waist to ring `lastRing`: 4 reaches 1.452, 3 stops at 1.33. The
  // caller sets the paint. Where panels overlap, a different `lift` keeps them apart.
  c.Sheet(2, lastRing, [&](int i, int j) {
    Ring ring = TrunkRings[j];
    ring.width += lift, ring.depth += lift;
    return ring.PointAt(middle + (i - 1) * halfAngle);
  });
}

/// The same below the waist.
void CarveFlap(Carver& c, float middle, float halfAngle, float hem, float lift) {
  const float levels[] = {hem, 0.76f, 0.9f, WaistLevel};
  c.bind = OnSkirt;
  c.Sheet(
      4, 3,
      [&](int i, int j) {
        Ring ring = SkirtRing(levels[j]);
        // The distance from the skirt grows downwards, because the pleats do too. At 0.56 the
        // cuirass's flap clears the plain ring by 0.008 + 0.0184 = 0.026, while a pleat stands out
        // by about 0.01. The hem must lie below 0.76 for the levels to rise.
        const float clear = lift + 0.04f * (WaistLevel - levels[j]);
        ring.width += clear, ring.depth += clear;
        return ring.PointAt(middle + (i - 2) * halfAngle / 2);
      },
      c.color * Shade);
}

void CarveBelt(Carver& c, uint32_t leather, bool buckled = true) {
  c.bind = OnTrunk;
  c.Paint(leather);
  // Two rings at the same height make the flat upper and lower edges, which give the belt its
  // thickness.
  c.Lathe({}, {{0.99f, 0.15f, 0.11f}, {0.99f, 0.175f, 0.134f}, {1.048f, 0.165f, 0.127f}, {1.048f, 0.14f, 0.1f}},
          TrunkSides);
  if (!buckled) return;
  c.Paint(Brass);
  c.Box({0, 1.019f, 0.131f}, {0.03f, 0.034f, 0.005f});
  // A smaller dark plate, 0.003 further forward, leaves only a frame of the brass visible.
  c.Paint(DarkLeather);
  c.Box({0, 1.019f, 0.134f}, {0.019f, 0.023f, 0.005f});
}

void CarvePouch(Carver& c) {
  c.BindTo(Hips);
  // Until `place` is reset below, the rings are in the pouch's own coordinates. Without the reset,
  // whatever is carved next would land at the hip too.
  c.place = At({0.15f, 0.95f, -0.115f}, 135);
  c.Paint(Leather);
  c.Lathe({}, {{-0.065f, 0}, {-0.06f, 0.048f, 0.026f}, {-0.02f, 0.06f, 0.036f}, {0.05f, 0.052f, 0.026f}}, 6, 30);
  c.Paint(LightLeather);
  c.Lathe({}, {{0, 0.063f, 0.04f}, {0.055f, 0.056f, 0.03f}, {0.066f, 0}}, 6, 30);
  c.place = {};
}

void CarveCollar(Carver& c, uint32_t cloth, float height) {
  c.BindTo(Chest);
  c.Paint(cloth);
  // The last ring turns inwards at the same height, so that the collar has a rim instead of a bare
  // edge.
  c.Lathe({}, {{1.49f, 0.092f, 0.084f}, {1.52f + height, 0.066f, 0.068f}, {1.52f + height, 0.04f}}, 8);
}

/// Carves a sleeve around the arm, at the heights and with the radii of `outline`.
void CarveOnArm(Carver& c, const Side& side, std::initializer_list<Vec2> outline) {
  const Vec3 shoulder = PlainJoint(side.arm), elbow = PlainJoint(side.forearm), wrist = PlainJoint(side.hand);
  std::vector<Ring> rings;
  for (const Vec2& point : outline) {
    const float y = point.x;
    // Finds the middle of the arm at this height: on the line from elbow to shoulder above the
    // elbow, and from elbow to wrist below. At the elbow the share is 0. Heights beyond the
    // shoulder or wrist simply continue the line.
    const Vec3 end = y > elbow.y ? shoulder : wrist, middle = glm::mix(elbow, end, (y - elbow.y) / (end.y - elbow.y));
    rings.push_back({y, point.y, point.y, middle.z, middle.x});
  }
  c.bind = Chain({side.arm, side.forearm}, {elbow.y}, 0.04f);
  c.Lathe({}, rings, ArmSides);
}

void CarveUpperSleeve(Carver& c, const Side& side) {
  // Ends at 1.135 with radius 0.049. The lower sleeves of CarveSleeves and Robe finish with the
  // same pair, so that they join here.
  CarveOnArm(c, side, {{1.135f, 0.049f}, {1.18f, 0.052f}, {1.23f, 0.053f}, {1.36f, 0.058f}, {1.41f, 0.059f}});
  // A ball round the joint closes the shoulder, however the arm is raised.
  c.BindTo(side.arm);
  c.Ball(PlainJoint(side.arm) - Vec3(0, 0.02f, 0), {0.064f, 0.06f, 0.064f}, 4, ArmSides);
}

void CarveSleeves(Carver& c, uint32_t cloth) {
  c.Paint(cloth);
  for (const Side& side : {Left, Right}) {
    CarveUpperSleeve(c, side);
    // The ring with radius 0 closes the cuff, as the hand is a separate shape.
    CarveOnArm(c, side, {{0.955f, 0}, {0.955f, 0.031f}, {1.09f, 0.043f}, {1.135f, 0.049f}});
  }
}

void CarveFist(Carver& c, const Side& side) {
  const Vec3 wrist = PlainJoint(side.hand);
  // Mirrors the sideways offsets, so that one list of rings serves both hands.
  const float in = -side.sign;
  c.BindTo(side.hand);
  c.Lathe(wrist,
          {{-0.108f, 0, 0, 0.005f, 0.016f * in},
           {-0.104f, 0.02f, 0.034f, 0.005f, 0.012f * in},
           {-0.07f, 0.031f, 0.046f, 0.005f, 0.002f * in},
           {-0.025f, 0.025f, 0.037f},
           {0.005f, 0.022f, 0.025f},
           {0.04f, 0.018f}},
          6, 30);
  // The thumb, in front of the fist and pointing down.
  c.Rod(wrist + Vec3(0.008f * in, -0.022f, 0.024f), wrist + Vec3(0.022f * in, -0.078f, 0.048f), 0.016f, 0.01f, 5);
}

void CarveOnLeg(Carver& c, const Side& side, const std::vector<Ring>& rings) {
  // The rings' heights count from the ground, and the leg stands upright at the knee's x. The foot
  // takes over at 0.11, the hips above 0.96.
  c.bind = Chain({Hips, side.thigh, side.shin, side.foot}, {0.96f, PlainJoint(side.shin).y, 0.11f}, 0.05f);
  c.Lathe({PlainJoint(side.shin).x, 0, 0}, rings, LegSides);
}

void CarveSeatAndThighs(Carver& c) {
  c.BindTo(Hips);
  // The seat closes the gap between the legs. Its waist is narrower than the trunk's, 0.135
  // against 0.148, so it stays hidden under a shirt.
  c.Lathe({}, {{0.82f, 0}, {0.86f, 0.13f, 0.09f}, {WaistLevel, 0.135f, 0.098f}}, 8);
  for (const Side& side : {Left, Right}) {
    // The lowest ring is also the top ring of CarveShins. They have to match, since breeches
    // change from cloth to skin there.
    CarveOnLeg(c, side,
               {{0.42f, 0.052f},
                {0.48f, 0.06f, 0.064f, 0.012f},
                {0.53f, 0.062f, 0.068f, 0.02f},
                {0.6f, 0.07f, 0.075f, 0.014f},
                {0.74f, 0.073f, 0.078f, 0.007f},
                {0.86f, 0.06f, 0.062f},
                {0.94f, 0.03f}});
  }
}

void CarveShins(Carver& c) {
  for (const Side& side : {Left, Right})
    CarveOnLeg(c, side,
               {{0.1f, 0.032f, 0.037f, -0.008f},
                {0.16f, 0.034f, 0.04f, -0.008f},
                {0.32f, 0.051f, 0.056f, -0.006f},
                {0.42f, 0.052f}});
}

void CarveFoot(Carver& c, const Side& side, uint32_t leather) {
  const Vec3 axis(PlainJoint(side.foot).x, 0, 0);
  c.BindTo(side.foot);
  c.Paint(DarkLeather);
  // The sole, closed underneath. Its upper ring is repeated as the first ring of the leather.
  c.Lathe(axis, {{0, 0, 0, 0.05f}, {0, 0.054f, 0.13f, 0.05f}, {0.02f, 0.054f, 0.13f, 0.05f}}, 10);
  c.Paint(leather);
  c.Lathe(axis,
          {{0.02f, 0.054f, 0.13f, 0.05f},
           {0.052f, 0.052f, 0.118f, 0.044f},
           {0.085f, 0.045f, 0.072f, 0.006f},
           {0.125f, 0.04f, 0.048f, -0.008f}},
          10);
}

void CarveMantle(Carver& c, uint32_t cloth) {
  constexpr int Sides = 16;
  constexpr Ring Rings[] = {{1.315f, 0.305f, 0.196f, -0.03f},
                            {1.33f, 0.303f, 0.193f, -0.028f},
                            {1.44f, 0.288f, 0.164f, -0.014f},
                            {1.512f, 0.225f, 0.128f},
                            {1.545f, 0.072f, 0.076f}};
  const auto point = [&](int i, int j) {
    // `hanging` rises from 0 at the neck to 1 at the hem. It scales the folds, the dip and the
    // front opening, which grows from about 0.02 at the neck to 0.44 at the hem.
    const float hanging = Ease(1.55f, 1.315f, Rings[j].y), gap = 0.02f + 0.42f * hanging;
    const float angle = Mix(gap, 2 * Pi - gap, float(i) / Sides), fold = 1 + (i % 2 ? -0.025f : 0.025f) * hanging;
    // Lowers the hem. The fourth power acts only behind and adds up to 0.09 there; the other term
    // lowers front and back and raises the sides. In the middle of the back the hem drops by 0.09
    // + 0.035 = 0.125, at the sides it rises by 0.035.
    const float dip =
        hanging * (0.09f * Square(Square(std::min(0.0f, std::cos(angle)))) + 0.035f * std::cos(2 * angle));
    return Rings[j].PointAt(angle) * Vec3(fold, 1, fold) - Vec3(0, dip, 0);
  };
  c.bind = [](Vec3 p) {
    // The lower middle of the back goes with the top bone of the cloak, so that the mantle stays
    // on it. The rest passes from the chest to the nearer arm, outwards and downwards, by at most
    // 0.9.
    const float behind = Ease(-0.1f, -0.2f, p.z) * Ease(1.42f, 1.25f, p.y) * Ease(0.2f, 0.12f, std::abs(p.x));
    if (behind > 0) return Binding{Chest, CloakTop, behind};
    return Binding{Chest, (p.x < 0 ? Left : Right).arm,
                   0.9f * Ease(0.1f, 0.26f, std::abs(p.x)) * Ease(1.54f, 1.42f, p.y)};
  };
  c.Paint(OldBrass);
  c.Sheet(Sides, 1, point, Rgb(cloth) * Shade);
  c.Paint(cloth, 1.1f);
  c.Sheet(Sides, 3, [&](int i, int j) { return point(i, j + 1); }, Rgb(cloth) * Shade);
  c.BindTo(Chest);
  c.Paint(Brass);
  c.Rod({0, 1.497f, 0.105f}, {0, 1.505f, 0.13f}, 0.026f, 0.019f, 8);
}

}  // namespace

Shape Shirt(uint32_t cloth) {
  Carver c(21);
  CarveTrunk(c, cloth);
  CarveSleeves(c, cloth);
  CarveSkirt(c, {0.8f, cloth, cloth});
  CarveCollar(c, cloth, 0.005f);
  c.Paint(Leather);
  for (const float y : {1.37f, 1.4f, 1.43f}) {
    // Follows the slope of the chest, so that the laces lie just on the cloth. They are bound to
    // the chest because CarveCollar left it so.
    const float z = 0.142f - (y - 1.33f) * 0.33f;
    c.Beam({-0.022f, y, z}, {0.022f, y + 0.008f, z}, 0.003f, 0.003f);
  }
  return c.shape;
}

Shape Coat(uint32_t cloth, uint32_t lining) {
  Carver c(3);
  CarveTrunk(c, cloth);
  CarveSleeves(c, cloth);
  CarveSkirt(c, {0.6f, cloth, lining, 0.35f});
  CarveBelt(c, Leather);
  CarvePouch(c);
  CarveCollar(c, Linen, 0.03f);
  c.Paint(lining);
  CarvePanel(c, 0, 0.07f, 4, 0.003f);
  c.Paint(Brass);
  // The buttons keep the trunk binding that CarvePanel set. Their z follows the front of the trunk
  // as it swells towards the chest.
  for (const float y : {1.12f, 1.33f}) c.Ball({0, y, 0.119f + (y - 1.1f) * 0.11f}, Vec3(0.009f), 3, 5);
  // A strap runs from the right shoulder to the left hip, in front and behind.
  c.Paint(Leather);
  // One angle for each of the five lower trunk rings, from the left hip up to the right shoulder.
  constexpr float Angles[] = {-1.05f, -0.52f, 0, 0.52f, 0.8f};
  for (const float face : {1.0f, -1.0f}) {
    c.Sheet(1, 4, [&](int i, int j) {
      Ring ring = TrunkRings[j];
      ring.width += 0.007f, ring.depth += 0.007f;
      // The back is the front's mirror image, which would reverse the order of the columns.
      // Swapping the sign of the half width with `face` undoes that: in both cases the final angle
      // grows with i, and the strap faces outwards.
      const float angle = Angles[j] + (i ? 0.15f : -0.15f) * face;
      return ring.PointAt(face > 0 ? angle : Pi - angle);
    });
  }
  return c.shape;
}

Shape Cuirass(uint32_t tabard) {
  Carver c(22);
  CarveSleeves(c, Mail);
  CarveSkirt(c, {0.68f, Mail, DarkSteel, 0.3f});
  c.bind = OnTrunk;
  c.Paint(Steel);
  // Takes the place of CarveTrunk, with rings a little wider than the cloth's and only 8 sides for
  // flat plates.
  c.Lathe({},
          {{WaistLevel, 0.15f, 0.112f},
           {1.1f, 0.154f, 0.118f},
           {1.2f, 0.174f, 0.138f, 0.01f},
           {1.33f, 0.192f, 0.146f, 0.012f},
           {1.45f, 0.18f, 0.108f},
           {1.52f, 0.052f}},
          8);
  c.Paint(OldBrass);
  c.Lathe({}, {{1.1f, 0.158f, 0.122f}, {1.118f, 0.162f, 0.126f, 0.002f}}, 8);
  for (const float face : {1.0f, -1.0f}) {
    // The two depths differ because the breastplate's rings are shifted forwards by about 0.012.
    // Each ornament starts inside the steel and stands out of it.
    const float z = face > 0 ? 0.15f : -0.128f;
    c.Rod({0, 1.31f, z - 0.02f * face}, {0, 1.31f, z + 0.012f * face}, 0.05f, 0.034f, 4);
  }
  CarveCollar(c, DarkSteel, 0.025f);
  c.Paint(tabard);
  for (const float middle : {0.0f, Pi}) CarveFlap(c, middle, 0.5f, 0.56f, 0.008f);
  CarveBelt(c, DarkLeather);
  for (const Side& side : {Left, Right}) {
    c.Paint(Steel);
    // The lower edge turns inwards, and the top closes over the shoulder. The next plate reaches
    // up to 1.36, under this one's edge at 1.345, so no gap shows between them.
    CarveOnArm(c, side, {{1.35f, 0.05f}, {1.345f, 0.073f}, {1.43f, 0.074f}, {1.478f, 0.046f}, {1.49f, 0}});
    CarveOnArm(c, side, {{1.28f, 0.05f}, {1.275f, 0.066f}, {1.36f, 0.064f}});
    c.Paint(OldBrass);
    CarveOnArm(c, side, {{1.338f, 0.06f}, {1.338f, 0.077f}, {1.354f, 0.077f}, {1.354f, 0.06f}});
  }
  return c.shape;
}

Shape Robe(uint32_t cloth, uint32_t trim) {
  Carver c(23);
  CarveTrunk(c, cloth);
  CarveSkirt(c, {0.3f, cloth, trim, 0.12f});
  CarveBelt(c, trim, false);
  CarveCollar(c, Linen, 0.035f);
  c.Paint(Linen);
  CarvePanel(c, 0, 0.26f, 4, 0.003f);
  c.Paint(trim);
  // The bands cover the angles from 0.23 to 0.37 on either side. They lie over the edges of the
  // linen at 0.26, with more lift.
  for (const float angle : {-0.3f, 0.3f}) CarvePanel(c, angle, 0.07f, 4, 0.005f);
  CarvePanel(c, Pi, 0.09f, 4, 0.003f);
  for (const Side& side : {Left, Right}) {
    c.Paint(cloth);
    CarveUpperSleeve(c, side);
    CarveOnArm(c, side, {{1.0f, 0.076f}, {1.1f, 0.064f}, {1.135f, 0.049f}});
    c.Paint(trim);
    CarveOnArm(c, side, {{0.972f, 0.08f}, {1.0f, 0.076f}});
    c.Paint(cloth, Shade);
    // A dark surface closes the wide sleeve just below its trim and passes for the shaded inside.
    CarveOnArm(c, side, {{0.96f, 0}, {0.96f, 0.028f}, {0.972f, 0.08f}});
  }
  return c.shape;
}

Shape Dress(uint32_t skirt, uint32_t bodice) {
  Carver c(24);
  CarveTrunk(c, Linen);
  CarveSleeves(c, Linen);
  CarveSkirt(c, {0.2f, skirt, bodice});
  c.bind = OnTrunk;
  c.Paint(bodice);
  // A copy of the four lowest rings, up to 1.33, so the shared ones stay as they are. The shoulder
  // straps below run on to 1.452 over the linen.
  std::vector<Ring> rings(TrunkRings.begin(), TrunkRings.begin() + 4);
  for (Ring& ring : rings) ring.width += 0.004f, ring.depth += 0.004f;
  c.Lathe({}, rings, TrunkSides);
  for (const float angle : {-0.6f, 0.6f, Pi - 0.6f, Pi + 0.6f}) CarvePanel(c, angle, 0.14f, 4, 0.003f);
  return c.shape;
}

Shape Jerkin(uint32_t cloth) {
  constexpr float Lift = 0.006f;
  Carver c(33);
  c.bind = OnTrunk;
  c.Paint(cloth);
  c.Sheet(TrunkSides, int(TrunkRings.size()) - 1, [](int i, int j) {
    Ring ring = TrunkRings[j];
    ring.width += Lift, ring.depth += Lift;
    // The collar opens towards the neck.
    const float gap = 0.04f + 0.4f * Ease(1.2f, 1.5f, ring.y);
    return ring.PointAt(std::clamp(i * 2 * Pi / TrunkSides, gap, 2 * Pi - gap));
  });
  CarveBelt(c, Leather);
  return c.shape;
}

Shape Apron(uint32_t cloth) {
  Carver c(25);
  c.Paint(cloth);
  // The bib ends at ring 3, on the chest, and the flap continues it below the waist. The belt in
  // the same cloth hides the seam.
  CarvePanel(c, 0, Pi / 6, 3, 0.008f);
  CarveFlap(c, 0, 0.85f, 0.52f, 0.007f);
  CarveBelt(c, cloth, false);
  return c.shape;
}

Shape Breeches(uint32_t cloth, uint32_t skin) {
  Carver c(26);
  c.Paint(cloth);
  CarveSeatAndThighs(c);
  c.Paint(skin);
  CarveShins(c);
  return c.shape;
}

Shape Trousers(uint32_t cloth) { return Breeches(cloth, cloth); }

Shape Greaves() {
  Carver c(27);
  // This replaces the carver's whole shape, so it has to come before anything is carved.
  c.shape = Trousers(Charcoal);
  c.Paint(Steel);
  for (const Side& side : {Left, Right}) {
    CarveOnLeg(c, side, {{0.59f, 0.06f}, {0.59f, 0.076f, 0.082f, 0.014f}, {0.72f, 0.078f, 0.084f, 0.008f}});
    // The knee plate follows thigh and shin equally and so stays in front of the bent knee.
    c.bind = [&](Vec3) { return Binding{side.thigh, side.shin, 0.5f}; };
    c.Ball(PlainJoint(side.shin) + Vec3(0, 0, 0.04f), {0.058f, 0.062f, 0.052f}, 4, 6);
  }
  return c.shape;
}

Shape Hands(uint32_t skin) {
  Carver c(28);
  c.Paint(skin);
  for (const Side& side : {Left, Right}) CarveFist(c, side);
  return c.shape;
}

Shape Gloves(uint32_t hand, uint32_t cuff, uint32_t strap) {
  Carver c(29);
  c.shape = Hands(hand);
  for (const Side& side : {Left, Right}) {
    c.Paint(cuff);
    CarveOnArm(c, side, {{0.94f, 0}, {0.94f, 0.035f}, {1.09f, 0.053f}, {1.09f, 0.03f}});
    c.Paint(strap);
    for (const float y : {0.96f, 1.055f}) {
      // The cuff widens from 0.035 at 0.94 to 0.053 at 1.09, which is 0.12 per unit. The strap
      // follows the same slope, 0.004 further out.
      const float radius = 0.039f + (y - 0.94f) * 0.12f;
      CarveOnArm(c, side, {{y, radius}, {y + 0.016f, radius + 0.002f}});
    }
  }
  return c.shape;
}

Shape Shoes(uint32_t leather, uint32_t band) {
  Carver c(30);
  for (const Side& side : {Left, Right}) {
    CarveFoot(c, side, leather);
    c.Paint(band);
    // Both edges turn inwards, so the band has thickness and covers the top of the shoe at 0.125.
    CarveOnLeg(c, side,
               {{0.11f, 0.03f}, {0.11f, 0.046f, 0.054f, -0.008f}, {0.16f, 0.046f, 0.052f, -0.008f}, {0.16f, 0.02f}});
  }
  return c.shape;
}

Shape Boots(uint32_t shaft, uint32_t cuff) {
  Carver c(31);
  for (const Side& side : {Left, Right}) {
    CarveFoot(c, side, shaft);
    // The shaft takes its colour from CarveFoot, which leaves the leather as the current paint.
    CarveOnLeg(c, side,
               {{0.05f, 0.046f, 0.058f, -0.01f},
                {0.13f, 0.043f, 0.051f, -0.008f},
                {0.16f, 0.045f, 0.053f, -0.008f},
                {0.32f, 0.061f, 0.067f, -0.006f},
                {0.4f, 0.06f, 0.064f}});
    c.Paint(cuff);
    // The cuff starts inside the shaft, turns down over it and ends in an inward rim at 0.45,
    // above the shaft's end at 0.4.
    CarveOnLeg(c, side, {{0.375f, 0.058f}, {0.365f, 0.07f, 0.076f}, {0.45f, 0.076f, 0.083f, 0.006f}, {0.45f, 0.04f}});
    c.Paint(DarkLeather);
    CarveOnLeg(c, side, {{0.14f, 0.048f, 0.056f, -0.008f}, {0.162f, 0.05f, 0.058f, -0.008f}});
  }
  return c.shape;
}

Shape Cloak(uint32_t cloth, uint32_t lining) {
  constexpr int Folds = 14, Rows = 8;
  Carver c(32);
  CarveMantle(c, cloth);
  const auto point = [&](int i, int j) {
    // 1 at the hem and 0 at the top. Row 0 is a narrow trim from 1 to 0.975, and the other seven
    // rows share the rest evenly. `across` runs from -1 to 1 between the side edges.
    const float down = j == 0 ? 1 : 0.975f * (Rows - j) / (Rows - 1), across = 2.0f * i / Folds - 1;
    // The folds vanish at the top, where the mantle covers the cloak. The sine makes their depth
    // uneven, between half and one and a half times the usual.
    const float fold = 1 + (i % 2 ? -0.085f : 0.085f) * down * (1 + 0.5f * std::sin(i * 2.1f));
    // The square lifts the lower corners: the hem is at 0.27 in the middle and at 0.34 at the
    // sides.
    const Ring ring{Mix(1.42f, 0.27f + 0.07f * Square(across), down), Mix(0.205f, 0.35f, down) * fold,
                    Mix(0.13f, 0.23f, down) * fold, Mix(-0.016f, -0.11f, down)};
    return ring.PointAt(Pi + across * 1.25f);
  };
  // Passes from the chest down the three cloak bones, changing at the joints of the lower two.
  c.bind = Chain({Chest, CloakTop, CloakMiddle, CloakHem}, {1.36f, PlainJoint(CloakMiddle).y, PlainJoint(CloakHem).y},
                 0.12f);
  c.Paint(OldBrass);
  c.Sheet(Folds, 1, point, c.color * 0.6f);
  c.Paint(cloth);
  c.Sheet(Folds, Rows - 1, [&](int i, int j) { return point(i, j + 1); }, Rgb(lining) * 0.7f);
  return c.shape;
}

Shape BreastCloth() {
  constexpr float Bottom = 1.15f, Side = 0.22f, Lift = 0.012f;
  constexpr int Steps = 4;
  Carver c(29);
  c.bind = OnTrunk;
  // Mirrored, because a viewer in front of it sees +x on his left.
  c.map = [](Vec3 point) { return Vec2(0.5f - point.x / Side, (point.y - Bottom) / Side); };
  // A square patch from 1.15 to 1.37 in height. The map above gives coordinates from 0 to 1 over
  // it.
  c.Sheet(Steps, Steps, [](int i, int j) {
    const float y = Bottom + Side * float(j) / Steps;
    // The height must lie between the first and the last trunk ring, or there is no ring below or
    // above to mix. At 1.15 the neighbours are the rings at 1.1 and 1.2.
    const auto above = std::ranges::find_if(TrunkRings, [y](const Ring& ring) { return ring.y > y; });
    const Ring &low = *std::prev(above), &high = *above;
    const float share = (y - low.y) / (high.y - low.y);
    const Ring ring{y, glm::mix(low.width, high.width, share) + Lift, glm::mix(low.depth, high.depth, share) + Lift,
                    glm::mix(low.forward, high.forward, share)};
    // The arcsine undoes the sine in the ring's x, so the columns are evenly spaced in x and the
    // picture isn't stretched at the sides. Half of `Side` must stay below the ring's width: at
    // the bottom 0.11 against 0.172.
    return ring.PointAt(std::asin(Side * (float(i) / Steps - 0.5f) / ring.width));
  });
  return c.shape;
}

}  // namespace modelling::cast
