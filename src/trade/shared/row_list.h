#pragma once

#include "ui/toolkit/toolkit_ui.h"

namespace orvessa {

// Rows of one height, of which only those in sight have elements. It keeps its place across rebuilds. `fill` gets an
// empty row.
Ref<ListView> RowList(ToolkitUI::Parent parent, std::string_view name, float rowHeight, int count,
                      std::function<void(const Ref<Element>& row, int index)> fill);

}  // namespace orvessa
