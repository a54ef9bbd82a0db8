/*
 * Draws an icon as a mesh of triangles whose opacity differs by vertex. A hidden source image
 * receives the sprite, Poll copies it to `drawn`, and PaintContent builds the mesh from that copy.
 * Polling rests once there is a texture, and starts again when the element is attached or the
 * texture cache is cleared.
 */
#include "ui/icons/radial_icon.h"

#include <algorithm>
#include <numbers>

#include "ui/icons/icon_texture_cache.h"

namespace orvessa {
namespace {

constexpr std::uint32_t Segments = 32;
constexpr float InnerShare = 0.55f;  // share of the radius at which the fading begins
constexpr double PollSeconds = 0.12;

}  // namespace

RadialIcon::RadialIcon() : source(Add<ui::Image>()) {
  SetPickable(false);
  AddClass("radial-icon");
  source->SetPickable(false);
  source->Set(style::Position, Position::Absolute).Set(style::Inset, 0).Set(style::Visibility, Visibility::Hidden);
  watch = Every(PollSeconds, [this] { Poll(); });
  On<Attached>([this] { watch.Restart(); });
  cacheCleared = MobileIconTextureCache::Cleared().Subscribe([this] { watch.Restart(); });
}

void RadialIcon::SetAlpha(float centre, float rim) {
  centerAlpha = std::clamp(centre, 0.0f, 1.0f);
  rimAlpha = std::clamp(rim, 0.0f, 1.0f);
  Repaint();
}

void RadialIcon::Poll() {
  if (std::exchange(drawn, source->GetSprite()) != source->GetSprite()) Repaint();
  if (drawn.texture) watch.Pause();
}

void RadialIcon::PaintContent(PaintContext& context) {
  const float radius = std::min(context.content.width, context.content.height) / 2;
  if (!drawn.texture || radius < 1) return;
  const auto vertex = [&](Vec2 offset, float alpha) {
    // The vertical share is flipped: the offset (0, -1), the top of the disc, gives the share
    // (0.5, 1).
    const Vec2 share(0.5f + offset.x / 2, 0.5f - offset.y / 2);
    return DrawVertex{context.content.Center() + offset * radius, drawn.uv.Position() + share * drawn.uv.Size(),
                      Pack(Color{1, 1, 1, alpha})};
  };
  // Vertex 0 is the centre, 1 to 32 are the inner ring and 33 to 64 the rim.
  std::vector<DrawVertex> vertices(1 + 2 * Segments, vertex({0, 0}, centerAlpha));
  std::vector<std::uint32_t> indices;
  for (std::uint32_t at = 0; at < Segments; ++at) {
    const float angle = 2 * std::numbers::pi_v<float> * float(at) / Segments;
    const Vec2 direction(std::cos(angle), std::sin(angle));
    // In the last segment, 31, `next` wraps round to 1 and closes the ring.
    const std::uint32_t inner = 1 + at, next = 1 + (at + 1) % Segments;
    vertices[inner] = vertex(direction * InnerShare, centerAlpha);
    vertices[inner + Segments] = vertex(direction, rimAlpha);
    // One triangle fills the middle at an even opacity, and two span the band that fades to the
    // rim. Segment 0 gives (0, 1, 2), (1, 33, 34) and (1, 34, 2).
    indices.insert(indices.end(),
                   {0, inner, next, inner, inner + Segments, next + Segments, inner, next + Segments, next});
  }
  context.painter.Triangles(vertices, indices, drawn.texture);
}

}  // namespace orvessa
