#pragma once

#include <optional>

#include "ui/toolkit/toolkit_ui.h"

namespace orvessa {

// Cells in rows as wide as there is room, or rows of a list if there is only one column. Only visible rows have
// elements. The grid outlives the rebuilds of its page, and so keeps its columns and its scroll offset.
class CellGrid {
 public:
  struct Shape {
    Vec2 pitch{57, 57};
    int maximumColumns = 12;
  };
  using AddCell = std::function<void(ToolkitUI::Parent row, int index)>;

  CellGrid() : CellGrid(Shape{}) {}
  explicit CellGrid(Shape shape) : shape(shape), columns(shape.maximumColumns) {}

  void Build(ToolkitUI::Parent parent, std::string_view name, int cellCount, AddCell addCell);
  // Rebuilds the cells of the current grid, whose number may have changed. Does nothing without a grid.
  void Refresh(int cellCount);
  void ResetScroll() { offset = 0; }

 private:
  int Rows() const { return (count + columns - 1) / columns; }
  void Bind(Element& row, int index, const AddCell& addCell);
  void Resize();
  void FollowNames();

  const Shape shape;
  int columns, count = 0;
  float offset = 0;
  Ref<ListView> list;
  std::optional<int> revisionAwaited;  // revision of the catalog, if the name of a visible cell is still missing
};

}  // namespace orvessa
