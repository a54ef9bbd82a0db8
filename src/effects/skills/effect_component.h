#pragma once

#include <cstdint>
#include <optional>
#include <span>
#include <string>
#include <string_view>
#include <vector>

#include "engine/math.h"
#include "settings/base.h"

// The records that describe effects. Their lengths are server units with z up, their times seconds, their angles turns.
namespace orvessa::SourceSkillEffectData {

inline constexpr float MaximumLife = 10000;

// One step of xorshift. Returns a number from 0 up to, but not including, 1.
inline float Random(std::uint32_t& seed) {
  seed ^= seed << 13;
  seed ^= seed >> 17;
  seed ^= seed << 5;
  return float(seed & 0xFFFFFF) / 0x1000000;
}

// Converts to the engine's axes and metres.
inline Vec3 Position(Vec3 source) { return Vec3(-source.x, source.z, source.y) * 0.01f; }

// Difference between the seeds of emitters that belong together.
inline constexpr std::uint32_t SeedStep = 7919;

struct Vector : Vec3 {
  Vector() = default;
  Vector(float x, float y, float z) : Vec3(x, y, z) {}
};
void Fields(auto& json, Vector& v) {
  json("x", v.x);
  json("y", v.y);
  json("z", v.z);
}

struct Rgba : Vec4 {
  Rgba() = default;
  Rgba(float r, float g, float b, float a) : Vec4(r, g, b, a) {}
};
void Fields(auto& json, Rgba& v) {
  json("x", v.x);
  json("y", v.y);
  json("z", v.z);
  json("w", v.w);
}

struct Range {
  float Sample(std::uint32_t& seed) const { return min + (max - min) * Random(seed); }
  bool Finite() const { return std::isfinite(min) && std::isfinite(max); }
  bool Valid() const { return Finite() && min <= max; }

  float min = 0, max = 0;
};
void Fields(auto& json, Range& range) {
  json("min", range.min);
  json("max", range.max);
}

struct Range3 {
  // Braces guarantee the order of the random numbers.
  Vec3 Sample(std::uint32_t& seed) const { return Vec3{x.Sample(seed), y.Sample(seed), z.Sample(seed)}; }
  bool Finite() const { return x.Finite() && y.Finite() && z.Finite(); }
  bool Valid() const { return x.Valid() && y.Valid() && z.Valid(); }

  Range x, y, z;
};
void Fields(auto& json, Range3& range) {
  json("x", range.x);
  json("y", range.y);
  json("z", range.z);
}

template <class V>
struct Key {
  float time = 0;  // 0 to 1 across a particle's life
  V value{};
};
template <class V>
void Fields(auto& json, Key<V>& key) {
  json("time", key.time);
  json("value", key.value);
}
using ScalarKey = Key<float>;
using ColorKey = Key<Rgba>;
using VectorKey = Key<Vector>;

// Returns 1 when there are no keys.
float Curve(std::span<const ScalarKey> keys, float t);
Vec4 Curve(std::span<const ColorKey> keys, float t);

struct BeamEnd {
  Range3 offset;
  float weight = 0;
};
void Fields(auto& json, BeamEnd& end) {
  json("offset", end.offset);
  json("weight", end.weight);
}

struct BezierPoint {
  float ratio = 0, frequency = 0;
  Vector pivot, oscillation;
};
void Fields(auto& json, BezierPoint& point) {
  json("ratio", point.ratio);
  json("frequency", point.frequency);
  json("pivot", point.pivot);
  json("oscillation", point.oscillation);
}

struct Beam {
  enum EndMode { EndAtVelocity, EndAtDistance, EndAtOffset, EndAbsolute = 5 };
  static constexpr std::size_t MaximumBezierPoints = 16;

