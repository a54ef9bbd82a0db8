#include "ui/auth/parallax_air.h"

#include <algorithm>
#include <cmath>
#include <numbers>

#include "ui/auth/parallax_pictures.h"

namespace orvessa {
namespace {

// In pixels of the stage; speeds in pixels per second.
constexpr float Wind = 14, Rise = 2.6f;
constexpr float Ceiling = 120, Floor = 900, EntryDepth = 160, FadeMargin = 30, GleamSize = 1.5f;

}  // namespace

ParallaxAir::ParallaxAir() {
  for (Wisp& wisp : wisps) {
    wisp = {.x = parallax::StageWidth * random.Next(),
            .y = NextHeight(),
            .length = 12 + 67 * random.Next(),
            .drift = 30 + 115 * random.Next(),
            .alpha = 0.018f + 0.085f * random.Next(),
            .width = 0.35f + 0.8f * random.Next(),
            .gleam = random.Next() > 0.82f};
  }
}

float ParallaxAir::NextHeight() { return 165 + 745 * random.Next(); }

void ParallaxAir::Tick(float seconds) {
  for (Wisp& wisp : wisps) {
    wisp.x -= (wisp.drift + Wind) * seconds;
    wisp.y -= Rise * seconds;
    if (wisp.x < -wisp.length) {
      wisp.x = parallax::StageWidth + EntryDepth * random.Next();
      wisp.y = NextHeight();
    }
    if (wisp.y < Ceiling) wisp.y = Floor;
  }
  Repaint();
}

void ParallaxAir::PaintContent(PaintContext& context) {
  // Each painter would allocate a path of its own, and this layer is painted in every frame: so the strokes are built
  // here.
  const auto stroke = [&](Vec2 from, Vec2 to, float width, Color color) {
    // A ridge that fades to both sides within a pixel or more holds as much colour as the line, and has soft edges.
    const float reach = std::max(width, 1 / context.painter.PixelsPerUnit());
    const Vec2 aside = glm::normalize(Vec2(from.y - to.y, to.x - from.x)) * reach;
    const uint32_t full = Pack({color.r, color.g, color.b, color.a * width / reach});
    const uint32_t clear = Pack({color.r, color.g, color.b, 0});
    const DrawVertex vertices[] = {{from - aside, {}, clear}, {to - aside, {}, clear}, {from, {}, full}, {to, {}, full},
                                   {from + aside, {}, clear}, {to + aside, {}, clear}};
    static constexpr uint32_t Indices[] = {0, 1, 2, 1, 3, 2, 2, 3, 4, 3, 5, 4};
    context.painter.Triangles(vertices, Indices);
  };
  for (const Wisp& wisp : wisps) {
    const float across = std::clamp((wisp.x + FadeMargin) / (parallax::StageWidth + 2 * FadeMargin), 0.0f, 1.0f);
    const float alpha = wisp.alpha * std::max(0.0f, std::sin(std::numbers::pi_v<float> * across));
    const Vec2 start(wisp.x, wisp.y);
    stroke(start, start + Vec2(1, -0.18f) * wisp.length, wisp.width, {0.863f, 0.949f, 1, 0.95f * alpha});
    if (!wisp.gleam) continue;
    const Vec2 fleck = start + Vec2(0.4f, -0.07f) * wisp.length;
    stroke(fleck, fleck + Vec2(GleamSize, 0), GleamSize, {0.96f, 0.99f, 1, 1.35f * alpha});
  }
}

}  // namespace orvessa
