#include "engine/gui/gui_canvas.h"

#include <array>

#include "engine/base.h"
#include "engine/render/texture.h"
#include "runtime/log.h"

namespace engine::gui {
namespace {

using Cuts = std::array<float, 4>;

// The three sections of a length: two ends and the middle. Ends that do not fit are shrunk in proportion.
Cuts Cut(float length, float first, float last) {
  const float fit = first + last > length ? length / (first + last) : 1;
  return {0, first * fit, length - last * fit, length};
}

}  // namespace

void GuiCanvas::Clear() {
  instructions.clear();
  revision = 0;
}

void GuiCanvas::Add(const Place& place, std::function<void(Painter&)> paint) {
  if (!place.clip.IsEmpty()) instructions.push_back({place, std::move(paint)});
  revision = 0;
}

const DrawList& GuiCanvas::Composed() {
  // Repeats the painting while the atlas changes. It may first grow and then drop old glyphs; after that it holds
  // everything that this frame uses.
  constexpr int MostPasses = 3;
  for (int pass = 0; pass < MostPasses && revision != fonts.Revision(); ++pass) {
    revision = fonts.Revision();
    whole.Clear();
    for (const auto& [place, paint] : instructions) {
      piece.Clear();
      Painter painter(piece, place.scale);
      LogFailure("[Gui] ", [&] { paint(painter); });
      whole.Add(piece, place.toPixels, 1, place.clip);
    }
  }
  return whole;
}

Color Tinted(const Color& color, const Color& tint) {
  return {color.r * tint.r, color.g * tint.g, color.b * tint.b, color.a * tint.a};
}

void PaintLook(Painter& painter, const Rect& rect, const Look& look, const ui::Edges& slices, const Color& tint) {
  painter.Box(rect, 0, Tinted(look.ground, tint));
  const Vec2 size = look.picture.Size();
  if (size.x <= 0 || size.y <= 0 || rect.IsEmpty()) return;
  const Cuts xs = Cut(rect.width, slices.left, slices.right), ys = Cut(rect.height, slices.top, slices.bottom);
  const Cuts us = Cut(size.x, slices.left, slices.right), vs = Cut(size.y, slices.top, slices.bottom);
  const Rect& uv = look.picture.uv;
  const Vec2 perPixel = uv.Size() / size;
  for (std::size_t row = 0; row < 3; ++row) {
    for (std::size_t column = 0; column < 3; ++column) {
      const Rect section{uv.x + us[column] * perPixel.x, uv.MaxY() - vs[row + 1] * perPixel.y,
                         (us[column + 1] - us[column]) * perPixel.x, (vs[row + 1] - vs[row]) * perPixel.y};
      painter.Picture({rect.x + xs[column], rect.y + ys[row], xs[column + 1] - xs[column], ys[row + 1] - ys[row]},
                      {look.picture.texture, section}, 0, tint);
    }
  }
}

}  // namespace engine::gui
