#pragma once

#include <memory>

#include "engine/render/draw_list.h"
#include "engine/ui/style.h"

namespace engine::gui {

// The look of a control in one state. Without a picture and a ground it uses those of `normal`.
struct Look {
  Sprite picture{};
  Color text{1, 1, 1, 1};
  Color ground{0, 0, 0, 0};  // a plain box under the picture
};

struct Style {
  Look normal{}, hover{}, active{}, focused{}, onNormal{}, onHover{}, onActive{}, onFocused{};
  ui::Edges border{};                     // the nine-slice, in pixels of the picture
  ui::Edges padding{}, margin{};          // margin: around the rectangles that Next returns, if this is the label style
  float fixedWidth = 0, fixedHeight = 0;  // 0: free
  float fontSize = 14;
  bool bold = false, wrap = false, markup = false, clip = false;
  ui::TextAlign align = ui::TextAlign::MiddleLeft;
};

struct Skin {
  std::shared_ptr<const Font> font;  // none: the program's own
  Style label, box, button, field, area, toggle, slider, scrollBar, scrollThumb;

  // The initial skin of a Gui: plain boxes.
  static Skin Standard();
};

struct PictureStyle {
  bool contain = false;
  float borderWidth = 0;  // 0: filled
  float radius = 0;
};

}  // namespace engine::gui
