/*
 * Fills a tester's panel with large element trees and offers small steps that disturb them, so
 * that a caller can run a frame after each step and measure it. The constructors add the style
 * sheets before any element and keep references to the elements that later steps change. Those
 * steps only write styles, texts, classes or scroll positions, and a turn counter makes successive
 * calls write different values. The frames themselves are left to the caller.
 */
#include "support/engine/panel_loads.h"

#include <cmath>

#include "engine/ui/controls/button.h"
#include "engine/ui/controls/image.h"
#include "runtime/text_numbers.h"

namespace engine::ui {
namespace {

// The 60px height of .load-row has to match WindowLoad::RowHeight, by which ScrollByRow steps. The
// origin 0 0 of .meter-fill makes a scaled bar shrink towards its left edge.
constexpr std::string_view LoadSheet = R"(
  .plate, .block { position: absolute; width: 110px; }
  .block { padding: 4px; border-radius: 10px; background-color: rgba(11, 19, 23, 0.74); }
  .meter-fill { right: 0; transform-origin: 0 0; }
  .load-window { flex-grow: 1; margin: 16px 160px; border-radius: 12px; background-color: #0f181c; }
  .load-row { height: 60px; padding: 0 8px; border-width: 0 0 1px 0; border-color: rgba(241, 235, 223, 0.08); }
  .load-row:hover { background-color: rgba(255, 244, 226, 0.05); }
  .load-icon { width: 44px; height: 44px; margin: 0 12px 0 0; border-radius: 6px; background-color: #000000; }
  .dense .load-row { height: 48px; font-size: 12px; }
)";

// Classes used below but absent from LoadSheet, such as "row", "grow" and "meter", can get their
// look only from the base sheet. A missing one therefore throws instead of letting unstyled
// elements be measured.
void AddSheets(PanelTester& ui) {
  const auto base = ui.GetEngine().panels.LoadSheet("MobileInterface/DefaultRuntimeTheme");
  if (!base) throw NotFoundError("The base sheet is missing");
  ui.Root()->AddSheet(base);
  ui.AddSheet(LoadSheet);
}

template <class T = Element, class... Args>
Ref<T> AddWith(const Ref<Element>& parent, std::string_view classes, Args&&... args) {
  const Ref<T> element = parent->Add<T>(std::forward<Args>(args)...);
  element->AddClass(classes);
  return element;
}

// Returns the inner fill, not the meter around it, so Animate scales the fill while the frame
// keeps its size.
Ref<Element> AddBar(const Ref<Element>& parent) { return AddWith(AddWith(parent, "meter hp"), "meter-fill"); }

std::string ItemName(int number) { return Concat("Зелье исцеления ", number); }

}  // namespace

HudLoad::HudLoad(PanelTester& ui) {
  constexpr int Elements = 400, Plates = 48, Bars = 60, Blocks = 20;
  AddSheets(ui);
  for (int i = 0; i < Plates; ++i) {
    plates.push_back(AddWith(ui.Root(), "plate"));
    plates.back()->Add<Label>(Concat("Странник ", i));
    bars.push_back(AddBar(plates.back()));
  }
  for (int i = 0; i < Blocks; ++i) blocks.push_back(AddWith(ui.Root(), "block"));
  for (int i = Plates; i < Bars; ++i) bars.push_back(AddBar(blocks[i % Blocks]));
  // Starts from the number of elements already present and adds one per pass, so the total stays
  // at 400 when the counts of plates or bars change. Every third addition is a cell, the others
  // are labels.
  for (auto i = std::ssize(ui.Root()->FindAll()); i < Elements; ++i) {
    if (i % 3 == 0) {
      AddWith(blocks[i % Blocks], "item-cell");
    } else {
      AddWith<Label>(blocks[i % Blocks], "dim", Concat("Умение ", i));
    }
  }
  ui.Root()->Every(3600, [] {});
  Animate();
  Arrange();
}

// Each plate is one radian ahead of the previous one, so they spread out instead of moving
// together. Plate positions stay within 60 to 1060 across and 30 to 630 down. Bar scales stay
// within 0.1 and 1, so a bar never vanishes or flips.
void HudLoad::Animate() {
  auto phase = static_cast<float>(++turn) / 10;
  for (const Ref<Element>& plate : plates) {
    plate->Set(style::Translate, {560 + 500 * std::sin(phase), 330 + 300 * std::cos(phase * 1.3f)});
    ++phase;
  }
  for (const Ref<Element>& bar : bars) bar->Set(style::Scale, {0.55f + 0.45f * std::sin(++phase), 1});
}

void HudLoad::Arrange() {
  constexpr int Changing = 3, PerLine = 10;
  ++turn;
  // Two lines of ten: block 13 gets left 375 and top 370. Only the first three widths depend on
  // the turn, from 110 to 117, which still fits the step of 125. The other writes repeat earlier
  // values.
  for (int i = 0; i < std::ssize(blocks); ++i) {
    blocks[i]->Set(style::Left, static_cast<float>(i % PerLine * 125)).Set(style::Top, i < PerLine ? 10 : 370);
    blocks[i]->Set(style::Width, static_cast<float>(110 + (i < Changing ? turn % 8 : 0))).Set(style::Opacity, 0.9f);
  }
}

WindowLoad::WindowLoad(PanelTester& ui) : root(ui.Root()) {
  AddSheets(ui);
  view = AddWith<ScrollView>(AddWith(root, "load-window"), "grow");
  // The row, icon box, image, text column, two labels in it, number label and button are the eight
  // of ElementsPerRow. Keep that constant in step with this loop.
  for (int i = 0; i < Rows; ++i) {
    const auto row = AddWith(view, "row load-row");
    AddWith<Image>(AddWith(row, "load-icon"), "item-image");
    const auto texts = AddWith(row, "grow");
    const auto title = texts->Add<Label>(ItemName(i));
    AddWith<Label>(texts, "dim", Concat(i % 90, " шт."));
    row->Add<Label>(Concat(i * 37));
    AddWith<Button>(row, "dialog-action", "Купить")->SetName(Concat("buy-", i));
    if (i == 3) changing = title;
  }
}

// Multiples of seven never give the initial number 3, so the first call changes the text too.
void WindowLoad::ChangeText() { changing->SetText(ItemName(++turn * 7)); }

void WindowLoad::ScrollByRow() {
  const float next = view->Scroll().y + RowHeight;
  // Goes back to the top instead of stopping at a partial step: with a limit of 100 the positions
  // run 0, 60, 0.
  view->ScrollTo({0, next <= view->Limit().y ? next : 0});
}

void WindowLoad::ToggleClass() { root->ToggleClass("dense", !root->HasClass("dense")); }

ListLoad::ListLoad(PanelTester& ui) {
  constexpr int Rows = 48'000;
  constexpr float RowHeight = 32;
  AddSheets(ui);
  // The callback holds `this`, so the object must stay where it was built. The destructor destroys
  // the list before the counter goes away.
  const auto make = [this] {
    ++rowsMade;
    Owned<Element> row = Make();
    row->AddClass("row");
    AddWith<Label>(row, "grow");
    AddWith<Label>(row, "dim");
    return row;
  };
  // Finds the labels by the classes that `make` gave them; the two must agree.
  const auto bind = [](Element& row, int index) {
    row.Find<Label>(".grow")->SetText(ItemName(index));
    row.Find<Label>(".dim")->SetText(Concat(index * 37));
  };
  list = AddWith<ListView>(ui.Root(), "grow", RowHeight, ListView::Rows{make, bind});
  list->SetCount(Rows);
}

void ListLoad::ScrollByPage() {
  const Ref<ScrollView> view = list->Scroller();
  const float next = view->Scroll().y + LoadScreen.y;
  view->ScrollTo({0, next <= view->Limit().y ? next : 0});
}

void AddLabelsLoad(PanelTester& ui) {
  constexpr int Labels = 5000;
  const auto column = ui.Root()->Add();
  // As in CSS, no shrinking keeps the column at its full height, and aligning to the start keeps
  // each label as wide as its text.
  column->Set(style::FlexShrink, 0).Set(style::AlignItems, Align::Start);
  for (int i = 0; i < Labels; ++i) column->Add<Label>(ItemName(i));
}

}  // namespace engine::ui
