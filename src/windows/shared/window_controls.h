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

// Controls for windows that are drawn in immediate mode, because they cannot be built of elements. Rectangles are in
// the GUI's units. One list at a time can scroll.
class GameWindowControls {
 public:
  static constexpr float RowHeight = 54, RowPitch = 58, ControlHeight = 40, Narrower = 20;

  struct Row {
    int itemId = 0;  // 0: no picture
    std::string title, detail;
    bool highlighted = false;
  };

  GameWindowControls();

  // Call once a frame, before all others.
  void Begin();
  void ToTheTop() { scroll = {0, 0}; }

  // Formats a number like "1,234".
  static std::string Number(std::int64_t value);
  bool Button(const Rect& rect, std::string_view text, bool enabled = true, bool selected = false);
  bool IconButton(const Rect& rect, std::string_view glyph, bool enabled = true);
  void Picture(const Rect& rect, int itemId);
  static void Empty(const Rect& rect, std::string_view title, std::string_view detail, std::string_view icon);
  // Returns true when the text was edited.
  bool Search(const Rect& rect, std::string& text, std::string_view placeholder);
  // Returns the tab that was chosen in this frame.
  std::optional<int> Tabs(const Rect& rect, const std::vector<std::string>& titles, int current, bool enabled = true);
  void Quantity(const Rect& rect, std::string& text, std::int64_t maximum, bool allButton, bool enabled);
  // Calls `row` only for visible rows. Returns the row that was pressed, unless the press ended a scroll.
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
