#pragma once

#include <utility>

#include "protocol/localization.h"
#include "ui/toolkit/toolkit_ui.h"

namespace orvessa {

struct Paging {
  int size = 12, page = 0;

  int Pages(int count) const { return std::max(1, (count + size - 1) / size); }
  // Returns the first row of the page, and the one after its last. A page beyond the end becomes the last.
  std::pair<int, int> Rows(int count);
};

// Source texts.
struct PagerWords {
  const char* back = L::N("Назад");
  const char* next = L::N("Далее");
  bool count = false;  // whether to show the number of rows
};

// Adds nothing for a single page. The buttons are named "pager-back" and "pager-next"; `paging` must outlive them.
void Pager(ToolkitUI& toolkit, ToolkitUI::Parent parent, Paging& paging, int count, PagerWords words = {},
           bool enabled = true);

}  // namespace orvessa
