/*
 * Flips a bool on each click and passes every change, by click or by code, through ShowValue,
 * which updates the checked state and repaints the box. The painter of the box reads the value
 * only while it runs, so a change needs that Repaint to become visible.
 */
#include "engine/ui/controls/toggle.h"

#include "engine/ui/controls/button.h"
#include "engine/ui/controls/label.h"
#include "engine/ui/controls/parts.h"

namespace engine::ui {
namespace {

// As fractions of the box size.
constexpr float TickWidth = 0.125f;

void PaintTick(Painter& painter, const Element& box) {
  const Vec2 size = box.LayoutRect().Size();
  painter.stroke = box.CustomColor("--check-tick-color").value_or(box.ResolvedStyle().textColor);
  painter.lineWidth = size.y * TickWidth;
  painter.roundCaps = true;
  for (const Vec2& point : {Vec2(0.22f, 0.52f), Vec2(0.42f, 0.72f), Vec2(0.78f, 0.28f)}) painter.LineTo(point * size);
  painter.Stroke();
}

}  // namespace

Toggle::Toggle(std::string_view label) {
  MakeClickable(*this);
  On<Click>([this] { SetValue(!Value()); });
  box = AddPart(*this, "toggle-box");
  box->SetPainter([this](Painter& painter) {
    if (Value()) PaintTick(painter, *box);
  });
  // The tick's color is read from the styles during painting, so new styles need a new picture.
  box->On<StylesResolved>([this] { box->Repaint(); });
  if (!label.empty()) AddPart<Label>(*this, "toggle-label", label);
}

void Toggle::ShowValue(const bool&) {
  SetChecked(Value());
  if (box) box->Repaint();
}

}  // namespace engine::ui
