/*
 * Builds a closed field from a box, a label and a drawn arrow, and opens a list of buttons when it
 * is clicked. Open adds a shade and a scroll view to the root of the panel; from then on every
 * frame either places the list next to the field or closes it. A chosen row, the shade, Back and
 * the field leaving its panel all end in Close, which takes everything down again.
 */
#include "engine/ui/controls/drop_down.h"

#include <algorithm>
#include <cmath>

#include "engine/ui/back.h"
#include "engine/ui/controls/button.h"
#include "engine/ui/controls/label.h"
#include "engine/ui/controls/parts.h"
#include "engine/ui/controls/scroll_view.h"
#include "engine/ui/controls/shade.h"
#include "engine/ui/panel.h"

namespace engine::ui {
namespace {

// Between the list and its field, and between the list and the edge of the screen.
constexpr float ListGap = 4;

void PaintArrow(Painter& painter, const Element& arrow) {
  const Vec2 size = arrow.LayoutRect().Size();
  painter.stroke = arrow.ResolvedStyle().textColor;
  painter.roundCaps = true;
  // The points are fractions of the arrow's size: at 20 by 20 the line runs from (5, 7.6) through
  // (10, 12.8) to (15, 7.6).
  for (const Vec2& point : {Vec2(0.25f, 0.38f), Vec2(0.5f, 0.64f), Vec2(0.75f, 0.38f)}) painter.LineTo(point * size);
  painter.Stroke();
}

}  // namespace

DropDown::DropDown(std::vector<std::string> choices) : ValueElement(-1), choices(std::move(choices)) {
  box = AddPart(*this, "drop-down-box");
  box->Set(style::FlexDirection, FlexDirection::Row).Set(style::AlignItems, Align::Center).Set(style::FlexGrow, 1);
  text = AddPart<Label>(*box, "drop-down-text");
  text->Set(style::FlexGrow, 1).Set(style::WhiteSpace, WhiteSpace::NoWrap);
  text->Set(style::TextOverflow, TextOverflow::Ellipsis);
  const Ref<Element> arrow = AddPart(*box, "drop-down-arrow");
  arrow->Set(style::FlexShrink, 0);
  arrow->SetPainter([arrow](Painter& painter) { PaintArrow(painter, *arrow); });
  arrow->On<StylesResolved>([arrow] { arrow->Repaint(); });

  MakeClickable(*this);
  On<Click>([this] { IsOpen() ? Close() : Open(); });
  On<Detached>([this] { Close(); });
}

void DropDown::SetChoices(std::vector<std::string> newChoices) {
  if (choices == newChoices) return;
  // The rows of an open list carry indices into the old choices.
  Close();
  choices = std::move(newChoices);
  SetSilently(Value());
  // The index may stay the same while its text changes, so the label is set in any case.
  ShowChoice();
}

int DropDown::Accepted(int wanted) const { return wanted >= 0 && wanted < int(choices.size()) ? wanted : -1; }

void DropDown::ShowValue(const int&) { ShowChoice(); }

void DropDown::ShowChoice() { text->SetText(Value() >= 0 ? choices[std::size_t(Value())] : ""); }

void DropDown::Dispose() {
  Close();
  Element::Dispose();
}

void DropDown::Open() {
  if (choices.empty() || !GetPanel()) return;
  const Ref<Element> root = GetPanel()->Root();
  shield = root->Add<Shade>([this] { Close(); });

  const Ref<ScrollView> view = root->Add<ScrollView>();
  list = view;
  list->AddClass("drop-down-list");
  list->Set(style::Position, Position::Absolute);
  for (int choice = 0; choice < int(choices.size()); ++choice) {
    const Ref<Button> row = list->Add<Button>(choices[std::size_t(choice)]);
    row->SetChecked(choice == Value());
    // Closes first, so that handlers of the new value find the list closed. Focus may run handlers
    // that destroy the control, hence the check before the value is set.
    row->On<Click>([this, choice] {
      Close();
      Focus();
      if (!IsDying()) SetValue(choice);
    });
  }
  view->Reveal(list->Child(Value()));
  escape = list->Listen<Back>([this](Back& event) {
    event.Stop();
    Close();
  });
  list->On<GeometryChanged>([this] { PlaceList(); });
  list->On<Detached>([this] { Close(); });
  // Checked in every frame, because an element is not told when an ancestor is moved, hidden or disabled.
  list->Every(0, [this] { IsVisible() && IsEnabledInTree() ? PlaceList() : Close(); });
  SetBusy(true);
  PlaceList();
}

void DropDown::PlaceList() {
  const Rect field = PanelRect();
  if (!IsOpen() || !GetPanel() || std::isnan(field.x)) return;
  const Vec2 screen = GetPanel()->Root()->LayoutRect().Size(), size = list->LayoutRect().Size();
  const bool measured = std::isfinite(size.y);
  // The height without any limit: that of the list, with the content in place of the viewport. A
  // list of 200 with a viewport of 190 and a content of 500 would need 510.
  const float whole = measured ? size.y + RefAs<ScrollView>(list)->Content()->LayoutRect().height -
                                     RefAs<ScrollView>(list)->Viewport()->LayoutRect().height
                               : 0;
  const float below = screen.y - field.MaxY() - 2 * ListGap, above = field.y - 2 * ListGap;
  // On a screen 600 high, a field from 400 to 430 leaves 162 below and 392 above, so a list of 300
  // opens upwards.
  const bool opensUp = whole > below + 1 && above > below;
  list->Set(style::Top, opensUp ? Auto() : field.MaxY() + ListGap);
  list->Set(style::Bottom, opensUp ? screen.y - field.y + ListGap : Auto());
  list->Set(style::MaxHeight, std::max(0.0f, opensUp ? above : below));
  list->Set(style::MinWidth, std::min(field.width, screen.x)).Set(style::MaxWidth, screen.x);
  // Moves the list left if it would stick out: 200 wide at 700 on a screen of 800, it starts at
  // 600.
  list->Set(style::Left, std::max(0.0f, std::min(field.x, screen.x - (measured ? size.x : field.width))));
}

void DropDown::Close() {
  // Asks whether the list was set, not whether it still exists: if something else has destroyed
  // it, the shade and the busy state must still go.
  if (!list.WasSet()) return;
  escape = {};
  SetBusy(false);
  // The member is emptied before the list is destroyed, because its Detached handler calls Close
  // again, which then returns at once.
  Destroy(std::exchange(list, {}));
  Destroy(std::exchange(shield, {}));
}

}  // namespace engine::ui
