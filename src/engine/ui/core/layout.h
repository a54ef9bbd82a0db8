#pragma once

#include <deque>
#include <vector>

#include "engine/ui/core/flex.h"
#include "engine/ui/element.h"
#include "engine/ui/panels.h"

namespace engine::ui {

// Computes the rectangles of a panel's elements. A parent asks its children for their widths, then for their heights at
// the final widths, and then places them. A change affects parents only as long as an answer differs.
class Layout {
 public:
  Layout(Element& root, FrameCounts& counts) : root(root), counts(counts) {}

  void SetSize(Vec2 units);
  // For changes that may affect the size of every content.
  static void RemeasureAll(Element& element);

  bool HasWork() const;
  void Update();
  // Sends GeometryChanged for the last update; `heard` is called after each.
  void Report(const std::function<void(const Ref<Element>&)>& heard);

 private:
  using Question = LayoutState::Question;
  class Box;

  bool Revalidate(Element& element);
  bool AnswersDiffer(Element& element);
  float Ask(Element& element, const Question& question);
  float Measure(Element& element, const Question& question);
  void Place(Element& element, const Rect& rect, const Question& decided);
  void ArrangeBelow(Element& element);
  void Collapse(Element& element);
  void SetRect(Element& element, const Rect& rect);

  Element& root;
  FrameCounts& counts;
  Vec2 size{0, 0};
  std::vector<Ref<Element>> moved;
  // The items of the boxes that are being worked on, from the outermost inwards.
  std::deque<std::vector<FlexItem>> itemLists;
  std::size_t depth = 0;
};

}  // namespace engine::ui
