#pragma once

#include <cstdint>
#include <functional>
#include <memory>
#include <string>
#include <vector>

#include "engine/draw/text_block.h"
#include "engine/gui/style.h"

namespace engine::gui {

// The drawing of one frame's controls. It is stored as instructions, not as triangles, because the font atlas may be
// rebuilt half-way through the frame, and then everything is painted once more.
class GuiCanvas {
 public:
  struct Place {
    Affine toPixels;
    float scale;
    Rect clip;  // in pixels
  };

  explicit GuiCanvas(Fonts& fonts) : fonts(fonts) {}

  void Clear();
  void Add(const Place& place, std::function<void(Painter&)> paint);
  // In pixels from the top left corner.
  const DrawList& Composed();

 private:
  struct Instruction {
    Place place;
    std::function<void(Painter&)> paint;
  };

  Fonts& fonts;
  std::vector<Instruction> instructions;
  DrawList piece, whole;
  std::uint32_t revision = 0;  // atlas revision of `whole`; 0: not composed yet
};

Color Tinted(const Color& color, const Color& tint);
// Ground and picture of a look; the corners of the picture keep their size.
void PaintLook(Painter& painter, const Rect& rect, const Look& look, const ui::Edges& slices, const Color& tint);

}  // namespace engine::gui