  std::int32_t endMode = 0, lowPoints = 0, highPoints = 0;
  std::int32_t sheets = 0;  // 0 for a single sheet that faces the camera
  std::vector<BeamEnd> ends;
  Range distance;
  Range3 lowNoise, highNoise;
  bool noiseEnd = false;
  float uScale = 0, vScale = 0;
  std::vector<BezierPoint> bezier;
};
void Fields(auto& json, Beam& beam) {
  json("endMode", beam.endMode);
  json("lowPoints", beam.lowPoints);
  json("highPoints", beam.highPoints);
  json("sheets", beam.sheets);
  json("ends", beam.ends);
  json("distance", beam.distance);
  json("lowNoise", beam.lowNoise);
  json("highNoise", beam.highNoise);
  json("noiseEnd", beam.noiseEnd);
  json("uScale", beam.uScale);
  json("vScale", beam.vScale);
  json("bezier", beam.bezier);
}

enum Shape { ShapeBox, ShapeSphere, ShapePolar };
// Direction that a billboard faces: determined by the camera, its motion, the record's normal, or two of these.
enum Direction {
  DirectionNone,
  DirectionUp,
  DirectionRight,
  DirectionForward,
  DirectionNormal,
  DirectionUpAndNormal,
  DirectionRightAndNormal
};
enum Coordinates { CoordinatesIndependent, CoordinatesRelative };  // independent particles stay where they were born
enum DrawStyle { StyleSolid, StyleBlend, StyleModulate, StyleScreen, StyleTint, StyleDarken, StyleBrighten };

struct Emitter {
  std::string name, texture, mesh;
  std::int32_t capacity = 0, shape = 0, direction = 0, coordinateSystem = 0, drawStyle = 0;
  std::int32_t atlasX = 0, atlasY = 0, atlasStart = 0, atlasEnd = 0;
  bool atlasRandom = false;
  float rate = 0;  // 0 when all are born within one life
  float opacity = 0, actorScale = 0;
  bool fadeIn = false, fadeOut = false, useColor = false, useSize = false;
  float fadeInEnd = 0, fadeOutStart = 0, colorRepeat = 0, sizeRepeat = 0;
  bool spin = false, uniformSize = false, respawn = false, ignoreParticleColor = false;
  Range delay, life, radius;
  Range3 size, location, velocity, loss, polar, colorMultiplier, spinRate, spinStart;
  Vector offset, acceleration, projectionNormal, actorSpin;
  std::optional<std::vector<ScalarKey>> scale;
  std::optional<std::vector<ColorKey>> color;
  bool revolution = false;
  Range3 revolutionRate, revolutionCenter;
  std::vector<VectorKey> revolutionScale;
  float revolutionRepeat = 0;
  std::optional<Beam> beam;
};
void Fields(auto& json, Emitter& e) {
  json("name", e.name);
  json("texture", e.texture);
  json("mesh", e.mesh);
  json("capacity", e.capacity);
  json("shape", e.shape);
  json("direction", e.direction);
  json("coordinateSystem", e.coordinateSystem);
  json("drawStyle", e.drawStyle);
  json("atlasX", e.atlasX);
  json("atlasY", e.atlasY);
  json("atlasStart", e.atlasStart);
  json("atlasEnd", e.atlasEnd);
  json("atlasRandom", e.atlasRandom);
  json("rate", e.rate);
  json("opacity", e.opacity);
  json("actorScale", e.actorScale);
  json("fadeIn", e.fadeIn);
  json("fadeOut", e.fadeOut);
  json("fadeInEnd", e.fadeInEnd);
  json("fadeOutStart", e.fadeOutStart);
  json("useColor", e.useColor);
  json("useSize", e.useSize);
  json("colorRepeat", e.colorRepeat);
  json("sizeRepeat", e.sizeRepeat);
  json("spin", e.spin);
  json("uniformSize", e.uniformSize);
  json("respawn", e.respawn);
  json("ignoreParticleColor", e.ignoreParticleColor);
  json("delay", e.delay);
  json("life", e.life);
  json("radius", e.radius);
  json("size", e.size);
  json("location", e.location);
  json("velocity", e.velocity);
  json("loss", e.loss);
  json("polar", e.polar);
  json("colorMultiplier", e.colorMultiplier);
  json("spinRate", e.spinRate);
  json("spinStart", e.spinStart);
  json("offset", e.offset);
  json("acceleration", e.acceleration);
  json("projectionNormal", e.projectionNormal);
  json("actorSpin", e.actorSpin);
  json("scale", e.scale);
  json("color", e.color);
  json("revolution", e.revolution);
  json("revolutionRate", e.revolutionRate);
  json("revolutionCenter", e.revolutionCenter);
  json("revolutionScale", e.revolutionScale);
  json("revolutionRepeat", e.revolutionRepeat);
  json("beam", e.beam);
}

// One self-contained effect.
struct Component {
  std::string name;
  std::vector<Emitter> emitters;
  float speed = 0, accSpeed = 0;  // for projectiles
};
void Fields(auto& json, Component& component) {
  json("name", component.name);
  json("emitters", component.emitters);
  json("speed", component.speed);
  json("accSpeed", component.accSpeed);
}

// Returns whether it can be drawn safely. Removes beams without points, and revolution keys from the first bad one on.
bool Valid(Component& component);
bool ValidBeam(const Beam& beam);
// Returns nothing for a malformed or invalid file.
std::optional<Component> ParseComponent(std::string_view text);

}  // namespace orvessa::SourceSkillEffectData

namespace orvessa {
namespace EffectData = SourceSkillEffectData;
}
