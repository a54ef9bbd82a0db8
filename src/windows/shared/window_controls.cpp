/*
 * Draws buttons, a search field, tabs, a quantity field and a scrolling list in immediate mode:
 * the call that draws a control also tells of its press or edit, or writes it into the caller's
 * text. Begin has to come first in a frame, since it moves the list by touch using the area that
 * Rows recorded in the frame before. One scroll offset serves whichever list is drawn, and Search
 * and Tabs set it back to the top when the content is about to change.
 */
#include "windows/shared/window_controls.h"

#include <algorithm>
#include <cmath>

#include "engine/device/device.h"
#include "engine/engine.h"
#include "engine/gui/gui.h"
#include "engine/input/input.h"
#include "protocol/localization.h"
#include "runtime/format.h"
#include "ui/toolkit/mobile_ui_theme.h"

namespace orvessa {
namespace {

using Theme = MobileUITheme;

constexpr double QuietSeconds = 0.18;  // after the list was scrolled
constexpr int SearchLength = 64, QuantityLength = 10;
constexpr float IconSize = 40, TabGap = 4;

}  // namespace

GameWindowControls::GameWindowControls() : gui(Engine::Current().gui) {}

void GameWindowControls::Begin() {
  Theme::ApplyFormSkin();
  TouchScroll();
  // Cleared only after TouchScroll has used it. If Rows is not called in this frame, the area
  // stays empty and touches in the next frame scroll nothing.
  scrollArea = {};
}

// Scrolls the list drawn last when a single finger moves up or down over it.
void GameWindowControls::TouchScroll() {
  const Engine& engine = Engine::Current();
  const std::span<const Touch> touches = engine.input.Touches();
  if (touches.size() != 1 || touches[0].phase != TouchPhase::Moved) return;
  const auto& [moved, position] = std::pair(touches[0].moved, touches[0].position);
  // Touches count y from the bottom and the GUI from the top, hence the flip. On a screen 1080
  // high at scale 2, a touch at y 880 lies at 100.
  const Vec2 at = Vec2(position.x, float(engine.device.facts.height) - position.y) / gui.scale;
  if (!scrollArea.Contains(at) || std::abs(moved.y) <= std::abs(moved.x)) return;
  // Only the upper end is limited here, because the number of rows is not known yet.
  scroll.y = std::max(0.0f, scroll.y + moved.y / gui.scale);
  scrolledAt = engine.frame.now;
}

std::string GameWindowControls::Number(std::int64_t value) { return Format(Culture::Invariant(), "{0:N0}", value); }

bool GameWindowControls::Button(const Rect& rect, std::string_view text, bool enabled, bool selected) {
  // The flag outlives this call. It is set back to true, not to its former value, so a caller
  // cannot disable a group of buttons by clearing it once beforehand.
  gui.enabled = enabled;
  const bool pressed = Theme::Button(rect, text, selected);
  gui.enabled = true;
  return pressed;
}

bool GameWindowControls::IconButton(const Rect& rect, std::string_view glyph, bool enabled) {
  gui.enabled = enabled;
  const bool pressed = Theme::IconButton(rect, glyph);
  gui.enabled = true;
  return pressed;
}

void GameWindowControls::Picture(const Rect& rect, int itemId) {
  if (itemId > 0) icons.Draw(rect, IconKey::Item(itemId));
}

void GameWindowControls::Empty(const Rect& rect, std::string_view title, std::string_view detail,
                               std::string_view icon) {
  // At a height of 128 the icon just fits: the centre is at 64, the title starts at 48, and the
  // icon with its gap of 8 starts at 0.
  constexpr float RoomForIcon = 128, RoomForDetail = 70;
  float y = rect.Center().y - 16;
  if (rect.height >= RoomForIcon)
    Theme::Icon({rect.Center().x - IconSize / 2, y - IconSize - 8, IconSize, IconSize}, icon);
  Theme::Text({rect.x + 8, y, rect.width - 16, 24}, title, false, true);
  if (rect.height >= RoomForDetail) Theme::Text({rect.x + 8, y + 26, rect.width - 16, 40}, detail, true);
}

bool GameWindowControls::Search(const Rect& rect, std::string& text, std::string_view placeholder) {
  // Read before the field is drawn, so that the field's width and the clear button agree even if
  // typing fills or empties the text in this frame.
  const bool filled = !text.empty();
  const Rect field{rect.x, rect.y, rect.width - (filled ? ControlHeight + TabGap : 0), rect.height};
  bool edited = gui.Field(field, text, SearchLength, gui.skin.field);
  if (text.empty()) Theme::Text({rect.x + 10, rect.y + 8, rect.width - 20, rect.height - 16}, placeholder, true);
  if (filled && IconButton({rect.MaxX() - ControlHeight, rect.y, ControlHeight, rect.height}, "close")) {
    text.clear();
    edited = true;
  }
  if (edited) ToTheTop();
  return edited;
}

std::optional<int> GameWindowControls::Tabs(const Rect& rect, const std::vector<std::string>& titles, int current,
                                            bool enabled) {
  // Three tabs in a width of 308 leave two gaps of 4, so each tab is 100 wide.
  const float width = (rect.width - TabGap * float(titles.size() - 1)) / float(titles.size());
  std::optional<int> chosen;
  for (int i = 0; i < std::ssize(titles); ++i) {
    const Rect tab{rect.x + float(i) * (width + TabGap), rect.y, width, rect.height};
    // Button comes first in the condition, so the current tab is drawn too. Pressing it reports
    // nothing and keeps the scroll offset.
    if (Button(tab, titles[i], enabled, i == current) && i != current) chosen = i;
  }
  if (chosen) ToTheTop();
  return chosen;
}

void GameWindowControls::Quantity(const Rect& rect, std::string& text, std::int64_t maximum, bool allButton,
                                  bool enabled) {
  // Text that does not parse counts as 0, which disables minus. A typed number above the maximum
  // is not lowered here, so the caller has to limit it.
  const std::int64_t value = ParseDigits<std::int64_t>(text).value_or(0);
  const float side = rect.height, all = allButton ? 56 : 0;
  if (Button({rect.x, rect.y, side, side}, "−", enabled && value > 1)) text = Concat(value - 1);
  const Rect field{rect.x + side + TabGap, rect.y, rect.width - 2 * (side + TabGap) - all, side};
  gui.enabled = enabled;
  gui.Field(field, text, QuantityLength, gui.skin.field);
  gui.enabled = true;
  if (Button({field.MaxX() + TabGap, rect.y, side, side}, "+", enabled && value < maximum)) text = Concat(value + 1);
  if (allButton && Button({rect.MaxX() - all + TabGap, rect.y, all - TabGap, side}, L::T("Все"), enabled))
    text = Concat(maximum);
}

std::optional<int> GameWindowControls::Rows(const Rect& view, int count, const std::function<Row(int index)>& row) {
  scrollArea = view;
  const float width = view.width - Narrower;
  const auto scope = gui.Scroll(view, {width, std::max(view.height, float(count) * RowPitch)}, scroll);
  // Only rows that touch the view are drawn, with one to spare at the end. At offset 130 in a view
  // 200 high these are rows 2 to 6, if the list has that many.
  const int first = std::max(0, int(scroll.y / RowPitch));
  const int end = std::min(count, int(std::ceil((view.height + scroll.y) / RowPitch)) + 1);
  std::optional<int> pressed;
  for (int i = first; i < end; ++i) {
    const Row shown = row(i);
    const float y = float(i) * RowPitch;
    if (Theme::Slot({0, y, width, RowHeight}, shown.highlighted, false)) pressed = i;
    Picture({6, y + 7, IconSize, IconSize}, shown.itemId);
    const float left = shown.itemId > 0 ? 56 : 10;
    Theme::Text({left, y + 5, width - left - 6, 25}, shown.title);
    Theme::Text({left, y + 32, width - left - 6, 20}, shown.detail, true);
  }
  // Lifting the finger at the end of a scroll would otherwise press the row beneath it.
  return Engine::Current().frame.now - scrolledAt > QuietSeconds ? pressed : std::nullopt;
}

}  // namespace orvessa
