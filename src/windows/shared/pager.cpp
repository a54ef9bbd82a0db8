/*
 * Splits a list into pages and adds the buttons that turn them. Rows brings paging.page back into
 * range and Pager does not, so Rows has to come first when the count has changed.
 */
#include "windows/shared/pager.h"

#include "runtime/numbers.h"

namespace orvessa {

// With 30 rows at 12 a page, page 5 becomes 2 and the result is {24, 30}; an empty list gives {0,
// 0}.
std::pair<int, int> Paging::Rows(int count) {
  page = Clamp(page, 0, Pages(count) - 1);
  return {page * size, std::min(count, (page + 1) * size)};
}

void Pager(ToolkitUI& toolkit, ToolkitUI::Parent parent, Paging& paging, int count, PagerWords words, bool enabled) {
  const int pages = paging.Pages(count);
  if (pages < 2) return;
  const Ref<Element> row = ToolkitUI::Box(parent, "row list-pager");
  const auto addButton = [&](const char* word, const char* name, int page) {
    const auto turn = [&paging, page] {
      ToolkitUI::ForgetScrollPositions();
      paging.page = page;
    };
    toolkit.Button(row, L::T(word), turn, {.name = name, .enabled = enabled && page >= 0 && page < pages});
  };
  addButton(words.back, "pager-back", paging.page - 1);
  ToolkitUI::Text(row, Concat(paging.page + 1, " / ", pages, words.count ? Concat(" · ", count) : ""),
                  "grow list-pager-page");
  addButton(words.next, "pager-next", paging.page + 1);
}

}  // namespace orvessa
