#pragma once

#include <string>

#include "engine/ui/controls/button.h"
#include "ui/toolkit/toolkit_ui.h"

namespace orvessa {

struct ListRowOptions {
  std::string name, classes;
  bool chosen = false;
};

// Adds a row without an icon that can be pressed, even if it contains a button.
inline Ref<Element> ListRow(ToolkitUI& toolkit, ToolkitUI::Parent list, ToolkitUI::Press tap,
                            const ListRowOptions& row) {
  const Ref<ui::Button> line = toolkit.Button(list, "", std::move(tap), {.name = row.name, .classes = row.classes});
  line->RemoveClass("dialog-action");
  line->AddClass("row commerce-item-row");
  line->ToggleClass("commerce-chosen", row.chosen);
  return line;
}

// Adds a star that is switched on and off to such a row. Pressing it does not press the row.
inline Ref<ui::Button> RowStar(ToolkitUI& toolkit, ToolkitUI::Parent row, bool on, std::string name, std::string hint,
                               ToolkitUI::Press toggle) {
  const Ref<ui::Button> star = toolkit.Button(row, "", std::move(toggle),
                                              {.name = std::move(name),
                                               .classes = on ? "row-star on" : "row-star",
                                               .glyph = on ? "star-filled" : "star",
                                               .hint = std::move(hint)});
  star->On<Click>([](Click& event) { event.Stop(); });
  return star;
}

// For a row that is chosen already: a press of it does nothing, and makes no sound. Its buttons still work.
inline void IgnorePresses(const Ref<Element>& row) {
  row->On<Click>(
      [row](Click& event) {
        if (event.target->Closest<ui::Button>() == row) event.StopNow();
      },
      Phase::TrickleDown);
}

}  // namespace orvessa
