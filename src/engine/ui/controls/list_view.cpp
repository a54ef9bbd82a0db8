/*
 * Shows a long list with few elements by using them again: rows that leave the view are unbound,
 * then bound to the indices that come into it. Scrolling, resizing and the public calls all pass
 * through Request, which repeats its loop until no work is due. `live` holds the existing rows,
 * which Fit sorts by index and then fills up.
 */
#include "engine/ui/controls/list_view.h"

#include <algorithm>
#include <cmath>

#include "runtime/errors.h"

namespace engine::ui {
namespace {

constexpr double SpareRows = 2;

}  // namespace

ListView::ListView(float rowHeight, Rows rows) : rowHeight(rowHeight), rows(std::move(rows)) {
  if (!(rowHeight > 0) || !std::isfinite(rowHeight)) throw ArgumentError("The rows of a list need a height");
  if (!this->rows.make || !this->rows.bind) throw ArgumentError("A list must know how to make and bind its rows");
  scroller = AddInner<ScrollView>();
  scroller->Set(style::FlexGrow, 1);
  scroller->OnScroll([this](Vec2) { Request(Work::Fit); });
  scroller->Viewport()->On<GeometryChanged>([this] { Request(Work::Fit); });
}

void ListView::SetCount(int newCount) {
  if (newCount < 0) throw ArgumentError("A list cannot have fewer rows than none");
  count = newCount;
  // The rows are positioned absolutely and add nothing to the content's height, so it is set here
  // for all of them.
  scroller->Content()->Set(style::Height, float(double(count) * rowHeight));
  Request(Work::Fit);
}

void ListView::Rebind() { Request(Work::Rebind); }
void ListView::Rebuild() { Request(Work::Rebuild); }

void ListView::Dispose() {
  for (Row& row : live) Drop(row);
  Element::Dispose();
}

void ListView::Request(Work work) {
  due = std::max(due, work);
  // A call from within a callback only notes its work; the loop of the outer call picks it up.
  if (std::exchange(working, true)) return;
  while (due != Work::None && !IsDying()) {
    const Work now = std::exchange(due, Work::None);
    for (Row& row : live) {
      if (now == Work::Rebuild) Drop(row);
      if (now == Work::Rebind) Unbind(row);
    }
    if (!IsDying()) Fit();
  }
  working = false;
}

void ListView::Fit() {
  std::erase_if(live, [](const Row& row) { return !row.element; });
  const float height = scroller->Viewport()->LayoutRect().height;
  // A view 100 high with rows of 30 gets 4 + 2 = 6 rows; scrolled to 25, it shows parts of 5.
  const int wanted = height > 0 ? int(std::min<double>(count, std::ceil(height / rowHeight) + SpareRows)) : 0;
  // Held back at the end of the list: with 100 rows and 6 wanted, `first` is at most 94.
  const int first = int(std::min<double>(scroller->offset.y / rowHeight, count - wanted));
  // Rows stand near 0 wherever the list is scrolled to, so that floats place them exactly.
  scroller->SetOrigin({0, double(first) * rowHeight});

  for (Row& row : live) {
    if (row.index < first || row.index >= first + wanted) Unbind(row);
  }
  // Bound rows in their order, then the free ones.
  std::ranges::sort(live, {}, [](const Row& row) { return unsigned(row.index); });
  // Unbound is -1, the highest value as unsigned, so free rows stand last and are dropped first.
  for (; int(live.size()) > wanted; live.pop_back()) Drop(live.back());
  while (int(live.size()) < wanted && MakeRow()) {
  }

  // A callback may ask for a lower count, or destroy the list; what is left then is not bound.
  for (int at = 0; at < int(live.size()) && first + at < count && !IsDying(); ++at) {
    const auto place = live.begin() + at;
    if (place->index != first + at) {
      if (live.back().index != Unbound) break;
      // Brings a free row to the gap and shifts the others back by one: with `first` at 4, the
      // rows 5, 6, free become free, 5, 6, and the free one is bound to 4.
      std::rotate(place, live.end() - 1, live.end());
      if (!place->element) continue;
      place->index = first + at;
      Guard([&] { rows.bind(*place->element, first + at); });
    }
    // Rows that stay bound are moved as well, because the origin changes with `first`.
    if (place->element) place->element->Set(style::Translate, {0, float(at) * rowHeight});
  }
}

bool ListView::MakeRow() {
  Owned<Element> made;
  if (!IsDying()) Guard([&] { made = rows.make(); });
  if (!made) return false;
  // Added to the list first, so that `destroy` is called for the row whatever destroys the list from here on.
  live.push_back({made});
  if (IsDying()) {
    Drop(live.back());
    return false;
  }
  made->Set(style::Position, Position::Absolute).Set(style::Left, 0).Set(style::Right, 0).Set(style::Top, 0);
  made->Set(style::Height, rowHeight);
  scroller->Insert(scroller->Count(), std::move(made));
  return true;
}

void ListView::Unbind(Row& row) {
  if (std::exchange(row.index, Unbound) != Unbound && row.element && rows.unbind)
    Guard([&] { rows.unbind(*row.element); });
}

// The order for the owner is unbind, then destroy, and only then does the element go. The
// reference is taken out of the row first, so a second call does nothing.
void ListView::Drop(Row& row) {
  Unbind(row);
  const Ref<Element> element = std::exchange(row.element, {});
  if (element && rows.destroy) Guard([&] { rows.destroy(*element); });
  Destroy(element);
}

}  // namespace engine::ui
