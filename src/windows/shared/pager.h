#pragma once

#include <utility>

#include "protocol/localization.h"
#include "ui/toolkit/toolkit_ui.h"

namespace orvessa {

struct Paging {
  int size = 12, page = 0;

  int Pages(int count) const { return std::max(1, (count + size - 1) / size); }
  // The first row of the page, and the one behind its last. A page beyond the end becomes the last.
  std::pair<int, int> Rows(int count);
};

// Source texts.
struct PagerWords {
  const char* back = L::N("Назад");
  const char* next = L::N("Далее");
  bool count = false;  // also say how many rows there are
};

// Nothing for a single page. Its buttons are "pager-back" and "pager-next"; `paging` outlives them.
void Pager(ToolkitUI& toolkit, ToolkitUI::Parent parent, Paging& paging, int count, PagerWords words = {},
           bool enabled = true);

}  // namespace orvessa
