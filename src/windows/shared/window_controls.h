#pragma once

#include <functional>
#include <optional>
#include <string>
#include <vector>

#include "ui/icons/icon_atlas.h"

namespace engine::gui {
class Gui;
}

namespace orvessa {

// What windows are made of when they are drawn in immediate mode, because they cannot be built of elements. Rectangles
// are in the GUI's units. One list at a time scrolls.
class GameWindowControls {
 public:
  static constexpr float RowHeight = 54, RowPitch = 58, ControlHeight = 40, Narrower = 20;

  struct Row {
    int itemId = 0;  // 0: without a picture
    std::string title, detail;
    bool highlighted = false;
  };

  GameWindowControls();

  // Before all others, once a frame.
  void Begin();
  void ToTheTop() { scroll = {0, 0}; }

  // "1,234"
  static std::string Number(std::int64_t value);
  bool Button(const Rect& rect, std::string_view text, bool enabled = true, bool selected = false);
  bool IconButton(const Rect& rect, std::string_view glyph, bool enabled = true);
  void Picture(const Rect& rect, int itemId);
  static void Empty(const Rect& rect, std::string_view title, std::string_view detail, std::string_view icon);
  // True when it was edited.
  bool Search(const Rect& rect, std::string& text, std::string_view placeholder);
  // The one that was chosen now.
  std::optional<int> Tabs(const Rect& rect, const std::vector<std::string>& titles, int current, bool enabled = true);
  void Quantity(const Rect& rect, std::string& text, std::int64_t maximum, bool allButton, bool enabled);
  // Only those in sight are asked for. The one that was pressed, unless the press ended a scrolling.
  std::optional<int> Rows(const Rect& view, int count, const std::function<Row(int index)>& row);

 private:
  void TouchScroll();

  engine::gui::Gui& gui;
  MobileIconAtlas icons;
  Vec2 scroll{0, 0};
  Rect scrollArea{};
  double scrolledAt = -1;
};

}  // namespace orvessa
