#pragma once

#include "ui/toolkit/toolkit_ui.h"

namespace orvessa {

// Cells in rows as wide as there is room. Only the rows in sight have elements. It outlives the rebuilds of its page,
// which so keep their columns and their place.
class CellGrid {
 public:
  static constexpr float CellPitch = 57;
  static constexpr int MaximumColumns = 12;
  using AddCell = std::function<void(ToolkitUI::Parent row, int index)>;

  void Build(ToolkitUI::Parent parent, std::string_view name, int count, AddCell addCell);
  void ResetScroll() { offset = 0; }

 private:
  int Rows(int count) const { return (count + columns - 1) / columns; }
  void Resize(ListView& list, int count);

  int columns = MaximumColumns;
  float offset = 0;
};

}  // namespace orvessa
