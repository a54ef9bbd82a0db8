/*
 * Carves a hooded, cloaked figure as one shape and supplies the skeleton that its corners are
 * bound to. Heights run along y, the face looks towards +z, and the left side has negative x. The
 * carving functions share one Carver, whose paint, binding, placement and variation stay in force
 * until they are set again, so the order of statements matters. Joints come from the skeleton,
 * which keeps mesh and bones aligned. The lantern's light is worked into the finished colours at
 * the very end.
 */
#include "sample_world/figure.h"

#include "modelling/carver.h"
#include "sample_world/figure_motion.h"
#include "sample_world/props.h"

namespace modelling {
namespace {

using namespace bones;

constexpr uint32_t Leather = 0x5b4030, Trousers = 0x45423e, Skin = 0xcf9d7c, Hair = 0x4a3024, Brass = 0xc9a661,
                   Steel = 0xaab2b5, Linen = 0xd9ccb0;
// Its length equals the height of the lantern's bail, so the top of the bail comes to lie exactly
// at the lantern's joint.
constexpr Vec3 FlameBelowGrip{0, -0.215f, 0};

Vec3 Joint(int bone) { return FigureSkeleton()[bone].joint; }

/// Binds by height: `bones` from the top down, each handing over to the next within `reach` of that one's joint.
std::function<Binding(Vec3)> Chain(std::vector<int> bones, std::vector<float> heights, float reach) {
  // Needs one bone more than heights, and heights at least twice `reach` apart, or the bands would
  // overlap and the binding would jump. On the trunk the bands are 1.35 to 1.19 and 1.18 to 1.02:
  // a point at 1.185 has left the first and not yet entered the second, so it belongs wholly to
  // the spine.
  return [=](Vec3 point) {
    size_t i = 0;
    while (i + 1 < heights.size() && point.y < heights[i] - reach) ++i;
    return Binding{bones[i], bones[i + 1], Ease(heights[i] + reach, heights[i] - reach, point.y)};
  };
}

Binding OnTrunk(Vec3 point) { return Chain({Chest, Spine, Hips}, {1.27f, 1.1f}, 0.08f)(point); }

void CarveLeg(Carver& c, const Side& side) {
  // Thigh, shin and foot share one x, so a single upright axis serves the whole leg. Its height is
  // zero, which makes the ring heights below absolute.
  const Vec3 axis(Joint(side.shin).x, 0, 0);
  c.bind = Chain({side.thigh, side.shin, side.foot}, {Joint(side.shin).y, 0.11f}, 0.05f);
  c.Paint(Trousers);
  c.Lathe(axis,
          {{0.42f, 0.052f},
           {0.48f, 0.062f, 0.066f, 0.012f},
           {0.53f, 0.062f, 0.068f, 0.02f},
           {0.6f, 0.07f, 0.075f, 0.014f},
           {0.9f, 0.08f, 0.085f}},
          8);
  c.Paint(Leather);
  // The shaft starts at 0.05, inside the shoe that reaches up to 0.125, so the two still overlap
  // when the ankle bends.
  c.Lathe(axis,
          {{0.05f, 0.046f, 0.058f, -0.01f},
           {0.13f, 0.042f, 0.05f, -0.008f},
           {0.3f, 0.06f, 0.066f, -0.006f},
           {0.4f, 0.06f, 0.064f}},
          8);
  c.Paint(Leather, 1.45f);
  // The last two rings have the same height and differ in radius, which gives the cuff a flat top
  // that closes in on the trouser leg.
  c.Lathe(axis, {{0.375f, 0.058f}, {0.365f, 0.07f, 0.076f}, {0.45f, 0.077f, 0.084f, 0.006f}, {0.45f, 0.05f}}, 8);
  c.Paint(Leather, 0.55f);
  c.Lathe(axis, {{0.14f, 0.047f, 0.055f, -0.008f}, {0.162f, 0.049f, 0.057f, -0.008f}}, 8);
  // Sole and shoe follow the foot alone and stay rigid, while the shaft above blends into the
  // shin.
  c.BindTo(side.foot);
  // A first ring without radius, at the height of the next, closes the sole from below.
  c.Lathe(axis, {{0, 0, 0, 0.05f}, {0, 0.056f, 0.135f, 0.052f}, {0.02f, 0.056f, 0.135f, 0.052f}}, 10);
  c.Paint(Leather);
  c.Lathe(axis,
          {{0.02f, 0.056f, 0.135f, 0.052f},
           {0.052f, 0.053f, 0.122f, 0.046f},
           {0.085f, 0.045f, 0.072f, 0.006f},
           {0.125f, 0.04f, 0.048f, -0.008f}},
          10);
}

void CarveArm(Carver& c, const Side& side, const Clothes& clothes) {
  const Vec3 shoulder = Joint(side.arm), elbow = Joint(side.forearm), wrist = Joint(side.hand);
  // Centres a ring on the line from the elbow to the shoulder or the wrist, so that the sleeve
  // follows the bent arm. At height 1.36 the share is 0.19 / 0.26 = 0.73, which puts the centre
  // 0.208 from the middle of the body. The ring at 1.44 lies just above the shoulder and simply
  // extends the line.
  const auto ring = [&](float y, float radius) {
    const Vec3 from = y > elbow.y ? shoulder : wrist;
    const Vec3 middle = glm::mix(elbow, from, (y - elbow.y) / (from.y - elbow.y));
    return Ring{y, radius, radius, middle.z, middle.x};
  };
  c.bind = Chain({side.arm, side.forearm}, {elbow.y}, 0.04f);
  c.Paint(clothes.coat);
  c.Lathe({},
          {ring(1.08f, 0.042f), ring(1.135f, 0.056f), ring(1.18f, 0.055f), ring(1.23f, 0.054f), ring(1.36f, 0.054f),
           ring(1.44f, 0.03f)},
          7);
  c.Paint(Leather);
  // Reaches up to 1.1, over the sleeve's end at 1.08, and then steps inwards to close the gap
  // between them.
  c.Lathe({}, {ring(0.945f, 0), ring(0.945f, 0.035f), ring(1.1f, 0.052f), ring(1.1f, 0.04f)}, 7);
  c.Paint(Leather, 1.6f);
  for (const float y : {0.97f, 1.06f}) {
    // The slope of 0.11 is that of the forearm piece, whose radius grows from 0.035 to 0.052 over
    // a height of 0.155. The bands thus stand about 0.004 proud of it at both heights.
    const float radius = 0.039f + (y - 0.945f) * 0.11f;
    c.Lathe({}, {ring(y, radius), ring(y + 0.014f, radius + 0.002f)}, 7);
  }
  c.BindTo(side.hand);
  c.Paint(Skin);
  // Points towards the body on either side, so one set of numbers gives two mirrored hands.
  const float in = -side.sign;
  c.Lathe(wrist,
          {{-0.108f, 0, 0, 0.005f, 0.016f * in},
           {-0.104f, 0.02f, 0.034f, 0.005f, 0.012f * in},
           {-0.07f, 0.029f, 0.044f, 0.005f, 0.002f * in},
           {-0.025f, 0.024f, 0.036f},
           {0.015f, 0.022f, 0.025f}},
          6, 30);
  c.Rod(wrist + Vec3(0.008f * in, -0.022f, 0.024f), wrist + Vec3(0.022f * in, -0.078f, 0.048f), 0.016f, 0.01f, 5);
}

void CarveCoat(Carver& c, const Clothes& clothes) {
  constexpr int Sides = 12;
  c.bind = OnTrunk;
  c.Paint(clothes.coat);
  // Kept by name because the trim down the front is laid along points of these same rings.
  const std::vector<Ring> trunk{{1.02f, 0.148f, 0.11f},          {1.1f, 0.152f, 0.114f}, {1.2f, 0.168f, 0.124f, 0.004f},
                                {1.33f, 0.188f, 0.132f, 0.008f}, {1.45f, 0.17f, 0.1f},   {1.52f, 0.06f}};
  c.Lathe({}, trunk, Sides);

  // The skirt is slit in front, and each half goes with its leg.
  c.bind = [](Vec3 p) {
    // The thigh's share rises from nothing at 0.98 to 0.8 at 0.66. It also fades to nothing at x =
    // 0, where the choice of leg flips; without that the skirt would tear down the middle of the
    // back.
    return Binding{Hips, (p.x < 0 ? Left : Right).thigh,
                   0.8f * Ease(0.98f, 0.66f, p.y) * Ease(0, 0.015f, std::abs(p.x))};
  };
  const Ring skirt[] = {{0.6f, 0.232f, 0.168f},
                        {0.63f, 0.228f, 0.165f},
                        {0.76f, 0.213f, 0.153f},
                        {0.9f, 0.19f, 0.137f},
                        {1.02f, 0.148f, 0.11f}};
  const auto onSkirt = [&](int i, int j) {
    // Half the width of the slit, as an angle: zero from 0.9 upwards, and 0.55 * 0.3 = 0.165 at
    // the hem.
    const float slit = std::max(0.0f, 0.55f * (0.9f - skirt[j].y)),
                angle = Mix(slit, 2 * Pi - slit, float(i) / (Sides + 2));
    // Every other column stands out and the rest draw in, by 4.2 percent at the hem and not at all
    // at 1.02. There the skirt has the radii of the trunk's lowest ring, so the two meet without a
    // step.
    const float pleat = 1 + (i % 2 ? -0.1f : 0.1f) * (1.02f - skirt[j].y);
    return skirt[j].PointAt(angle) * Vec3(pleat, 1, pleat) +
           Vec3(0, (1.02f - skirt[j].y) * 0.1f * -std::cos(2 * angle), 0);
  };
  // Leaves out the lowest row, which follows in the lining's colour as a border. Both sheets take
  // their points from the same function and so share an edge.
  c.Sheet(Sides + 2, 3, [&](int i, int j) { return onSkirt(i, j + 1); }, Rgb(clothes.coat) * 0.3f);
  c.Paint(clothes.lining);
  c.Sheet(Sides + 2, 1, onSkirt, Rgb(clothes.lining) * 0.3f);
  c.BindTo(Hips);
  c.Paint(Trousers);
  // Closes the body beneath the skirt and overlaps the trouser legs, which end at 0.9.
  c.Lathe({}, {{0.82f, 0}, {0.86f, 0.13f, 0.09f}, {1.02f, 0.14f, 0.1f}}, 8);

  // Back to the trunk's binding, so that trim, buttons and strap bend along with the coat they lie
  // on.
  c.bind = OnTrunk;
  c.Paint(clothes.lining);
  for (int i = 0; i < 3; ++i) c.Beam(trunk[i].PointAt(0), trunk[i + 1].PointAt(0), 0.011f, 0.003f);
  c.Paint(Brass);
  // The depth grows with the height as the chest swells, which keeps both buttons just outside the
  // cloth.
  for (const float y : {1.13f, 1.32f}) c.Ball({0, y, 0.118f + (y - 1.1f) * 0.12f}, Vec3(0.009f), 3, 5);
  // The sword belt runs from the right shoulder to the left hip.
  c.Paint(Leather, 1.2f);
  const Vec3 strap[] = {{0.135f, 1.41f, 0.085f},
                        {0.085f, 1.335f, 0.129f},
                        {0, 1.225f, 0.138f},
                        {-0.075f, 1.13f, 0.109f},
                        {-0.135f, 1.05f, 0.062f}};
  // Read backwards, so that the rows rise from hip to shoulder as those of the skirt rise from hem
  // to waist.
  c.Sheet(1, 4, [&](int i, int j) { return strap[4 - j] + Vec3(0, i ? -0.03f : 0.03f, 0.004f); });
}

void CarveBelt(Carver& c) {
  c.BindTo(Hips);
  c.Paint(Leather);
  c.Lathe({}, {{0.99f, 0.15f, 0.11f}, {0.99f, 0.168f, 0.127f}, {1.048f, 0.16f, 0.122f}, {1.048f, 0.14f, 0.1f}}, 12);
  c.Beam({0.045f, 1.0f, 0.124f}, {0.056f, 0.86f, 0.15f}, 0.013f, 0.003f);
  c.Paint(Brass);
  c.Box({0, 1.019f, 0.125f}, {0.03f, 0.034f, 0.005f});
  c.Paint(Leather, 0.8f);
  // Smaller than the brass plate and 0.002 further forward, so only a frame of brass remains
  // visible.
  c.Box({0, 1.019f, 0.127f}, {0.019f, 0.023f, 0.005f});

  // From here the pouch is carved around its own origin. The placement must be cleared afterwards,
  // or the parts that follow would be moved and turned as well.
  c.place = At({0.158f, 0.94f, 0.1f}, 48);
  c.Paint(Leather, 1.25f);
  c.Lathe({}, {{-0.065f, 0}, {-0.06f, 0.048f, 0.026f}, {-0.02f, 0.06f, 0.036f}, {0.05f, 0.052f, 0.026f}}, 6, 30);
  c.Paint(Leather, 1.7f);
  c.Lathe({}, {{0, 0.063f, 0.04f}, {0.055f, 0.056f, 0.03f}, {0.066f, 0}}, 6, 30);
  c.Paint(Brass);
  c.Ball({0, 0.005f, 0.037f}, Vec3(0.009f), 3, 5);
  c.place = {};
}

void CarveSword(Carver& c) {
  // Lets the sword be carved upright around its joint, with the blade along negative y, and then
  // turns that axis into the direction of the blade.
  c.place = {Joint(Sword), Quat(Vec3(0, -1, 0), BladeDirection)};
  // The scabbard hangs on the hips and the rest on the sword's own bone, so a pose can draw the
  // blade and leave the scabbard behind.
  c.BindTo(Hips);
  c.Paint(Leather, 0.6f);
  c.Lathe({}, {{-0.68f, 0.013f, 0.024f}, {-0.07f, 0.015f, 0.032f}, {-0.07f, 0}}, 6);
  c.Paint(Brass, 0.8f);
  c.Lathe({}, {{-0.76f, 0}, {-0.68f, 0.015f, 0.027f}}, 6);
  c.BindTo(Sword);
  c.Box({0, -0.06f, 0}, {0.01f, 0.008f, 0.07f});
  c.Ball({0, 0.068f, 0}, Vec3(0.021f), 4, 6);
  c.Paint(Leather, 0.7f);
  c.Rod({0, -0.055f, 0}, {0, 0.055f, 0}, 0.015f, 0.013f, 6);
  c.Paint(Steel);
  // Thinner and narrower than the scabbard, and with its tip at -0.73 short of the end at -0.76,
  // so the sheathed blade does not poke through.
  c.Lathe({}, {{-0.73f, 0}, {-0.65f, 0.004f, 0.019f}, {-0.065f, 0.006f, 0.025f}}, 4);
  c.place = {};
}

void CarveHead(Carver& c) {
  c.bind = Chain({Head, Neck}, {1.57f}, 0.03f);
  c.Paint(Skin, 0.6f);
  c.Lathe({}, {{1.5f, 0.05f}, {1.62f, 0.047f, 0.05f, 0.005f}}, 8);
  c.BindTo(Head);
  // Stays in force for all of the face, until the hair sets its own.
  c.variation = 0.012f;
  c.Paint(Skin);
  c.Lathe({},
          {{1.566f, 0, 0, 0.05f},
           {1.568f, 0.03f, 0.036f, 0.056f},
           {1.605f, 0.062f, 0.078f, 0.022f},
           {1.655f, 0.077f, 0.092f, 0.01f},
           {1.684f, 0.077f, 0.087f, 0.01f},
           {1.708f, 0.079f, 0.093f, 0.01f},
           {1.76f, 0.054f, 0.072f, 0.005f}},
          10, 18);
  const Vec3 bridge(0, 1.698f, 0.097f), tip(0, 1.648f, 0.118f), leftWing(-0.015f, 1.641f, 0.096f),
      rightWing(0.015f, 1.641f, 0.096f);
  // The corners run counterclockwise as seen from outside, here and in the next two. The back
  // stays open, since it lies against the face.
  c.Triangle(bridge, leftWing, tip);
  c.Triangle(bridge, tip, rightWing);
  c.Triangle(leftWing, rightWing, tip);

  for (const float s : {-1.0f, 1.0f}) {
    // Only the eyes go to this bone, so they can move apart from the head. The brows and the mouth
    // need the head bound again.
    c.BindTo(Eyes);
    c.Paint(0x2a211e);
    c.Beam({0.023f * s, 1.682f, 0.093f}, {0.047f * s, 1.683f, 0.08f}, 0.002f, 0.0048f);
    c.BindTo(Head);
    c.Paint(Hair);
    c.Beam({0.018f * s, 1.703f, 0.098f}, {0.04f * s, 1.706f, 0.089f}, 0.002f, 0.0024f);
    c.Beam({0.04f * s, 1.706f, 0.089f}, {0.058f * s, 1.701f, 0.075f}, 0.002f, 0.002f);
    c.Paint(0x9c6350);
    c.Beam({0, 1.614f, 0.0955f}, {0.02f * s, 1.6165f, 0.095f}, 0.002f, 0.002f);
  }
  // Hair: parted over the right eye, and down along both cheeks.
  c.Paint(Hair);
  c.variation = 0.12f;
  // The lower edge of the hair, one height for each of the angles below. It peaks at 1.765 for the
  // parting and falls to 1.58 at both ends, along the cheeks.
  constexpr float Fringe[] = {1.58f, 1.6f, 1.665f, 1.712f, 1.728f, 1.742f, 1.765f, 1.72f, 1.66f, 1.6f, 1.58f};
  c.Sheet(
      10, 2,
      [&](int i, int j) {
        // The middle ring lies 62 percent of the way from the fringe to 1.8, so it stays above the
        // edge in every column: at 1.716 over 1.58, and at 1.787 over 1.765.
        const Ring rings[] = {
            {Fringe[i], 0.087f, 0.1f, 0.01f}, {Mix(Fringe[i], 1.8f, 0.62f), 0.086f, 0.098f, 0.008f}, {1.805f, 0.025f}};
        constexpr float Angles[] = {-2.0f, -1.4f, -1.05f, -0.7f, -0.3f, 0.08f, 0.4f, 0.8f, 1.1f, 1.4f, 2.0f};
        return rings[j].PointAt(Angles[i]);
      },
      Rgb(Hair) * 0.4f);
  // Also applies to the hood, mantle, cloak and lantern, which do not set a variation themselves.
  c.variation = 0.035f;
}

void CarveHood(Carver& c, const Clothes& clothes) {
  // Pointed arches, from the face to the tip that hangs at the back.
  struct Arch {
    // `cut` scales how far the outline's third value shifts a point in depth: fully at the face,
    // not at all towards the back.
    float z, width, bottom, top, cut;
  };
  constexpr Arch Arches[] = {{0.112f, 0.106f, 1.51f, 1.812f, 1},     {0.118f, 0.122f, 1.5f, 1.83f, 1},
                             {0.092f, 0.128f, 1.495f, 1.838f, 0.9f}, {0.01f, 0.134f, 1.49f, 1.85f, 0.3f},
                             {-0.07f, 0.122f, 1.49f, 1.832f, 0},     {-0.135f, 0.08f, 1.5f, 1.775f, 0},
                             {-0.175f, 0.035f, 1.54f, 1.69f, 0},     {-0.215f, 0, 1.56f, 1.56f, 0}};
  // Half an arch: shares of its width and height, and how far the opening is cut back there.
  constexpr Vec3 Outline[] = {{0, 1, 0.028f},         {0.4f, 0.94f, 0.014f}, {0.76f, 0.8f, -0.012f},
                              {0.96f, 0.6f, -0.036f}, {1, 0.36f, -0.044f},   {0.78f, 0.13f, -0.026f},
                              {0.12f, 0, 0.004f}};
  constexpr int Half = std::size(Outline) - 1, RimRows = 2;
  const auto point = [&](int i, int j) {
    const Arch& arch = Arches[j];
    // Mirrors the half outline: column 6 is the top of the arch, and columns 0 and 12 are its two
    // lower ends.
    const Vec3 at = Outline[std::abs(i - Half)];
    const float width = at.y == 0 && arch.cut == 0 ? 0 : arch.width;  // closed behind the neck
    return Vec3((i < Half ? -at.x : at.x) * width, Mix(arch.bottom, arch.top, at.y), arch.z + at.z * arch.cut);
  };
  // The lower edge goes with the chest and the rest with the head, so the hood twists around the
  // neck when the head turns.
  c.bind = Chain({Head, Chest}, {1.55f}, 0.06f);
  const Vec3 shade = Rgb(clothes.cloak) * 0.22f;
  c.Paint(clothes.cloak, 1.5f);
  c.Sheet(2 * Half, RimRows, point, shade);
  c.Paint(clothes.cloak);
  c.Sheet(2 * Half, std::size(Arches) - 1 - RimRows, [&](int i, int j) { return point(i, j + RimRows); }, shade);
}

void CarveMantle(Carver& c, const Clothes& clothes) {
  constexpr int Sides = 16;
  constexpr Ring Rings[] = {{1.315f, 0.292f, 0.192f, -0.03f},
                            {1.33f, 0.29f, 0.189f, -0.028f},
                            {1.43f, 0.262f, 0.16f, -0.014f},
                            {1.485f, 0.2f, 0.125f},
                            {1.535f, 0.075f, 0.08f}};
  const auto point = [&](int i, int j) {
    // Zero at the neck and one at the hem. The front opening, the folds and the dip all grow with
    // it, so the mantle sits smoothly at the collar.
    const float hanging = Ease(1.54f, 1.315f, Rings[j].y), gap = 0.02f + 0.3f * hanging;
    const float angle = Mix(gap, 2 * Pi - gap, float(i) / Sides), fold = 1 + (i % 2 ? -0.025f : 0.025f) * hanging;
    // Lowers the hem by 0.035 in front and by 0.125 at the back, and raises it by 0.035 at the
    // sides, over the arms. From 1.315 it therefore hangs to 1.19 behind.
    const float dip =
        hanging * (0.09f * Square(Square(std::min(0.0f, std::cos(angle)))) + 0.035f * std::cos(2 * angle));
    return Rings[j].PointAt(angle) * Vec3(fold, 1, fold) - Vec3(0, dip, 0);
  };
  c.bind = [](Vec3 p) {
    // The arms take hold only outwards of 0.1 and below 1.52. Around the neck and the middle the
    // chest holds everything, so the change from left to right arm at x = 0 does not show.
    return Binding{Chest, (p.x < 0 ? Left : Right).arm,
                   0.95f * Ease(0.1f, 0.26f, std::abs(p.x)) * Ease(1.52f, 1.42f, p.y)};
  };
  c.Paint(Brass, 0.8f);
  c.Sheet(Sides, 1, point, Rgb(clothes.cloak) * 0.3f);
  c.Paint(clothes.cloak, 1.1f);
  c.Sheet(Sides, 3, [&](int i, int j) { return point(i, j + 1); }, Rgb(clothes.cloak) * 0.3f);
  c.BindTo(Chest);
  c.Paint(Linen, 0.8f);
  c.Lathe({}, {{1.49f, 0.07f, 0.09f, 0.012f}, {1.53f, 0.074f, 0.084f, 0.01f}, {1.556f, 0.056f, 0.062f, 0.004f}}, 8);
  c.Paint(Brass);
  c.Rod({0, 1.48f, 0.11f}, {0, 1.486f, 0.136f}, 0.028f, 0.02f, 8);
}

void CarveCloak(Carver& c, const Clothes& clothes) {
  constexpr int Folds = 14, Rows = 8;
  const auto point = [&](int i, int j) {
    // Row 0 is the hem at 1, and row 1 follows at 0.975, which leaves a narrow strip for the brass
    // border. The other rows climb in equal steps to 0 at the shoulders.
    const float down = j == 0 ? 1 : 0.975f * (Rows - j) / (Rows - 1), across = 2.0f * i / Folds - 1;
    // The sine makes the folds uneven in depth. They vanish at the top, where `down` is zero.
    const float fold = 1 + (i % 2 ? -0.085f : 0.085f) * down * (1 + 0.5f * std::sin(i * 2.1f));
    // The hem hangs at 0.27 in the middle of the back and rises to 0.34 at the two side edges.
    const Ring ring{Mix(1.42f, 0.27f + 0.07f * Square(across), down), Mix(0.205f, 0.35f, down) * fold,
                    Mix(0.115f, 0.22f, down) * fold, Mix(-0.012f, -0.09f, down)};
    // Centred on the back, with 1.3 radians to either side, so the front stays free.
    return ring.PointAt(Pi + across * 1.3f);
  };
  c.bind = Chain({Chest, CloakTop, CloakMiddle, CloakHem}, {1.36f, Joint(CloakMiddle).y, Joint(CloakHem).y}, 0.12f);
  c.Paint(Brass, 0.8f);
  c.Sheet(Folds, 1, point, c.color * 0.6f);
  c.Paint(clothes.cloak);
  c.Sheet(Folds, Rows - 1, [&](int i, int j) { return point(i, j + 1); }, Rgb(clothes.lining) * 0.7f);
}

void CarveHandLantern(Carver& c) {
  c.BindTo(Lantern);
  // Puts the origin at the flame, with the bail reaching from there back up to the grip.
  c.place = At(Joint(Lantern) + FlameBelowGrip);
  c.Paint(Iron);
  const Vec3 bail[] = {{-0.03f, 0.11f, 0}, {-0.04f, 0.17f, 0}, {0, 0.215f, 0}, {0.04f, 0.17f, 0}, {0.03f, 0.11f, 0}};
  for (int i = 0; i < 4; ++i) c.Rod(bail[i], bail[i + 1], 0.004f, 0.004f, 4);
  CarveLantern(c, 0.072f);
  c.place = {};
}

/// The engine has no lamps, so the lantern's light lies in the colours, as it falls while the figure waits.
void WarmByLantern(Shape& shape) {
  constexpr Vec3 Warmth{2.0f, 1.0f, 0.3f};
  constexpr float Reach = 0.6f;
  // The light is measured on the posed figure but stored in the unposed one, whose triangles have
  // the same indices. It is fixed from then on and does not follow later movements.
  const Stance stance = Waiting(0);
  const Shape posed = stance.Applied(shape);
  const Vec3 flame = FlameOf(stance);
  for (size_t i = 0; i < shape.size(); ++i) {
    if (shape[i].surface != Surface::Matt) continue;
    for (int k = 0; k < 3; ++k) {
      const Vec3 way = flame - posed[i].corners[k].position;
      const float facing = std::max(0.0f, glm::dot(posed[i].normal, glm::normalize(way)));
      // A corner that faces the flame from 0.6 away has its colour multiplied by 1 + Warmth / 2,
      // that is by 2, 1.5 and 1.15. One that faces away keeps its colour. Nothing casts a shadow.
      shape[i].corners[k].color *= 1.0f + Warmth * facing / (1 + glm::dot(way, way) / Square(Reach));
    }
  }
}

Skeleton MakeSkeleton() {
  // Joints are given in model space, not relative to the parent. Bones are looked up by position
  // in this list, so the order must agree with the bone constants, and a new bone must not shift
  // the others.
  Skeleton skeleton{{"root", -1, {}},
                    {"hips", Root, {0, 0.98f, 0}},
                    {"spine", Hips, {0, 1.1f, 0}},
                    {"chest", Spine, {0, 1.27f, 0}},
                    {"neck", Chest, {0, 1.5f, 0}},
                    {"head", Neck, {0, 1.58f, 0}},
                    {"eyes", Head, {0, 1.68f, 0.09f}},
                    {"cloak-top", Chest, {0, 1.4f, -0.1f}},
                    {"cloak-middle", CloakTop, {0, 1.0f, -0.16f}},
                    {"cloak-hem", CloakMiddle, {0, 0.62f, -0.2f}},
                    {"sword", Hips, {-0.19f, 1.05f, 0.075f}}};
  // Left comes before right, and each side adds its six bones in the same order, because the
  // constants of both sides count on it.
  for (const Side& side : {Left, Right}) {
    const std::string name = side.sign < 0 ? "left-" : "right-";
    const float s = side.sign;
    skeleton.insert(skeleton.end(), {{name + "arm", Chest, {0.195f * s, 1.43f, 0}},
                                     {name + "forearm", side.arm, {0.245f * s, 1.17f, -0.01f}},
                                     {name + "hand", side.forearm, {0.27f * s, 0.93f, 0.01f}},
                                     {name + "thigh", Hips, {0.092f * s, 0.93f, 0}},
                                     {name + "shin", side.thigh, {0.092f * s, 0.52f, 0.015f}},
                                     {name + "foot", side.shin, {0.092f * s, 0.09f, -0.01f}}});
  }
  // Reads the hand from the local list. Joint() would call FigureSkeleton() again while its static
  // is still being initialised.
  skeleton.push_back({"lantern", LeftHand, skeleton[LeftHand].joint + Grip});
  return skeleton;
}

}  // namespace

const Skeleton& FigureSkeleton() {
  static const Skeleton skeleton = MakeSkeleton();
  return skeleton;
}

Shape Figure(const Clothes& clothes) {
  Carver c(3);
  for (const Side& side : {Left, Right}) {
    CarveLeg(c, side);
    CarveArm(c, side, clothes);
  }
  CarveCoat(c, clothes);
  CarveBelt(c);
  CarveSword(c);
  CarveHead(c);
  CarveHood(c, clothes);
  CarveMantle(c, clothes);
  CarveCloak(c, clothes);
  // Must come after all other parts, since the light reaches only what is already in the shape.
  // Without a lantern its bone still exists, but nothing is bound to it.
  if (clothes.lantern) {
    CarveHandLantern(c);
    WarmByLantern(c.shape);
  }
  return c.shape;
}

// Uses the same offset as the carving, so the light starts where the lantern's flame is in any
// stance.
Vec3 FlameOf(const Stance& stance) { return stance.InModel(Lantern)(FlameBelowGrip); }

}  // namespace modelling
