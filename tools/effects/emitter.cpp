/*
 * Collects the settings of one particle emitter as named JSON fields. Of, Mesh, Light and Ray each
 * start an emitter with a look, and the chained calls then add or replace fields for number, life,
 * motion and colour. Setting a field again overwrites it, so where two calls share a field the
 * later one wins and the order of a chain matters.
 */
#include "effects/emitter.h"

namespace modelling::effects {
namespace {

Json Range(float low, float high) { return Json::Object({{"min", low}, {"max", high}}); }
Json Range(Vec3 low, Vec3 high) {
  return Json::Object({{"x", Range(low.x, high.x)}, {"y", Range(low.y, high.y)}, {"z", Range(low.z, high.z)}});
}
Json Exactly(Vec3 value) { return Range(value, value); }
// 0xb48cff becomes 180, 140 and 255, or about 0.71, 0.55 and 1. Red is not masked, so a colour
// must not have bits above 0xffffff.
Vec3 Shown(uint32_t color) { return Vec3(color >> 16, color >> 8 & 255, color & 255) / 255.0f; }

}  // namespace

// The defaults that a look may replace: an atlas of one cell, full opacity and empty curves. The
// colour acts as a multiplier on the texture.
Emitter::Emitter(uint32_t color, Vec3 least, Vec3 most)
    : fields{{"atlasX", 1},
             {"atlasY", 1},
             {"drawStyle", 1},
             {"coordinateSystem", 1},
             {"opacity", 1},
             {"scale", Json::List({})},
             {"color", Json::List({})},
             {"colorMultiplier", Exactly(Shown(color))},
             {"size", Range(least, most)}} {}

// Returns the emitter itself for chaining. The makers below return by value, because a reference
// to their temporary would dangle.
Emitter& Emitter::Set(const char* name, Json value) {
  fields[name] = std::move(value);
  return *this;
}

Emitter Emitter::Of(Sign sign, uint32_t color, float size) {
  // Circles and shields keep their exact size; the other signs vary from 70 percent up, so 10
  // gives 7 to 10.
  const bool varies = sign != Sign::Circle && sign != Sign::Shield;
  return Emitter(color, Vec3(varies ? 0.7f * size : size), Vec3(size))
      .Set("texture", "SkillEffects/textures/shapes")
      .Set("uniformSize", true)
      .Set("atlasX", SignColumns)
      .Set("atlasY", SignRows)
      .Set("atlasStart", int(sign))
      .Set("atlasEnd", int(sign) + 1);
}

Emitter Emitter::Mesh(const char* name, uint32_t color, Vec3 size) {
  // Sizes are given in world units and stored as a scale, where 100 means 1: a radius of 22
  // becomes 0.22.
  return Emitter(color, size / 100.0f, size / 100.0f).Set("mesh", std::string("SkillEffects/meshes/") + name);
}

Emitter Emitter::Light(uint32_t color, float size) {
  return Emitter(color, Vec3(size), Vec3(size))
      .Set("texture", "SkillEffects/textures/spark")
      .Set("drawStyle", 6)
      .Opacity(0.55f);
}

Emitter Emitter::Ray(uint32_t color, float width, Vec3 way) {
  return Emitter(color, Vec3(0.6f * width), Vec3(width))
      .Set("texture", "SkillEffects/textures/band")
      .Set("beam",
           Json::Object({{"endMode", 2},
                         {"lowPoints", 2},
                         {"highPoints", 2},
                         {"uScale", 1},
                         {"vScale", 1},
                         {"ends", Json::List({Json::Object({{"offset", Range(way * 0.7f, way)}, {"weight", 1}})})}}));
}

// Spreads the count over the given time: 3 within 0.4 is a rate of 7.5. A time of 0 writes a rate
// of 0 and avoids the division. It also sets a fade in proportion to the life, so a Fade of one's
// own must come after it.
Emitter& Emitter::Count(int count, float life, float during) {
  return Set("capacity", count)
      .Set("life", Range(life, life))
      .Set("rate", during > 0 ? count / during : 0)
      .Fade(0.12f * life, 0.65f * life);
}

Emitter& Emitter::After(float seconds) { return Set("delay", Range(seconds, seconds)); }

Emitter& Emitter::Fade(float in, float outFrom) {
  return Set("fadeIn", true).Set("fadeInEnd", in).Set("fadeOut", true).Set("fadeOutStart", outFrom);
}

Emitter& Emitter::Grow(std::initializer_list<float> sizes) {
  std::vector<Json> keys;
  // The keys are spread evenly over the life: four sizes fall at 0, 1/3, 2/3 and 1. At least two
  // are needed, as a single one would divide zero by zero.
  for (const float size : sizes)
    keys.push_back(Json::Object({{"time", float(keys.size()) / float(sizes.size() - 1)}, {"value", size}}));
  return Set("useSize", true).Set("scale", Json::List(keys));
}

Emitter& Emitter::Turning(uint32_t from, uint32_t to) {
  const auto key = [](int time, Vec3 color) {
    return Json::Object(
        {{"time", time}, {"value", Json::Object({{"x", color.r}, {"y", color.g}, {"z", color.b}, {"w", 1}})}});
  };
  return Set("useColor", true)
      .Set("color", Json::List({key(0, Shown(from)), key(1, Shown(to))}))
      .Set("colorMultiplier", Exactly(Vec3(1)));
}

Emitter& Emitter::Within(Vec3 low, Vec3 high) { return Set("location", Range(low, high)); }
Emitter& Emitter::OnCircle(float radius) {
  // The first angle runs all the way round, and the second stays at 90 degrees from the vertical,
  // which keeps the points level with the origin.
  return Set("shape", 2).Set("polar", Range({0, 90, radius}, {360, 90, radius}));
}
Emitter& Emitter::Moving(Vec3 low, Vec3 high, float drag) {
  return Set("velocity", Range(low, high)).Set("loss", Exactly(Vec3(drag)));
}
Emitter& Emitter::Circling(Vec3 turns) { return Set("revolution", true).Set("revolutionRate", Exactly(turns)); }
Emitter& Emitter::Spinning(Vec3 rate, Vec3 start) {
  return Set("spin", true).Set("spinRate", Exactly(rate)).Set("spinStart", Exactly(start));
}
Emitter& Emitter::Tumbling(float rate) {
  // A random direction and a random first angle, where 1 is a full turn. It writes the same fields
  // as Spinning, so the two cannot be combined.
  return Set("spin", true).Set("spinRate", Range(Vec3(-rate), Vec3(rate))).Set("spinStart", Range(Vec3(0), Vec3(1)));
}

}  // namespace modelling::effects
