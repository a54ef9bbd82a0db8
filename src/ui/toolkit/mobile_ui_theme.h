#pragma once

#include <string_view>

#include "engine/gui/style.h"
#include "ui/base.h"

namespace orvessa {

// The look of everything that is drawn with the immediate-mode GUI. Call it from OnGui; rectangles are in the GUI's
// units. Its pictures lie in resources/MobileSkin, and a missing one never fails a draw.
class MobileUITheme {
 public:
  static constexpr Color Muted{0.663f, 0.702f, 0.675f, 1};
  static constexpr Color Panel{0.059f, 0.094f, 0.11f, 0.92f};
  static constexpr float Opacity = 0.97f;

  struct TextStyles {
    gui::Style label, small, section, title, button, badge, meter;
  };

  // ---- Pictures and styles
  // Gives the GUI's own boxes, buttons, fields and scroll bars this look. Only the first call works.
  static void ApplyFormSkin();
  static void ConfigureStates(gui::Style& style, std::string_view picture, bool selected = false);
  static Ref<engine::Texture> Texture(std::string_view name);
  static const TextStyles& Styles();
  // "button", "round", "slot", "inset" or "panel".
  static const gui::Style& Control(std::string_view kind, bool selected);
  // The GUI's tint, with the skin's opacity, and with `disabledFactor` while the GUI is disabled.
  static Color Tint(float disabledFactor);
  static float HeroWidth(const Rect& safeArea);

  // ---- Shapes
  static void Fill(const Rect& rect, const Color& color);
  static void Border(const Rect& rect, const Color& color);
  // With a border width of 0 the shape is filled.
  static void Rounded(const Rect& rect, const Color& color, float radius, float borderWidth = 0);
  static void Skin(const Rect& rect, std::string_view name);
  static void Icon(const Rect& rect, std::string_view name);
  static void Surface(const Rect& rect) { Skin(rect, "panel"); }
  static void WindowBackdrop(const Rect& rect) { Skin(rect, "window"); }
  static void Divider(const Rect& rect);

  // ---- Texts
  static void ShadowLabel(const Rect& rect, std::string_view text, const gui::Style& style);
  static void Text(const Rect& rect, std::string_view text, bool dim = false, bool heading = false);
  static void Header(const Rect& rect, std::string_view text, std::string_view subtitle = {});
  static void SectionHeader(const Rect& rect, std::string_view text, std::string_view detail = {});
  static void Badge(const Rect& rect, std::string_view text);
  static void Meter(std::string_view label, const Rect& rect, double value, double maximum, const Color& color);

  // ---- Controls. Each returns true when clicked, and then plays the click sound.
  // A single short word that is too wide gets smaller letters; other texts wrap.
  static bool Button(const Rect& rect, std::string_view text, bool selected = false);
  static bool IconButton(const Rect& rect, std::string_view name, bool round = false, bool selected = false);
  static bool Slot(const Rect& rect, bool selected, bool equipped);
};

}  // namespace orvessa
