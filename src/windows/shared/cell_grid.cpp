/*
 * Shows numbered cells in a virtual list whose rows are filled by Bind when needed. Resize changes
 * the number of columns with the width, and FollowNames fills the rows again once the display
 * names have changed. The offset and the columns stay in the grid, so Build can restore the
 * position in a new list.
 */
#include "windows/shared/cell_grid.h"

#include <algorithm>

#include "data/catalog/display_data_provider.h"

namespace orvessa {
namespace {

constexpr double NamesSeconds = 0.2;

}  // namespace

void CellGrid::Build(ToolkitUI::Parent parent, std::string_view name, int cellCount, AddCell addCell) {
  const auto make = [] {
    Owned<Element> row = Make();
    row->AddClass("inventory-grid-row");
    return row;
  };
  const auto bind = [this, addCell = std::move(addCell)](Element& row, int index) { Bind(row, index, addCell); };
  count = cellCount;
  revisionAwaited.reset();
  list = parent->Add<ListView>(shape.pitch.y, ListView::Rows{make, bind});
  list->SetName(name);
  list->AddClass("inventory-virtual-grid");
  list->SetCount(Rows());
  list->Scroller()->ScrollTo({0, offset});
  list->Scroller()->OnScroll([this](Vec2 at) { offset = at.y; });
  if (shape.maximumColumns > 1) list->Scroller()->Viewport()->On<GeometryChanged>([this] { Resize(); });
  list->Every(NamesSeconds, [this] { FollowNames(); });
}

void CellGrid::Refresh(int cellCount) {
  count = cellCount;
  if (!list) return;
  list->SetCount(Rows());
  list->Rebind();
}

void CellGrid::Bind(Element& row, int index, const AddCell& addCell) {
  const auto names = MobileDisplayOverlay::Current();
  const int revision = names ? names->Revision() : 0, loading = names ? names->LoadingLookups() : 0;
  row.Clear();
  for (int cell = index * columns; cell < std::min(count, (index + 1) * columns); ++cell) addCell(&row, cell);
  // The revision was read before the cells were added, so names that arrive meanwhile still count
  // as a change. An earlier awaited revision is kept.
  if (names && names->LoadingLookups() != loading && !revisionAwaited) revisionAwaited = revision;
}

void CellGrid::FollowNames() {
  const auto names = MobileDisplayOverlay::Current();
  if (!revisionAwaited || (names && names->Revision() == *revisionAwaited)) return;
  revisionAwaited.reset();
  list->Rebind();
}

// Keeps the first visible cell in the first visible row.
void CellGrid::Resize() {
  const float width = list->Scroller()->Viewport()->LayoutRect().width;
  if (!(width > 0)) return;
  const int fitting = std::clamp(int(width / shape.pitch.x), 1, shape.maximumColumns);
  if (fitting == columns) return;
  // The old column count is used here while the new one is stored. With a pitch of 57, offset 114
  // and 12 columns the first cell is 24; with 5 columns it is in row 4, at offset 228.
  const int first = int(offset / shape.pitch.y) * std::exchange(columns, fitting);
  list->SetCount(Rows());
  list->Rebind();
  list->Scroller()->ScrollTo({0, float(first / columns) * shape.pitch.y});
}

}  // namespace orvessa
