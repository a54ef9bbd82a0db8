/*
 * Carves the things that are held, each with its own carver and seed. Most start from InFist, so
 * their numbers read as an upright weapon with y along its length and the fist at y = 0; the
 * lantern and the purse are not turned. Paint and surface are states of the carver that hold for
 * what is carved next, so the order of the calls decides the colours.
 */
#include "cast/weapons.h"

#include "cast/paints.h"
#include "modelling/carver.h"
#include "sample_world/props.h"

namespace modelling::cast {
namespace {

using namespace paints;

/// Weapons are carved upright, with their edge towards +z; this carver places them into the fist.
Carver InFist(uint32_t seed) {
  Carver c(seed);
  // A quarter turn about x takes y to +z and +z to -y: a tip at y = 0.76 ends at z = 0.76, and the
  // edge faces the way of the knuckles.
  c.place.rotation = Turn({90, 0, 0});
  return c;
}

void CarveShaft(Carver& c, uint32_t paint, float from, float to, float radius) {
  c.Paint(paint);
  c.Rod({0, from, 0}, {0, to, 0}, radius, radius, 6);
}

// The grip is carved first because CarveShaft sets its own paint; the guard's paint then covers
// the pommel and both arms. With a span of 0.085 the arms rise from y = 0.06 to about 0.073.
void CarveHilt(Carver& c, uint32_t guard, uint32_t grip, float below, float span) {
  CarveShaft(c, grip, -below, 0.055f, 0.015f);
  c.Paint(guard);
  c.Ball({0, -below - 0.012f, 0}, Vec3(0.023f), 4, 6);
  for (const float s : {-1.0f, 1.0f}) c.Rod({0, 0.06f, 0}, {0, 0.06f + 0.15f * span, span * s}, 0.016f, 0.009f, 4);
}

void CarveBlade(Carver& c, uint32_t paint, float from, float to, float width) {
  c.Paint(paint);
  // Four sides give the blade a flat diamond section, thin across x and wide along z. The point
  // begins three widths before the end, at 0.67 for a length of 0.76 and a width of 0.03, so a
  // blade must be clearly longer than that.
  c.Lathe({}, {{from, 0.009f, width}, {to - 3 * width, 0.007f, 0.82f * width}, {to, 0}}, 4);
}

}  // namespace

Shape Sword(uint32_t blade, uint32_t guard, float length) {
  Carver c = InFist(51);
  CarveHilt(c, guard, DarkLeather, 0.06f, 0.085f);
  CarveBlade(c, blade, 0.06f, length, 0.03f);
  return c.shape;
}

Shape Greatsword() {
  Carver c = InFist(52);
  // A little aslant, so that its breadth is seen from before and behind.
  c.place.rotation *= Turn({0, 35, 0});
  CarveHilt(c, DarkSteel, Ember, 0.18f, 0.15f);
  CarveBlade(c, 0xc9ccc6, 0.06f, 1.18f, 0.052f);
  c.Paint(DarkSteel);
  // Reaches from 0.06 to 0.58, starting with the blade. Its half thickness of 0.0095 stands just
  // proud of the blade's 0.009.
  c.Box({0, 0.32f, 0}, {0.0095f, 0.26f, 0.007f});
  return c.shape;
}

Shape Knuckles() {
  Carver c = InFist(53);
  c.Paint(Leather);
  c.Box({0, 0, 0.005f}, {0.042f, 0.03f, 0.04f});
  c.Paint(Steel);
  c.Box({0, 0, 0.05f}, {0.036f, 0.058f, 0.012f});
  // The spikes fan out: the outer ones go from 0.038 to 0.0456 off the middle.
  for (const float y : {-0.038f, 0.0f, 0.038f}) c.Rod({0, y, 0.06f}, {0, y * 1.2f, 0.125f}, 0.017f, 0.001f, 4);
  return c.shape;
}

Shape Spear() {
  Carver c = InFist(54);
  CarveShaft(c, Wood, -0.92f, 0.92f, 0.016f);
  // The wrapping and the brass are wider than the shaft's 0.016, or they would vanish inside it.
  CarveShaft(c, DarkLeather, -0.12f, 0.12f, 0.019f);
  CarveShaft(c, OldBrass, -0.96f, -0.88f, 0.02f);
  CarveShaft(c, OldBrass, 0.86f, 0.95f, 0.022f);
  c.Paint(0xc9ccc6);
  c.Lathe({}, {{0.95f, 0.01f, 0.015f}, {1.03f, 0.012f, 0.052f}, {1.24f, 0}}, 4);
  c.Paint(0xa8453f);
  c.Lathe({}, {{0.72f, 0}, {0.74f, 0.042f}, {0.86f, 0.02f}}, 6);
  return c.shape;
}

Shape Staff() {
  Carver c = InFist(55);
  CarveShaft(c, Leather, -0.94f, 0.66f, 0.017f);
  CarveShaft(c, Linen, -0.1f, 0.1f, 0.02f);
  CarveShaft(c, OldBrass, 0.6f, 0.68f, 0.025f);
  for (int prong = 0; prong < 3; ++prong) {
    const float angle = prong * 2 * Pi / 3;
    // The prongs bend out to 0.072 and back to 0.035, which leaves room for a gem 0.046 wide at
    // its middle.
    const Vec3 elbow = Ring{0.78f, 0.072f}.PointAt(angle);
    c.Rod({0, 0.66f, 0}, elbow, 0.013f, 0.011f, 4);
    c.Rod(elbow, Ring{0.92f, 0.035f}.PointAt(angle), 0.011f, 0.003f, 4);
  }
  // Set after the wood and brass, so that only the gem glows.
  c.surface = Surface::Glowing;
  c.variation = 0.25f;
  c.Paint(0xc3a8ec, 0.85f);
  c.Lathe({}, {{0.72f, 0}, {0.8f, 0.046f}, {0.93f, 0}}, 5);
  return c.shape;
}

Shape Bow() {
  constexpr Vec3 Limb[] = {{0, 0, 0}, {0, 0.2f, -0.005f}, {0, 0.4f, -0.06f}, {0, 0.56f, -0.14f}, {0, 0.65f, -0.135f}};
  Carver c = InFist(56);
  for (const float s : {-1.0f, 1.0f}) {
    const Vec3 half(1, s, 1);
    for (int i = 0; i < 4; ++i) {
      c.Paint(i == 3 ? Bone : 0x8a5a30);
      // Each piece ends as thick as the next begins: 0.02 to 0.0165, then 0.0165 to 0.013.
      c.Rod(Limb[i] * half, Limb[i + 1] * half, 0.02f - 0.0035f * i, 0.0165f - 0.0035f * i, 5);
    }
  }
  CarveShaft(c, DarkLeather, -0.07f, 0.07f, 0.023f);
  c.Paint(Linen);
  c.Rod({0, -0.57f, -0.148f}, {0, 0.57f, -0.148f}, 0.003f, 0.003f, 3);
  return c.shape;
}

Shape FishingRod() {
  constexpr Vec3 Bend[] = {{0, 0.1f, 0}, {0, 0.7f, 0.01f}, {0, 1.25f, 0.06f}, {0, 1.7f, 0.17f}};
  Carver c = InFist(57);
  CarveShaft(c, Leather, -0.22f, 0.12f, 0.017f);
  for (int i = 0; i < 3; ++i) {
    c.Paint(0xb89a68);
    c.Rod(Bend[i], Bend[i + 1], 0.013f - 0.003f * i, 0.01f - 0.003f * i, 5);
    c.Paint(0xb4533c);
    c.Ball(Bend[i + 1], Vec3(0.014f - 0.002f * i), 3, 5);
  }
  c.Paint(OldBrass);
  // Wider than it is long, so this rod is a flat drum: the reel.
  c.Rod({-0.016f, 0.12f, 0.04f}, {0.016f, 0.12f, 0.04f}, 0.034f, 0.034f, 8);
  return c.shape;
}

Shape Hammer() {
  Carver c = InFist(58);
  CarveShaft(c, Wood, -0.1f, 0.42f, 0.016f);
  c.Paint(0x4a4e54);
  c.Box({0, 0.4f, 0.01f}, {0.04f, 0.045f, 0.09f});
  return c.shape;
}

Shape Lantern() {
  Carver c(59);
  // The origin of the carving becomes the flame. The top of the bail, 0.215 above it, then lies
  // exactly in the fist.
  c.place = At(LanternFlame);
  c.Paint(Iron);
  const Vec3 bail[] = {{-0.03f, 0.11f, 0}, {-0.04f, 0.17f, 0}, {0, 0.215f, 0}, {0.04f, 0.17f, 0}, {0.03f, 0.11f, 0}};
  for (int i = 0; i < 4; ++i) c.Rod(bail[i], bail[i + 1], 0.004f, 0.004f, 4);
  CarveLantern(c, 0.072f);
  // A facet has one colour of the palette, so the panes lose their gradient.
  for (Facet& facet : c.shape) {
    if (facet.surface != Surface::Glowing) continue;
    const Vec3 light = Rgb(std::abs(facet.normal.x) > 0.5f ? 0xffcf96 : 0xffe9a8);
    for (Corner& corner : facet.corners) corner.color = light;
  }
  return c.shape;
}

Shape Purse() {
  Carver c(60);
  c.Paint(LightLeather);
  // The last ring drops from 0.25 back to 0.22 on the axis, which closes the mouth with a hollow.
  c.Lathe({}, {{0, 0}, {0, 0.08f}, {0.06f, 0.125f}, {0.14f, 0.1f}, {0.19f, 0.04f}, {0.25f, 0.075f}, {0.22f, 0}}, 7);
  c.Paint(0xd2a445);
  c.Lathe({}, {{0.175f, 0.056f}, {0.2f, 0.052f}}, 7);
  // The third coin lies 0.012 higher, one coin's thickness, and overlaps the other two, so it
  // rests on both.
  for (const Vec3& coin : {Vec3(0.16f, 0, 0.06f), Vec3(0.09f, 0, 0.16f), Vec3(0.14f, 0.012f, 0.11f)})
    c.Rod(coin, coin + Vec3(0, 0.012f, 0), 0.042f, 0.042f, 8);
  return c.shape;
}

}  // namespace modelling::cast
