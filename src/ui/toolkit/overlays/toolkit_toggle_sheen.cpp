#include "ui/toolkit/overlays/toolkit_toggle_sheen.h"

#include <algorithm>
#include <array>
#include <cmath>

#include "engine/draw/shapes.h"

namespace orvessa {
namespace {

constexpr double StepSeconds = 0.05, SweepSeconds = 1.8;
constexpr float BandWidth = 0.32f, HaloWidth = 0.45f;  // shares of the element's width, and of the band's
constexpr float FrameWidth = 1.5f, SameCorner = 0.01f;

// Fills the part within `area` of a band that stands on the lower edge from `left` to `right` and leans to the right by
// 45 degrees. Each side of the band, clipped to `area`, runs from the lower or left edge to the upper or right one.
void FillBand(Painter& painter, const Rect& area, float left, float right, float alpha) {
  const float width = area.width, height = area.height;
  left = std::max(left, -height);
  right = std::min(right, width);
  if (left >= right) return;
  std::array<Vec2, 6> corners;
  std::size_t count = 0;
  const auto to = [&](float x, float rise) {
    const Vec2 corner{area.x + x, area.MaxY() - rise};
    const auto same = [&](Vec2 known) { return glm::distance(known, corner) < SameCorner; };
    if (std::none_of(corners.begin(), corners.begin() + count, same)) corners[count++] = corner;
  };
  const auto foot = [&](float at) { to(std::max(at, 0.0f), std::max(-at, 0.0f)); };
  const auto head = [&](float at) { to(std::min(at + height, width), std::min(width - at, height)); };

  foot(left);
  if (left < 0 && right > 0) to(0, 0);
  foot(right);
  head(right);
  if (left + height < width && right + height > width) to(width, height);
  head(left);

  // Draws triangles instead of a path, for which a painter allocates: a sheen may run for as long as the player plays.
  thread_local engine::shapes::Mesh mesh;
  mesh.vertices.clear();
  mesh.indices.clear();
  engine::shapes::Fill(mesh, {corners.data(), count}, {0.92f, 0.93f, 0.96f, alpha}, 1 / painter.PixelsPerUnit());
  painter.Triangles(mesh.vertices, mesh.indices, {});
}

}  // namespace

ToolkitToggleSheen::ToolkitToggleSheen(std::function<bool()> active)
    : LoopingOverlay("toggle-sheen", {StepSeconds, SweepSeconds}, std::move(active)) {}

void ToolkitToggleSheen::DrawPhase(Painter& painter, float phase) const {
  const Rect area = ContentRect();
  if (area.width <= 2 || area.height <= 2) return;
  const float pulse = 0.5f + 0.5f * std::sin(glm::radians(360 * phase));
  painter.Box(area, 0, {0.78f, 0.8f, 0.84f, 0.1f + 0.08f * pulse});
  painter.Border(area, 0, {FrameWidth, FrameWidth, FrameWidth, FrameWidth},
                 {0.86f, 0.88f, 0.92f, 0.45f + 0.3f * pulse});

  const float band = BandWidth * area.width, halo = HaloWidth * band;
  const float left = (area.width + area.height + band) * phase - area.height;
  FillBand(painter, area, left - halo, left + band + halo, 0.16f);
  FillBand(painter, area, left, left + band, 0.3f);
}

}  // namespace orvessa
