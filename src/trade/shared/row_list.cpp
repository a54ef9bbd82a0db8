/*
 * Makes a list that creates its row elements empty and clears them again before each filling, so
 * `fill` can build a row from scratch even if the element showed another index before.
 */
#include "trade/shared/row_list.h"

namespace orvessa {

Ref<ListView> RowList(ToolkitUI::Parent parent, std::string_view name, float rowHeight, int count,
                      std::function<void(const Ref<Element>& row, int index)> fill) {
  const auto bind = [fill = std::move(fill)](Element& row, int index) {
    row.Clear();
    fill(&row, index);
  };
  Owned<ListView> made = Make<ListView>(rowHeight, ListView::Rows{[] { return Make(); }, bind});
  // Its place is remembered under its name.
  made->SetName(std::string(name));
  made->AddClass("commerce-row-list");
  made->Scroller()->KeepScroll();
  // Ownership passes to the parent, so the list is used through the returned reference from here
  // on.
  const Ref<ListView> list = parent->Insert(parent->Count(), std::move(made));
  list->SetCount(count);
  return list;
}

}  // namespace orvessa
