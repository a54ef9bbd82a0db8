// Effects are carved like the world: flat shapes with hard edges, one colour for each kind of skill, and hardly any
// light that is added to what lies behind.
#include "effects/emitter.h"

namespace modelling::effects {
namespace {

using enum Sign;
using Emitters = std::vector<Emitter>;

// Written as 0xRRGGBB, which is how the emitters split them.
constexpr uint32_t Linen = 0xfff4dc, Ember = 0xf2703c, Violet = 0xb48cff, Steel = 0x7cc0ee, Moss = 0x8fdc78,
                   Sea = 0x6fe0d0, Gold = 0xffb930, Glow = 0xffc05c;
// Used both ways: "guard" adds it to reach the waist from the feet, while "hero" subtracts it to
// reach the feet from the middle of the body.
constexpr float Waist = 23;  // above the feet
constexpr Vec3 Up{0, 0, 1};

/// The effect in the hand of a caster.
Emitters Gathering(uint32_t color) {
  // The shards start 4 below the hand and rise past it while they circle. They swell to full size
  // at half their life and end at half size.
  return {Emitter::Light(color, 11).Steady(),
          Emitter::Mesh("gem", color, {3.4f, 3.4f, 5}).Steady().Spinning({0.8f, 0, 0}),
          Emitter::Of(Shard, color, 2.4f)
              .Count(7, 0.7f)
              .OnCircle(8)
              .At(-4.0f * Up)
              .Moving(6.0f * Up, 14.0f * Up)
              .Circling(Up)
              .Grow({0.4f, 1, 0.5f})};
}

/// The effect under the caster's feet.
Emitters Ground(uint32_t color) {
  // Lifted by 1.5, because a flat shape exactly level with the floor would compete with it for
  // depth and flicker.
  return {Emitter::Of(Circle, color, 24).Steady().Flat().At(1.5f * Up).Spinning({0.12f, 0, 0}).Opacity(0.85f)};
}

Emitter Splinters(uint32_t color, int count, float speed) {
  // The lowest vertical speed is a third of the others, so more splinters fly up than down before
  // the pull brings them back. Releasing them within 0.02 makes a burst: 16 of them mean a rate of
  // 800. Fade has to follow Count, which writes fade times of its own; here it removes the
  // fade-in.
  return Emitter::Of(Shard, color, 4.5f)
      .Count(count, 0.55f, 0.02f)
      .Moving(Vec3(-speed, -speed, -speed / 3), Vec3(speed), 6)
      .Pulled(-40.0f * Up)
      .Pointing()
      .Fade(0, 0.35f)
      .Grow({1, 1, 0.3f});
}

/// A hit. It appears on the side from which the blow comes, because the body would hide it in its middle.
Emitters Hit(uint32_t color, float size) {
  constexpr Vec3 Skin{-19, 0, 7};
  // One size drives light, star, speed and number together. At 1.1 there are 17 splinters, since
  // 17.6 is cut to a whole number, with speeds up to 209; at 0.65 there are 10. The star's colour
  // 0 has no effect, because Turning replaces it with its two colours.
  return {Emitter::Light(color, 20 * size).Once(0.4f).At(Skin), Splinters(color, int(16 * size), 190 * size).At(Skin),
          Emitter::Of(Star, 0, 19 * size)
              .Once(0.4f)
              .Turning(Linen, color)
              .At(Skin)
              .Tumbling(0.3f)
              .Fade(0, 0.25f)
              .Grow({0.6f, 1, 0.9f, 0.4f})};
}

Emitters Missile(uint32_t color, Vec3 size) {
  // It flies along +x: the ray reaches back to -50, and the x of the size is the length of the
  // gem. The z of the size sets the width of light, ray and shards, so a bolt of 4.6 has a light
  // of 13.8. Fading out from 3600 keeps the lasting parts bright for any normal flight.
  return {Emitter::Light(color, 3 * size.z).Steady().Fade(0, 3600),
          Emitter::Mesh("gem", color, size).Steady().Fade(0, 3600).Spinning({0, 0, 3}),
          Emitter::Ray(Linen, size.z * 1.3f, {-50, 0, 0}).Steady().Fade(0.1f, 3600),
          Emitter::Of(Shard, color, size.z)
              .Count(16, 0.3f)
              .Trailing()
              .Moving(Vec3(-16), Vec3(16))
              .Tumbling(2)
              .Grow({1, 0.2f})};
}

Emitter Flames(int count, float radius, float size) {
  // The flames start in a square around the origin, not a circle, with the radius as half its
  // side. They rise between 26 and 48, turn from yellow to red and shrink to a fifth, so the tips
  // look thin.
  return Emitter::Of(Flame, 0, size)
      .Count(count, 0.6f)
      .Within({-radius, -radius, 4}, {radius, radius, 10})
      .Moving({-4, -4, 26}, {4, 4, 48})
      .Pointing()
      .Turning(0xffd464, 0xe8502c)
      .Grow({0.5f, 1, 0.7f, 0.2f});
}

/// Shapes that wind up around a body, from its feet.
Emitter Spiral(Sign sign, uint32_t color, float size, int count, float turns) {
  // The shapes are released over half of their life, so early ones are already high when the last
  // appear, and this draws the spiral. With 16 shapes the rate is 32. Negative turns wind the
  // other way, as in "wind".
  return Emitter::Of(sign, color, size)
      .Count(count, 1, 0.5f)
      .OnCircle(17)
      .Moving(34.0f * Up, 58.0f * Up)
      .Circling(turns * Up)
      .Grow({0.5f, 1, 1, 0.6f});
}

Emitter Crown(uint32_t color, float radius, float height, float life) {
  // The five sizes fall at 0, 0.25, 0.5, 0.75 and 1 of the life. The crown is at full size halfway
  // and keeps widening a little, so it does not stand still while it fades.
  return Emitter::Mesh("crown", color, {radius, radius, height})
      .Once(life)
      .Spinning({0.15f, 0, 0})
      .Grow({0.4f, 0.9f, 1, 1.05f, 1.1f})
      .Opacity(0.85f);
}

Emitter Rays(uint32_t color, int count, float height, float life) {
  // Height and width are upper bounds, because Ray varies both: a height of 70 gives rays from 49
  // to 70 high, and the width of 3.2 gives 1.92 to 3.2.
  return Emitter::Ray(color, 3.2f, height * Up).Count(count, life, 0.4f).OnCircle(18).Opacity(0.75f);
}

Emitters Charge(uint32_t color) {
  // Laid out along y like Flow, for the space of a weapon: the stars appear between 1 and 22, and
  // the light sits near the middle of that stretch.
  return {Emitter::Light(color, 13).Once(0.6f).At({0, 10, 0}), Emitter::Of(Star, color, 6)
                                                                   .Count(6, 0.45f, 0.25f)
                                                                   .Within({-1, 2, -1}, {1, 22, 1})
                                                                   .Tumbling(0.5f)
                                                                   .Grow({0.3f, 1, 0.2f})};
}

/// A glow along a weapon, in the weapon's space, where the blade runs along y.
Emitters Flow(uint32_t color) {
  // Shards start between 2 and 18 along the blade and drift 5 to 11 a second. In a life of 0.9
  // that is 4.5 to 9.9 further, so some pass the end of the stretch before they shrink away.
  return {Emitter::Of(Shard, color, 2.1f)
              .Count(16, 0.9f)
              .Within({-2.4f, 2, -2.4f}, {2.4f, 18, 2.4f})
              .Moving({-1, 5, -1}, {1, 11, 1})
              .Circling({0, 0.8f, 0})
              .Pointing()
              .Grow({0.3f, 1, 0.3f})};
}

Emitters Cubic(uint32_t color) {
  // The gem and its light stay, while small shards sink away beneath them; their vertical speed is
  // negative throughout, so none rises into the gem.
  return {Emitter::Mesh("gem", color, {3.4f, 3.4f, 4.8f}).Steady().Solid().Spinning({0.3f, 0, 0}),
          Emitter::Light(color, 9).Steady(),
          Emitter::Of(Shard, color, 1.5f)
              .Count(6, 0.8f)
              .Trailing()
              .Moving({-3, -3, -9}, {3, 3, -3})
              .Tumbling(1)
              .Grow({1, 0.2f})};
}

// Each key becomes both the file name and the name inside the file, so renaming one renames what
// the client has to ask for. Of two equal keys in this list, the map keeps the first and drops the
// second without an error.
std::map<std::string, Emitters> Skills() {
  // The times are tuned to each other. In "guard" four shields leave over one second while they
  // circle once a second, so they stand a quarter turn apart. In "wind" four arcs leave over 0.6,
  // one each 0.15, and rise at 50, which puts them 7.5 apart. In "blessing" the stars start at 72
  // and fall at most 75 for 0.9, or 67.5, so they end above the feet. "arc" and "whirl" pass
  // colour 0 for their meshes because Turning supplies the colours.
  return {
      {"gather-violet", Gathering(Violet)},
      {"gather-ember", Gathering(Ember)},
      {"gather-moss", Gathering(Moss)},
      {"gather-gold", Gathering(Gold)},
      {"gather-sea", Gathering(Sea)},
      {"ground-violet", Ground(Violet)},
      {"ground-ember", Ground(Ember)},
      {"ground-moss", Ground(Moss)},
      {"bolt", Missile(Violet, {9, 4.6f, 4.6f})},
      {"dart", Missile(Gold, {14, 2.2f, 2.2f})},
      {"hit-violet", Hit(Violet, 1.1f)},
      {"hit-ember", Hit(Ember, 0.8f)},
      {"hit-gold", Hit(Gold, 0.8f)},
      {"arc",
       {Emitter::Mesh("arc", 0, Vec3(38))
            .Once(0.45f)
            .Turning(Glow, Ember)
            .Spinning({0, -0.7f, 0}, {0, 0.16f, 0.12f})
            .Grow({0.8f, 1, 1.05f})}},
      {"whirl",
       {Emitter::Mesh("sweep", 0, Vec3(55))
            .Count(3, 0.55f, 0.4f)
            .Turning(Glow, Ember)
            .Spinning({-2.4f, 0, 0}, {0, 0, 0.25f})
            .Grow({0.55f, 1, 1.25f}),
        Emitter::Of(Puff, 0xd8c8a4, 6)
            .Count(12, 0.7f, 0.2f)
            .OnCircle(48)
            .At(-20.0f * Up)
            .Moving(8.0f * Up, 22.0f * Up)
            .Circling(-0.4f * Up)
            .Tumbling(0.4f)
            .Grow({0.4f, 1, 1.2f})
            .Opacity(0.6f)}},
      {"guard",
       {Emitter::Of(Shield, Steel, 7.5f)
            .Count(4, 1.1f, 1)
            .At({19, 0, Waist + 3})
            .Circling(Up)
            .Spinning({}, {0.5f, 0, 0})
            .Grow({0.5f, 1, 1, 1, 0.8f}),
        Crown(Steel, 22, 6, 1.4f)}},
      {"heal",
       {Spiral(Leaf, Moss, 4.2f, 16, 0.6f).Tumbling(0.5f),
        Emitter::Light(Moss, 26).Once(1.2f).At(Waist * Up).Opacity(0.3f)}},
      {"vigil",
       {Emitter::Of(Star, Violet, 9).Once(1.2f).At(10.0f * Up).Grow({0.2f, 1, 0.9f, 1, 0.5f}),
        Emitter::Of(Circle, Violet, 11).Once(1.2f).At(10.0f * Up).Spinning({0.2f, 0, 0}).Grow({1.8f, 1, 1, 1, 1})}},
      {"fire", {Flames(22, 20, 13), Crown(Ember, 30, 14, 1.1f), Emitter::Light(Ember, 34).Once(1).At(14.0f * Up)}},
      {"summon", {Crown(Violet, 30, 16, 1.4f), Rays(Violet, 7, 70, 1)}},
      {"wind",
       {Emitter::Mesh("arc", Sea, Vec3(21))
            .Count(4, 0.9f, 0.6f)
            .At(3.0f * Up)
            .Moving(50.0f * Up, 50.0f * Up)
            .Spinning({-2, 0, 0}, {0, 0, 0.25f})
            .Opacity(0.85f),
        Spiral(Shard, Linen, 2.2f, 8, -1.5f).Tumbling(1)}},
      {"blessing",
       {Emitter::Ray(Gold, 22, 150.0f * Up).Once(1.4f).Opacity(0.45f), Emitter::Of(Star, Gold, 4.2f)
                                                                           .Count(12, 0.9f, 0.6f)
                                                                           .OnCircle(15)
                                                                           .At(72.0f * Up)
                                                                           .Moving(-75.0f * Up, -45.0f * Up)
                                                                           .Tumbling(0.4f)}},
  };
}

std::map<std::string, Emitters> StatesAndThings() {
  // Several effects replace the fade that Count gave them. The "stars" live 1.25 and would dim
  // from about 0.81, but stay bright until 1.15. The "smoke" lives 7 and would dim from 4.55, but
  // starts at 2.5 and so thins out slowly as it grows. In "level" the spiral waits 0.3, so that
  // the crown is seen first.
  return {
      {"stars",
       {Emitter::Of(Star, Gold, 5.4f)
            .Count(5, 1.25f)
            .At({10, 0, 11})
            .Circling(1.6f * Up)
            .Tumbling(0.4f)
            .Fade(0.1f, 1.15f)}},
      {"burning", {Flames(7, 9, 7)}},
      {"spoil",
       {Emitter::Of(Star, Sea, 6)
            .Count(12, 1.5f)
            .Within({-16, -16, 4}, {16, 16, 14})
            .Moving(10.0f * Up, 20.0f * Up)
            .Grow({0.2f, 1, 0.7f, 0.2f}),
        Emitter::Light(Sea, 22).Steady().Opacity(0.3f)}},
      {"charge-soul", Charge(Gold)},
      {"charge-spirit", Charge(Steel)},
      {"shot-hit", Hit(Gold, 0.65f)},
      {"shot-critical", Hit(Ember, 1.1f)},
      {"flow-steel", Flow(Steel)},
      {"flow-ember", Flow(Ember)},
      {"flow-violet", Flow(Violet)},
      {"cubic-steel", Cubic(Steel)},
      {"cubic-ember", Cubic(Ember)},
      {"cubic-moss", Cubic(Moss)},
      {"level", {Crown(Gold, 28, 15, 2), Rays(Gold, 9, 100, 1.5f), Spiral(Star, Linen, 4, 14, 0.5f).After(0.3f)}},
      {"hero",
       {Emitter::Mesh("crown", Gold, {19, 19, 6}).Steady().At((1 - Waist) * Up).Spinning({0.05f, 0, 0}).Opacity(0.7f),
        Emitter::Of(Shard, Gold, 3.2f)
            .Count(10, 2)
            .OnCircle(15)
            .At(-Waist * Up)
            .Moving(16.0f * Up, 26.0f * Up)
            .Circling(0.15f * Up)}},
      {"frost",
       {Emitter::Of(Star, 0xdcf0ff, 3.5f)
            .Count(14, 2)
            .Within({-35, -35, 0}, {35, 35, 30})
            .Moving({-4, -4, -18}, {4, 4, -8})
            .Tumbling(0.3f)}},
      {"smoke",
       {Emitter::Of(Puff, 0, 24)
            .Count(12, 7)
            .Turning(0x77736e, 0xd6cfc2)
            .Moving({-3, -3, 26}, {3, 3, 32}, 0.12f)
            .Pulled({3.5f, 1.5f, 0})
            .Tumbling(0.04f)
            .Grow({0.3f, 0.7f, 1.05f, 1.35f})
            .Fade(0.3f, 2.5f)
            .Opacity(0.85f)}},
  };
}

}  // namespace

// Adds to the files it is given and leaves the others in place.
void AddComponents(Files& files) {
  // Written into every component, also those that stay where they are.
  constexpr int MissileSpeed = 900;
  // The names must differ between the two groups as well: both write to the same folder, and the
  // later one would replace the earlier.
  for (const auto& group : {Skills(), StatesAndThings()}) {
    for (const auto& [name, emitters] : group) {
      std::vector<Json> records;
      // The records keep the order in which the emitters are listed above.
      for (const Emitter& emitter : emitters) records.push_back(emitter.Record());
      files["components/" + name + ".json"] =
          Json::Object({{"name", name}, {"speed", MissileSpeed}, {"emitters", Json::List(records)}}).Text();
    }
  }
}

}  // namespace modelling::effects
