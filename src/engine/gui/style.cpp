/*
 * Builds the default skin from two colours: a style gets one look for its eight states, then the
 * states that differ are overwritten. Some styles start as copies of others, so the order of
 * assignments matters.
 */
#include "engine/gui/style.h"

namespace engine::gui {
namespace {

constexpr Color Linen{0.945f, 0.922f, 0.875f}, Ink{0.059f, 0.094f, 0.110f};

Look Light(float alpha) { return {.text = Linen, .ground = {Linen.r, Linen.g, Linen.b, alpha}}; }
Look Shade(float alpha) { return {.text = Linen, .ground = {0, 0, 0, alpha}}; }

// Fills the first eight members of Style by position; the rest keep their defaults.
Style InAllStates(const Look& look) { return {look, look, look, look, look, look, look, look}; }

}  // namespace

Skin Skin::Standard() {
  Skin skin;
  skin.label = InAllStates(Light(0));
  skin.label.margin = {0, 0, 4, 4};

  skin.box = InAllStates({.text = Linen, .ground = {Ink.r, Ink.g, Ink.b, 0.92f}});
  skin.box.padding = {8, 8, 8, 8};

  skin.button = InAllStates(Light(0.12f));
  skin.button.hover = Light(0.2f);
  skin.button.active = Light(0.06f);
  // Switched on, text and ground swap colours; `onFocused` keeps the plain look.
  skin.button.onNormal = skin.button.onHover = skin.button.onActive = {.text = Ink, .ground = Linen};
  skin.button.padding = {8, 4, 8, 4};
  skin.button.align = ui::TextAlign::MiddleCenter;
  // Copies the button as it is here, so changes to it further down would not reach the toggle.
  skin.toggle = skin.button;

  skin.field = InAllStates(Shade(0.4f));
  skin.field.focused = Shade(0.7f);
  skin.field.padding = skin.button.padding;
  skin.field.clip = true;
  skin.area = skin.field;
  skin.area.wrap = true;
  skin.area.align = ui::TextAlign::UpperLeft;

  skin.slider = InAllStates(Light(0.2f));
  skin.slider.fixedHeight = 4;
  skin.scrollBar = InAllStates(Shade(0.3f));
  skin.scrollBar.fixedWidth = 10;
  skin.scrollThumb = InAllStates(Light(0.5f));
  skin.scrollThumb.hover = skin.scrollThumb.active = Light(0.8f);
  return skin;
}

}  // namespace engine::gui
