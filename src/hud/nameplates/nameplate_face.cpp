/*
 * Supplies what both ways of drawing a nameplate share: text and shadow colours, and the glossy
 * balls beside a target's name. The balls are computed pixel by pixel from a tint, as a lit dome
 * with a dark rim and a white highlight.
 */
#include "hud/nameplates/nameplate_face.h"

#include "engine/engine.h"
#include "engine/render/texture.h"
#include "engine/resources.h"
#include "runtime/numbers.h"
#include "state/world/nameplate_colors.h"

namespace orvessa {
namespace {

constexpr int OrbSize = 48;

// `at` runs from -1 to 1, upwards and to the right.
Vec4 OrbPixel(Vec2 at, Vec3 tint) {
  // A soft edge about 1.5 pixels wide: alpha is 1 up to a radius of 0.969 and 0 from 1.031 on.
  const float out = glm::length(at), alpha = Clamp((1 - out) * 16 + 0.5f, 0, 1);
  if (alpha <= 0) return Vec4(0);
  const auto spot = [&](Vec2 center, float spread) { return std::exp(-glm::dot(at - center, at - center) / spread); };
  const float dome = std::sqrt(1 - std::min(out * out, 1.f));
  const float diffuse = std::max(0.f, glm::dot(Vec3(at, dome), {0.5513802f, -0.45112923f, 0.7017566f})) * 0.8f + 0.3f;
  const Vec3 lit = tint * (0.45f * spot({-0.58f, 0}, 0.07f) + diffuse * (0.28f * dome + 0.72f));
  const Vec3 rimmed = glm::mix(lit, 0.22f * tint, 0.85f * glm::smoothstep(0.8f, 0.98f, out));
  return {glm::mix(rimmed, Vec3(1), 0.95f * spot({0.38f, -0.32f}, 0.028f)), alpha};
}

Owned<Texture> BuildOrb(Vec3 tint, std::string name) {
  Bytes pixels;
  for (int row = 0; row < OrbSize; ++row) {
    for (int column = 0; column < OrbSize; ++column) {
      // Samples pixel centres, so the 48 steps run from -0.979 to 0.979, evenly about the middle.
      const Vec4 pixel = OrbPixel((Vec2(row, column) + 0.5f) / float(OrbSize) * 2.f - 1.f, tint);
      for (int channel = 0; channel < 4; ++channel) pixels.push_back(RoundTo<Byte>(Clamp(pixel[channel], 0, 1) * 255));
    }
  }
  return Texture::Create({.name = std::move(name), .width = OrbSize, .height = OrbSize}, pixels);
}

}  // namespace

Color NameplateFace::ColorOf(std::uint32_t packed) {
  using Colors = NameplateColors;
  return {Colors::Red(packed) / 255.f, Colors::Green(packed) / 255.f, Colors::Blue(packed) / 255.f, 1};
}

Color NameplateFace::ShadowOf(const Color& color) {
  constexpr float DarkBelow = 0.4f;
  // Dark text gets a light shadow: 0.1 in each channel adds up to 0.3, which is below the limit.
  return color.r + color.g + color.b < DarkBelow ? Color{1, 1, 1, 0.8f} : Color{0, 0, 0, 0.9f};
}

Ref<Texture> TargetMarkerOrb(TargetMarker kind) {
  // None would yield the blue ball too, so callers test for it first.
  const bool red = kind == TargetMarker::Attacking;
  const char* name = red ? "TargetMarkerOrbRed" : "TargetMarkerOrbBlue";
  return Engine::Current().resources.Load<Texture>(
      name, [&] { return BuildOrb(red ? Vec3(1, 0.17f, 0.12f) : Vec3(0.2f, 0.5f, 1), name); });
}

}  // namespace orvessa
