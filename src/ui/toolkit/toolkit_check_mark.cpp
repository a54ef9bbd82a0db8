/*
 * Draws a toggle's box and tick as a child element that reads the toggle's value at each paint. It
 * keeps no copy of the value, so a change of the toggle just has to cause a repaint.
 */
#include "ui/toolkit/toolkit_check_mark.h"

#include "ui/toolkit/figure_pen.h"

namespace orvessa {
namespace {

constexpr Color Well{0, 0, 0, 0.32f};

}  // namespace

ToolkitCheckMark::ToolkitCheckMark(Ref<Toggle> owner) : owner(owner) {
  AddClass("check-mark");
  SetPickable(false);
  owner->OnChange([mark = Ref<Element>(this)](bool, bool) {
    // The handler belongs to the toggle, so the mark is tested before use.
    if (mark) mark->Repaint();
  });
  On<StylesResolved>([this] { TakeStyles(); });
  SetPainter([this](Painter& painter) { Draw(painter); });
}

void ToolkitCheckMark::Attach(const Ref<Toggle>& toggle) {
  if (!toggle || toggle->Find<ToolkitCheckMark>()) return;
  toggle->AddClass("vector-check");
  toggle->Insert(0, Make<ToolkitCheckMark>(toggle));
}

void ToolkitCheckMark::TakeStyles() {
  // A property that is not set leaves the colour as it was.
  box = CustomColor("--check-box-color").value_or(box);
  fill = CustomColor("--check-fill-color").value_or(fill);
  tick = CustomColor("--check-tick-color").value_or(tick);
  Repaint();
}

void ToolkitCheckMark::Draw(Painter& painter) const {
  FigurePen pen(painter, ContentRect());
  if (pen.Side() <= 2) return;
  const bool checked = owner->Value();
  // One unit as a share of the side, 0.05 at a side of 20. At a side of 2 the box would shrink to
  // nothing, hence the return above.
  const Vec2 inset(1 / pen.Side());
  pen.Width(.07f, 1).FillColor(checked ? fill : Well).StrokeColor(checked ? fill : box);
  pen.Box(inset, 1.0f - inset).Fill().Stroke();
  if (checked) pen.StrokeColor(tick).Width(.12f, 1.5f).Line({{.24f, .52f}, {.43f, .72f}, {.78f, .3f}});
}

}  // namespace orvessa
