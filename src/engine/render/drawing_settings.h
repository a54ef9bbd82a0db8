#pragma once

#include <array>

#include "engine/math.h"
#include "engine/render/material.h"

namespace engine {

// These settings keep the last values written: code that scales one keeps the unscaled value and writes the product.
struct Surroundings {
  struct Sun {
    bool on = true, castsShadows = false;
    Color color{1, 1, 1};
    float intensity = 1, shadowStrength = 1;
    Quat rotation{};  // its light travels along +z
  } sun;

  // Surfaces that the sun does not reach are lit by either the flat ambient colour or the probe. The probe is linear
  // light by direction:
  // p0 + p1 y + p2 z + p3 x + p4 xy + p5 yz + p6 (3z² - 1) + p7 xz + p8 (x² - y²), never below 0.
  bool flatAmbient = false;
  Color ambient{0, 0, 0};
  std::array<Vec3, 9> probe{};

  struct Fog {  // grows evenly with the distance from the camera
    bool on = false;
    Color color{0, 0, 0};
    float start = 0, end = 0;
  } fog;

  Ref<Material> sky;
};

struct Quality {
  float renderScale = 1;
  int samples = 1;
  bool anisotropy = true;
  float shadowDistance = 0;  // 0: no shadows
  int shadowMap = 1024;
  bool smoothEdges = false, sharpen = false;
};

// What to do with the screen's last contents. They are not needed when the cameras' picture is copied to the screen,
// but a GPU that works in tiles loads them unless told otherwise.
struct OldScreen {
  enum class Depth { Loaded, Cleared, Discarded };
  bool discardsColor = false;
  Depth depth = Depth::Loaded;
};

// Applied in linear light, in the order of the fields.
struct PictureSettings {
  bool on = false;
  float exposure = 0;  // in stops: each doubles the brightness
  float contrast = 0;  // per cent, around middle grey
  Vec3 filter{1};
  float saturation = 0;  // per cent
  Mat3 mixer{1};
  float shadowLift = 0;
};

}  // namespace engine
