#include "hud/joystick/hud_joystick.h"

#include "controls/movement/mobile_joystick.h"
#include "engine/ui/panel.h"
#include "ui/toolkit/toolkit_ui.h"

namespace orvessa {
namespace {

constexpr float Size = 120, Inset = 16;
constexpr float Travel = 0.3f;  // of the width: the knob stays within the ring

// A new element has no size until the end of its first frame.
bool IsLaidOut(const Ref<Element>& element) { return element && element->LayoutRect().width > 0; }

}  // namespace

void HudJoystickView::Build(const Ref<Element>& layer, bool leftHanded, float sizeFactor) {
  host = ToolkitUI::Ignored(ToolkitUI::Box(layer, "hud-joystick"));
  host->SetName("hud-joystick");
  host->Set(style::Width, Size * sizeFactor).Set(style::Height, Size * sizeFactor).Set(style::Bottom, Inset);
  host->Set(leftHanded ? style::Right : style::Left, Inset);
  ToolkitUI::Ignored(ToolkitUI::Box(host, "joystick-ring"));
  knob = ToolkitUI::Ignored(ToolkitUI::Box(host, "joystick-knob"));
  knobOffset = {};
}

void HudJoystickView::Update(const MobileJoystick& stick) {
  if (!IsLaidOut(host)) return;
  host->ToggleClass("active", stick.Captured());
  const Vec2 offset = stick.Value() * host->LayoutRect().width * Travel;
  if (std::exchange(knobOffset, offset) != offset) knob->Set(style::Translate, Offset{offset.x, -offset.y});
}

Rect HudJoystickView::Area() const {
  if (!IsLaidOut(host) || !host->IsVisible()) return {};
  const Rect box = host->PanelRect();
  const float scale = host->GetPanel()->Scale();
  return {box.x * scale, box.y * scale, box.width * scale, box.height * scale};
}

}  // namespace orvessa
