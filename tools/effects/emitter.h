#pragma once

#include "effects/forms.h"

namespace modelling::effects {

/// The record of one emitter. Lengths are server units, in which a person is 46 high; x is forward and z up. A size
/// reaches from a particle's middle to its edge. Angles are turns.
class Emitter {
 public:
  static Emitter Of(Sign sign, uint32_t color, float size);
  static Emitter Mesh(const char* name, uint32_t color, Vec3 size);
  /// The only soft shape: a little light around something.
  static Emitter Light(uint32_t color, float size);
  static Emitter Ray(uint32_t color, float width, Vec3 way);

  /// Emits `count` particles within `during` seconds, or else within one lifetime.
  Emitter& Count(int count, float life, float during = 0);
  Emitter& Once(float life) { return Count(1, life); }
  /// A single particle that lasts as long as its effect.
  Emitter& Steady() { return Once(3600).Fade(0.2f, 3600); }
  Emitter& After(float seconds);
  Emitter& Fade(float in, float outFrom);
  Emitter& Opacity(float opacity) { return Set("opacity", opacity); }
  Emitter& Solid() { return Set("drawStyle", 0); }
  /// Sizes at even steps of a particle's lifetime.
  Emitter& Grow(std::initializer_list<float> sizes);
  Emitter& Turning(uint32_t from, uint32_t to);

  Emitter& At(Vec3 offset) { return Set("offset", Vector(offset)); }
  Emitter& Within(Vec3 low, Vec3 high);
  Emitter& OnCircle(float radius);
  Emitter& Moving(Vec3 low, Vec3 high, float drag = 0);
  Emitter& Pulled(Vec3 acceleration) { return Set("acceleration", Vector(acceleration)); }
  /// Turns per second about x, y and z.
  Emitter& Circling(Vec3 turns);
  /// Flat particles use only the first number; for meshes the numbers are yaw, pitch and roll.
  Emitter& Spinning(Vec3 rate, Vec3 start = {});
  Emitter& Tumbling(float rate);
  Emitter& Pointing() { return Set("direction", 1); }
  Emitter& Flat() { return Set("direction", 4).Set("projectionNormal", Vector({0, 0, 1})); }
  /// Particles stay where they were emitted, and are emitted again.
  Emitter& Trailing() { return Set("coordinateSystem", 0).Set("respawn", true); }

  Json Record() const { return Json::Object({fields.begin(), fields.end()}); }

 private:
  Emitter(uint32_t color, Vec3 least, Vec3 most);
  Emitter& Set(const char* name, Json value);

  std::map<std::string, Json> fields;
};

}  // namespace modelling::effects
