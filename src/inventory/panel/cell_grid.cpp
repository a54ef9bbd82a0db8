/*
 * Lays numbered cells out in a virtual list whose items are whole rows, so the page supplies only
 * a callback that fills one cell. The column count and the scroll offset live in the grid and not
 * in the list, so a rebuilt list starts from them.
 */
#include "inventory/panel/cell_grid.h"

#include <algorithm>
#include <cmath>

namespace orvessa {

void CellGrid::Build(ToolkitUI::Parent parent, std::string_view name, int count, AddCell addCell) {
  const auto make = [] {
    Owned<Element> row = Make();
    row->AddClass("inventory-grid-row");
    return row;
  };
  const auto bind = [this, count, addCell = std::move(addCell)](Element& row, int index) {
    row.Clear();
    for (int cell = index * columns; cell < std::min(count, (index + 1) * columns); ++cell) addCell(&row, cell);
  };
  const Ref<ListView> list = parent->Add<ListView>(CellPitch, ListView::Rows{make, bind});
  list->SetName(name);
  list->AddClass("inventory-virtual-grid");
  list->SetCount(Rows(count));
  list->Scroller()->ScrollTo({0, offset});
  list->Scroller()->OnScroll([this](Vec2 at) { offset = at.y; });
  list->Scroller()->Viewport()->On<GeometryChanged>([this, list, count] { Resize(*list, count); });
}

// The first cell in sight stays in the first row in sight.
void CellGrid::Resize(ListView& list, int count) {
  const float width = list.Scroller()->Viewport()->LayoutRect().width;
  if (!(width > 0)) return;
  const int fitting = std::clamp(int(width / CellPitch), 1, MaximumColumns);
  if (fitting == columns) return;
  // The exchange stores the new column count but multiplies by the old one. At offset 570 with 12
  // columns the first cell is 120; with 5 columns it lies in row 24, so the list scrolls to 1368.
  const int first = int(offset / CellPitch) * std::exchange(columns, fitting);
  list.SetCount(Rows(count));
  list.Rebind();
  list.Scroller()->ScrollTo({0, float(first / columns) * CellPitch});
}

}  // namespace orvessa
