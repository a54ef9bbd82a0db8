/*
 * Carves the head of a cast member and what it wears, at fixed coordinates on one plain figure, so
 * that separately made pieces fit together. Race, sex, the mystic flag and small style numbers
 * choose the measures and paints. A Carver collects the geometry, and its bone, paint and
 * variation stay in force until they are set again, so the order of the carving calls matters.
 * Face, HairOf and the headgear functions each start from a Carver of their own and return its
 * shape. Hair comes in two shapes, so that headgear can replace one and leave the other.
 */
#include "cast/head.h"

#include <array>

#include "cast/paints.h"
#include "modelling/carver.h"

namespace modelling::cast {
namespace {

using namespace bones;
using namespace paints;
using sample::Race;

// CarveBack and CarveFringe shape the loose hair of each cut; CarveTied adds what is bound up or
// stands out, which Short, Long and Bob don't have.
enum class Cut { Short, Tail, Long, Knot, Crest, Bob, Bun, Braids };

bool IsFemale(const sample::Body& body) { return body.sex == sample::Sex::Female; }

// Rows follow the numeric value of Race, so a reordered enum would swap palettes. The remainder
// keeps each body's four colors distinct: for color 3 an orc mystic gets (3 + 1) % 4 = 0, other
// mystics (3 + 2) % 4 = 1.
uint32_t HairColorOf(const sample::Body& body, int color) {
  constexpr std::array<std::array<uint32_t, HairColors>, 5> ByRace{{{0x4a3024, 0x1f1c1c, 0xc9a661, 0xc9ccc6},
                                                                    {0xe8cf6a, 0xe6e2da, 0xab8560, 0xc4683a},
                                                                    {0xe8eef4, 0x2e2a44, 0xc3a8ec, 0x6a8fb0},
                                                                    {0x1f1c1c, 0x7a2a2c, 0x5e4632, 0x989488},
                                                                    {0xb4533c, 0x5e4632, 0xd2a445, 0xe6e2da}}};
  // Mystics begin elsewhere in the row, so that their bodies are told from the fighters'.
  return ByRace[int(body.race)][(color + (body.mystic ? (body.race == Race::Orc ? 1 : 2) : 0)) % HairColors];
}

Cut CutOf(const sample::Body& body, int style) {
  using enum Cut;
  // The lengths, 5 and 7, must agree with HairStyles, so that the styles of a body run through
  // each cut once.
  constexpr Cut Men[] = {Short, Long, Tail, Crest, Knot}, Women[] = {Long, Tail, Bun, Knot, Braids, Bob, Short};
  // Each race begins with a cut of its own.
  const int first = int(body.race) + (body.mystic ? (IsFemale(body) ? 2 : 1) : 0);
  // A mystic woman whose race has the value 1 starts at 1 + 2 = 3, Knot; her style 5 wraps to 8 %
  // 7 = 1, Tail.
  if (IsFemale(body)) return Women[(first + style) % std::size(Women)];
  // The comparison adds 1 for dwarves. It only rotates the order, so five styles still give five
  // different cuts.
  return Men[(first + style + (body.race == Race::Dwarf)) % std::size(Men)];
}

void CarveSkull(Carver& c, const sample::Body& body) {
  // The factors multiply: an orc woman gets 1.25 * 0.88 = 1.1. The chin uses the square, so it
  // widens faster than the jaw above it.
  const float jaw = (body.race == Race::Orc     ? 1.25f
                     : body.race == Race::Dwarf ? 1.12f
                                                : 1) *
                    (IsFemale(body) ? 0.88f : 1);
  c.bind = Chain({Head, Neck}, {1.57f}, 0.03f);
  c.Paint(SkinOf(body), 0.72f);
  c.Lathe({}, {{1.49f, 0.046f}, {1.62f, 0.044f, 0.048f, 0.003f}}, 8);
  // The neck above shares its binding between two bones, so that it can bend; from here on the
  // skull must follow the head alone.
  c.BindTo(Head);
  c.Paint(SkinOf(body));
  c.Lathe({},
          {{1.566f, 0, 0, 0.05f},
           {1.568f, 0.03f * Square(jaw), 0.036f, 0.056f},
           {1.605f, 0.062f * jaw, 0.078f, 0.022f},
           {1.655f, 0.077f, 0.092f, 0.01f},
           {1.684f, 0.077f, 0.087f, 0.01f},
           {1.708f, 0.079f, 0.093f, 0.01f},
           {1.76f, 0.056f, 0.072f, 0.005f},
           {1.782f, 0}},
          10, 18);
  // An orc or dwarf woman ends at 1.4 * 0.72 = 1.008, close to the nose of a human man.
  const float nose = (body.race == Race::Dwarf || body.race == Race::Orc ? 1.4f : 1) * (IsFemale(body) ? 0.72f : 1);
  const Vec3 bridge(0, 1.694f, 0.094f), tip(0, 1.65f, 0.098f + 0.02f * nose), wing(0.015f * nose, 1.642f, 0.096f);
  const Vec3 otherWing = wing * Vec3(-1, 1, 1);
  // Two sides and the underside. The back stays open towards the face, and the order of the
  // corners decides which way each triangle looks.
  c.Triangle(bridge, otherWing, tip);
  c.Triangle(bridge, tip, wing);
  c.Triangle(otherWing, wing, tip);
}

/// A line on both halves of the face, given for the right one.
void Stroke(Carver& c, Vec3 from, Vec3 to, float thickness) {
  // Mirrors by the sign of x. A line that starts at x = 0, as the mouth does, becomes two halves
  // that meet in the middle.
  for (const float s : {-1.0f, 1.0f}) c.Beam(from * Vec3(s, 1, 1), to * Vec3(s, 1, 1), 0.002f, thickness);
}

void CarveFeatures(Carver& c, const sample::Body& body, int face) {
  const bool female = IsFemale(body);
  // The eyes get a bone of their own, so they can move without the face. The binding returns to
  // Head before the brows, and CarveMarks relies on that.
  c.BindTo(Eyes);
  c.Paint(body.race == Race::DarkElf ? 0x2e2a44 : Soot);
  Stroke(c, {0.022f, 1.681f, 0.093f}, {0.047f, female ? 1.685f : 1.682f, 0.08f}, female ? 0.0062f : 0.005f);
  c.BindTo(Head);
  c.Paint(body.race == Race::DarkElf ? 0xc6d4e2 : 0x4a3024);
  // `face` indexes three values, so it must be 0 to 2. A frown lowers the inner end of the brow
  // and raises the outer one: an orc with face 1 has 0.009, which gives 1.694 inside and 1.71
  // outside.
  const float frown = std::array{0.0f, 0.005f, -0.003f}[face] + (body.race == Race::Orc ? 0.004f : 0);
  const float brow = female ? 0.0016f : 0.003f;
  Stroke(c, {0.018f, 1.703f - frown, 0.098f}, {0.04f, 1.706f, 0.089f}, brow);
  Stroke(c, {0.04f, 1.706f, 0.089f}, {0.058f, 1.701f + frown, 0.075f}, brow * 0.8f);
  c.Paint(body.race == Race::DarkElf ? 0x5c4a58 : body.race == Race::Orc ? 0x44502c : female ? 0xa8453f : 0x9c6350);
  // The corners sink with half the frown. At 0.005 they reach 1.614, level with the middle, and a
  // deeper frown pulls them below it.
  Stroke(c, {0, 1.614f, 0.0965f}, {female ? 0.015f : 0.02f, 1.6165f - 0.5f * frown, 0.096f}, female ? 0.0034f : 0.002f);
  if (body.race == Race::Orc) {
    c.Paint(Bone);
    for (const float s : {-1.0f, 1.0f})
      c.Rod({0.024f * s, 1.606f, 0.094f}, {0.03f * s, female ? 1.63f : 1.643f, 0.106f}, 0.007f, 0.001f, 4);
  }
}

/// Carves the features that distinguish the second and the third face from the first.
void CarveMarks(Carver& c, const sample::Body& body, int face) {
  if (face == 1 && IsFemale(body)) {
    c.Paint(body.race == Race::DarkElf || body.race == Race::Orc ? 0xa6929a : 0xf39a80);
    Stroke(c, {0.036f, 1.654f, 0.087f}, {0.056f, 1.657f, 0.071f}, 0.006f);
  } else if (face == 1) {
    c.Paint(0x9c6350);
    // A plain Beam instead of Stroke, because this mark belongs on one cheek only.
    c.Beam({0.04f, 1.672f, 0.085f}, {0.05f, 1.63f, 0.072f}, 0.003f, 0.003f);
  } else if (face == 2) {
    c.Paint(body.race == Race::Orc ? Bone : body.race == Race::DarkElf ? 0x6c4f8f : 0x3a6f9e);
    for (const float y : {1.664f, 1.652f}) Stroke(c, {0.03f, y, 0.091f}, {0.064f, y + 0.003f, 0.063f}, 0.003f);
  }
}

void CarveEars(Carver& c, const sample::Body& body) {
  Vec3 tip(0.096f, 1.7f, -0.008f);
  if (body.race == Race::Elf) tip = {0.15f, 1.765f, -0.05f};
  if (body.race == Race::DarkElf) tip = {0.19f, 1.715f, -0.04f};
  if (body.race == Race::Orc) tip = {0.128f, 1.715f, -0.035f};
  // Sets its own variation and paint, the same as Face uses, so that ears match the skin. Both
  // stay set, so hair has to be carved before the ears.
  c.variation = 0.012f;
  c.Paint(SkinOf(body));
  for (const float s : {-1.0f, 1.0f}) c.Rod({0.076f * s, 1.665f, 0.008f}, tip * Vec3(s, 1, 1), 0.021f, 0.003f, 4);
}

/// Hair that lies on the skull, from the angle `from` to `to`. `line` is where it ends, at even steps.
void CarveCap(Carver& c, std::span<const float> line, float from, float to, float fullness) {
  // Each pair of neighboring heights bounds a column, so `line` needs at least two entries.
  const int columns = int(line.size()) - 1;
  c.Sheet(
      columns, 3,
      [&](int i, int j) {
        // Hair below 1.6 widens: an end at 1.44 gives 0.048. The ring's shift loses the same
        // amount, so the front stays in place and the growth goes to the back. An end above 1.735
        // is tucked inwards instead.
        const float end = line[i], spread = std::max(0.0f, 1.6f - end) * 0.3f + (end > 1.735f ? -0.008f : 0);
        // The second ring stays at least 0.008 above the end, so that rows don't cross at a high
        // hairline: 1.75 gives 1.758, still below the 1.772 of the third.
        const Ring rings[] = {{end, 0.085f + spread, 0.099f + spread, 0.006f - spread},
                              {std::max(end + 0.008f, 1.715f), 0.088f + fullness, 0.103f + fullness, 0.006f},
                              {1.772f, 0.068f + fullness, 0.083f + fullness, 0.004f},
                              {1.802f + fullness, 0}};
        return rings[j].PointAt(Mix(from, to, float(i) / columns));
      },
      c.color * 0.4f);
}

/// A lock through `points`, thickest at the second.
void CarveLock(Carver& c, std::initializer_list<Vec3> points, float radius) {
  const Vec3* at = points.begin();
  const int last = int(points.size()) - 1;
  // With four points the sizes are 0.6, 1, 0.8 and 0.2 of `radius`. The division by last - 1
  // requires at least three points.
  const auto size = [&](int i) { return radius * (i == 0 ? 0.6f : Mix(1, 0.2f, Square(float(i - 1) / (last - 1)))); };
  for (int i = 0; i < last; ++i) {
    // Neighboring rods run 8% into each other, which covers the gap at a bend.
    const Vec3 overlap = (at[i + 1] - at[i]) * 0.08f;
    c.Rod(at[i] - overlap, at[i + 1] + overlap, size(i), size(i + 1), 6);
  }
}

void CarveBack(Carver& c, Cut cut, bool female) {
  const float nape = cut == Cut::Long ? (female ? 1.44f : 1.5f) : cut == Cut::Bob ? 1.575f : 1.615f;
  // A woman's long hair gives a nape of 1.44 and, three tenths of the way up to 1.53, a `between`
  // of 1.467.
  const float beside = cut == Cut::Long ? 1.53f : cut == Cut::Bob ? 1.58f : 1.69f, between = Mix(nape, beside, 0.3f);
  const float line[] = {1.7f, beside, between, nape + 0.012f, nape, nape + 0.012f, between, beside, 1.7f};
  // Starts at 1.4 while the fringe reaches 1.42, so the two caps overlap a little at both temples.
  CarveCap(c, line, 1.4f, 2 * Pi - 1.4f, cut == Cut::Crest ? 0 : 0.004f);
}

void CarveTied(Carver& c, Cut cut, bool female) {
  // Kept because `band` paints brass; without putting it back, the lock after a band and the
  // second braid would be brass too.
  const Vec3 hair = c.color;
  const auto band = [&](Vec3 from, Vec3 to, float radius) {
    c.Paint(OldBrass);
    c.Rod(from, to, radius, radius, 6);
    c.color = hair;
  };
  switch (cut) {
    case Cut::Tail:
      band({0, 1.722f, -0.098f}, {0, 1.726f, -0.122f}, 0.026f);
      CarveLock(c, {{0, 1.725f, -0.11f}, {0, 1.7f, -0.16f}, {0, 1.6f, -0.185f}, {0, female ? 1.43f : 1.52f, -0.19f}},
                female ? 0.042f : 0.03f);
      break;
    case Cut::Knot:
      band({0, 1.79f, -0.03f}, {0, 1.825f, -0.045f}, 0.025f);
      CarveLock(c, {{0, 1.81f, -0.04f}, {0, 1.855f, -0.08f}, {0, 1.81f, -0.15f}, {0, female ? 1.6f : 1.72f, -0.175f}},
                0.035f);
      break;
    case Cut::Bun:
      band({0, 1.745f, -0.08f}, {0, 1.757f, -0.1f}, 0.042f);
      c.Ball({0, 1.772f, -0.125f}, Vec3(0.052f), 4, 7);
      break;
    case Cut::Braids:
      for (const float s : {-1.0f, 1.0f}) {
        // Each ball is smaller, lower and further out. The fifth sits at a height of 1.507, just
        // above the band that ends the braid.
        for (int knot = 0; knot < 5; ++knot)
          c.Ball({(0.082f + 0.011f * knot) * s, 1.675f - 0.042f * knot, -0.055f - 0.014f * knot},
                 Vec3(0.031f - 0.002f * knot), 3, 5);
        band({0.13f * s, 1.49f, -0.116f}, {0.133f * s, 1.474f, -0.121f}, 0.016f);
      }
      break;
    case Cut::Crest:
      for (int spike = 0; spike < 6; ++spike) {
        // The angles run from 35 to -100 degrees in steps of 27, which fans the six spikes from
        // the forehead over the crown to the back.
        const Vec3 out = Turn({35 - 27.0f * spike, 0, 0}) * Vec3(0, 1, 0), middle(0, 1.7f, 0);
        c.Rod(middle + out * 0.08f, middle + out * 0.175f + Vec3(0, 0, -0.02f), 0.036f, 0.006f, 4);
      }
      break;
    default: break;
  }
}

void CarveFringe(Carver& c, Cut cut, bool female) {
  const bool loose = cut == Cut::Long || cut == Cut::Bob, swept = cut == Cut::Knot || cut == Cut::Crest;
  const float cheek = loose ? 1.59f : female ? 1.635f : 1.665f, brow = swept ? 0.016f : 0;
  // Not symmetrical: the 1.75 beside the middle faces a 1.722 on the other side and makes a
  // parting. Being above 1.735, it is also tucked in by CarveCap.
  const float line[] = {cheek, cheek + 0.012f, 1.708f + brow,  1.722f + brow, 1.716f + 2 * brow,
                        1.75f, 1.722f + brow,  cheek + 0.012f, cheek};
  CarveCap(c, line, -1.42f, 1.42f, cut == Cut::Crest ? 0 : 0.004f);
}

void CarveBeard(Carver& c, int style) {
  // Three lengths, 1.4, 1.43 and 1.46, which repeat from style 3 on.
  const float tip = 1.4f + 0.03f * (style % 3);
  constexpr int Columns = 8;
  c.Sheet(
      Columns, 3,
      [&](int i, int j) {
        // `across` runs from -1 to 1. The lower edge is deepest at the middle and 0.07 higher at
        // the sides, and odd columns end 0.012 higher for a ragged look.
        const float across = 2.0f * i / Columns - 1, ragged = i % 2 ? 0.012f : 0;
        const Ring rings[] = {{tip + 0.07f * Square(across) + ragged, 0.035f, 0.05f, 0.13f},
                              {1.53f, 0.075f, 0.085f, 0.085f},
                              {1.59f, 0.087f, 0.102f, 0.022f},
                              {1.606f + 0.1f * std::min(std::abs(across), 0.65f), 0.08f, 0.096f, 0.01f}};
        return rings[j].PointAt(across * 1.5f);
      },
      c.color * 0.4f);
  for (const float s : {-1.0f, 1.0f})
    c.Rod({0.004f * s, 1.634f, 0.106f}, {0.055f * s, 1.6f, 0.108f}, 0.012f, 0.005f, 4);
}

Carver OnHead(uint32_t seed) {
  Carver c(seed);
  c.BindTo(Head);
  return c;
}

}  // namespace

// Face and CarveEars both take their paint from here, so skin in the two separate shapes agrees.
uint32_t SkinOf(const sample::Body& body) {
  switch (body.race) {
    case Race::Elf: return 0xf3d2b8;
    case Race::DarkElf: return 0x8d95ab;
    case Race::Orc: return body.mystic ? 0x9aa582 : 0x7f9468;
    case Race::Dwarf: return 0xf0ac8c;
    default: return body.mystic || IsFemale(body) ? 0xe6b896 : 0xcf9d7c;
  }
}

Shape Face(const sample::Body& body, int face) {
  Carver c(41);
  c.variation = 0.012f;
  CarveSkull(c, body);
  CarveFeatures(c, body, face);
  CarveMarks(c, body, face);
  return c.shape;
}

Hair HairOf(const sample::Body& body, int style, int color) {
  const Cut cut = CutOf(body, style);
  // `covered` takes the back, the tied part and the ears; `showing` takes the fringe and, for
  // dwarf men, the beard. Both get the same hair paint first.
  Carver covered = OnHead(42), showing = OnHead(43);
  for (Carver* c : {&covered, &showing}) {
    c->variation = 0.1f;
    c->Paint(HairColorOf(body, color), 0.93f);
  }
  CarveBack(covered, cut, IsFemale(body));
  CarveTied(covered, cut, IsFemale(body));
  CarveEars(covered, body);
  CarveFringe(showing, cut, IsFemale(body));
  if (body.race == Race::Dwarf && !IsFemale(body)) CarveBeard(showing, style);
  return {covered.shape, showing.shape};
}

Shape Hood(uint32_t cloth) {
  // Pointed arches, from the face to the tip that hangs at the back.
  struct Arch {
    float z, width, bottom, top, cut;
  };
  constexpr Arch Arches[] = {{0.112f, 0.11f, 1.51f, 1.826f, 1},    {0.12f, 0.124f, 1.5f, 1.842f, 1},
                             {0.092f, 0.13f, 1.495f, 1.85f, 0.9f}, {0.01f, 0.136f, 1.48f, 1.862f, 0.3f},
                             {-0.075f, 0.124f, 1.48f, 1.84f, 0},   {-0.14f, 0.08f, 1.49f, 1.78f, 0},
                             {-0.18f, 0.035f, 1.53f, 1.69f, 0},    {-0.22f, 0, 1.55f, 1.55f, 0}};
  // Half an arch: shares of its width and height, and how far the opening is cut back there.
  constexpr Vec3 Outline[] = {{0, 1, 0.028f},         {0.42f, 0.94f, 0.014f}, {0.8f, 0.8f, -0.012f},
                              {0.97f, 0.6f, -0.036f}, {1, 0.36f, -0.044f},    {0.78f, 0.13f, -0.026f},
                              {0.12f, 0, 0.004f}};
  constexpr int Half = std::size(Outline) - 1, RimRows = 2;
  const auto point = [&](int i, int j) {
    const Arch& arch = Arches[j];
    // Seven points describe half an arch, and the distance from the middle index mirrors them: i =
    // 6 is the peak, i = 0 and i = 12 are the two lower ends.
    const Vec3 at = Outline[std::abs(i - Half)];
    // Arches that aren't cut are those behind the face; their lower ends meet at x = 0.
    const float width = at.y == 0 && arch.cut == 0 ? 0 : arch.width;  // closed behind the neck
    return Vec3((i < Half ? -at.x : at.x) * width, Mix(arch.bottom, arch.top, at.y), arch.z + at.z * arch.cut);
  };
  Carver c = OnHead(44);
  const Vec3 shade = Rgb(cloth) * 0.3f;
  c.Paint(cloth, 1.15f);
  // The brighter rim uses arches 0 to 2. The second sheet starts again at arch 2, so the two share
  // an edge and leave no gap.
  c.Sheet(2 * Half, RimRows, point, shade);
  c.Paint(cloth);
  c.Sheet(2 * Half, std::size(Arches) - 1 - RimRows, [&](int i, int j) { return point(i, j + RimRows); }, shade);
  return c.shape;
}

Shape HelmetCap() {
  Carver c = OnHead(45);
  c.Paint(Steel);
  c.Lathe({0, 0, 0.006f}, {{1.73f, 0.102f, 0.117f}, {1.776f, 0.091f, 0.107f}, {1.812f, 0.046f, 0.056f}, {1.836f, 0}},
          10);
  c.Paint(OldBrass);
  // The profile starts inside, goes out, up and in again, which gives the band an upper and a
  // lower face.
  c.Lathe({0, 0, 0.006f}, {{1.708f, 0.07f}, {1.708f, 0.103f, 0.118f}, {1.732f, 0.103f, 0.118f}, {1.732f, 0.09f}}, 10);
  c.Beam({0, 1.72f, 0.124f}, {0, 1.652f, 0.128f}, 0.008f, 0.003f);
  return c.shape;
}

Shape HelmetNeckGuard() {
  constexpr int Columns = 8;
  constexpr Ring Rings[] = {{1.55f, 0.112f, 0.125f}, {1.62f, 0.098f, 0.11f}, {1.712f, 0.098f, 0.112f, 0.005f}};
  Carver c = OnHead(46);
  c.Paint(Mail);
  // Leaves 1.05 radians open on each side of the face. The upper edge at 1.712 ends behind the
  // cap's band, which begins at 1.708.
  c.Sheet(
      Columns, 2, [&](int i, int j) { return Rings[j].PointAt(Mix(1.05f, 2 * Pi - 1.05f, float(i) / Columns)); },
      c.color * 0.3f);
  return c.shape;
}

Shape Mask() {
  constexpr float Angles[] = {-1.15f, -0.68f, -0.24f, 0, 0.24f, 0.68f, 1.15f};
  constexpr float Lower[] = {1.68f, 1.648f, 1.658f, 1.67f}, Upper[] = {1.715f, 1.708f, 1.708f, 1.712f};
  constexpr int Half = 3;
  const auto point = [&](int i, int j) {
    const int fromEdge = Half - std::abs(i - Half);
    // The four heights of a column. At the outer edge the lower one, 1.68, already exceeds 1.672,
    // so the first row shrinks to nothing there.
    const float levels[] = {Lower[fromEdge], std::max(Lower[fromEdge], 1.672f), fromEdge ? 1.694f : 1.7f,
                            Upper[fromEdge]};
    return Ring{levels[j], 0.096f, fromEdge == Half ? 0.112f : 0.104f, 0.01f}.PointAt(Angles[i]);
  };
  Carver c = OnHead(47);
  for (int i = 0; i < 2 * Half; ++i) {
    for (int j = 0; j < 3; ++j) {
      // Leaves out the middle row between the angles 0.24 and 0.68 on either side. Separate
      // one-cell sheets make such holes possible.
      const bool eye = j == 1 && (i == 1 || i == 4);
      c.Paint(j == 2 ? 0xb4533c : Bone);
      if (!eye) c.Sheet(1, 1, [&](int di, int dj) { return point(i + di, j + dj); }, c.color * 0.3f);
    }
  }
  return c.shape;
}

Shape BrimmedHat(uint32_t felt, uint32_t band) {
  Carver c = OnHead(48);
  c.Paint(felt);
  c.Lathe({}, {{1.74f, 0}, {1.725f, 0.19f, 0.205f}, {1.752f, 0.1f, 0.116f}, {1.85f, 0.08f, 0.09f}, {1.862f, 0}}, 10);
  c.Paint(band);
  // Lies about 0.004 outside the crown, so that the felt doesn't show through.
  c.Lathe({}, {{1.75f, 0.104f, 0.12f}, {1.778f, 0.099f, 0.113f}}, 10);
  return c.shape;
}

}  // namespace modelling::cast
