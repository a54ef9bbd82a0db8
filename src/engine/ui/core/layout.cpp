/*
 * Measures and arranges a tree of elements as flexible boxes. Update first works upwards:
 * Revalidate repeats the remembered questions of changed elements and stops where the answers stay
 * the same. Then Place works downwards, giving each element its rectangle and entering only
 * subtrees that are marked or whose size was decided differently. Both use a short-lived Box,
 * which sizes the children by asking them through Ask, and so recursively builds their boxes.
 * SetRect queues elements that listen for geometry changes, and Report sends those events
 * afterwards.
 */
#include "engine/ui/core/layout.h"

#include <algorithm>

#include "engine/ui/core/composer.h"
#include "engine/ui/core/dispatch.h"

namespace engine::ui {
namespace {

constexpr int X = 0, Y = 1;
constexpr float SmallestReportedChange = 0.01f;

bool IsNear(const Rect& a, const Rect& b) {
  const auto near = [](float p, float q) { return std::abs(p - q) <= SmallestReportedChange; };
  return near(a.x, b.x) && near(a.y, b.y) && near(a.width, b.width) && near(a.height, b.height);
}

// Left and Right, or Top and Bottom.
std::array<float, 2> InsetsOf(const Style& style, int axis, float base) {
  // An inset that is Auto, or a percentage of an unknown base, comes out as NaN, which the callers
  // test for.
  return {Resolve(axis == X ? style.left : style.top, base), Resolve(axis == X ? style.right : style.bottom, base)};
}

}  // namespace

// An element with its children, for answering one question or arranging them once.
class Layout::Box {
 public:
  // Boxes nest as the layout descends, and each depth reuses its own item list, so a child's box
  // leaves the parent's items untouched. Deeper boxes may append to `itemLists` while outer ones
  // hold references into it, so that container must keep references valid when it grows.
  Box(Layout& layout, Element& element, const Question& question)
      : layout(layout),
        element(element),
        style(*element.shown),
        padding(PaddingOf(style, question.paddingBase)),
        border(BorderOf(style)),
        start(padding.left + border.left, padding.top + border.top),
        frame(start.x + padding.right + border.right, start.y + padding.bottom + border.bottom),
        room(glm::max(question.size - frame, Vec2(0))),
        base(question.definite[X] ? room.x : NAN, question.definite[Y] ? room.y : NAN),
        main(style.flexDirection == FlexDirection::Row || style.flexDirection == FlexDirection::RowReverse ? X : Y),
        cross(1 - main),
        wraps(style.flexWrap != FlexWrap::NoWrap),
        items(layout.depth < layout.itemLists.size() ? layout.itemLists[layout.depth]
                                                     : layout.itemLists.emplace_back()) {
    ++layout.depth;
    items.clear();
    for (Element* child : element.children) {
      if (child->IsInFlow()) items.emplace_back(*child, *child->shown, base);
    }
  }
  ~Box() { --layout.depth; }

  float Width() {
    // This also applies to an element whose children are all out of the flow. Its content is cut
    // to the room in width, but not in height.
    if (items.empty()) return frame.x + std::min(Content().x, room.x);
    return frame.x + (main == X ? RowWidth() : ColumnWidth());
  }

  float Height() {
    if (items.empty()) return frame.y + Content().y;
    SizeAlongMain(true);
    double height = 0;
    ForEachLine([&](FlexLine line) {
      if (main == X) {
        // The height is still being asked for, so nothing may stretch to it yet. The lines of a
        // row add up, while a column is as high as its longest line.
        FinishRow(line, false);
        height += OuterThickness(line, Y);
      } else {
        height = std::max(height, OuterLength(line, Y));
      }
    });
    return frame.y + static_cast<float>(height);
  }

  void Arrange() {
    SizeAlongMain(true);
    PositionLines();
    std::size_t next = 0;
    // Iterates by index, because a measuring function may change the tree.
    for (std::size_t i = 0; i < element.children.size(); ++i) {
      Element& child = *element.children[i];
      if (child.dirt & Element::ArrangeDirt) element.PrefetchBeyond(i);
      // `items` holds the children in the flow in the order of `element.children`, so a single
      // cursor is enough to pair them.
      if (next < items.size() && items[next].element == &child) {
        PlaceInFlow(items[next++]);
      } else if (child.shown->display == Display::None) {
        layout.Collapse(child);
      } else {
        PlaceAbsolute(child);
      }
    }
  }

 private:
  Vec2 Content() {
    Vec2 content{0, 0};
    element.Guard([&] {
      const Vec2 answer = element.MeasureContent(room);
      // The sum is not finite if either part is NaN or infinite. `content` is assigned last and
      // stays zero when this throws.
      if (!std::isfinite(answer.x + answer.y)) throw ArgumentError("A measured size must be finite");
      content = glm::max(answer, Vec2(0));
    });
    return content;
  }

  float ContentWidth(const FlexItem& item, float available) {
    const FlexItem::Extent& y = item.along[Y];
    // The width counts as indefinite, because it is what is being asked for; percentages below
    // that refer to it resolve to NaN and act as Auto. Without a given height the question carries
    // the upper limit instead.
    const Question question{
        {available, Or(y.given, y.Limit(INFINITY))}, item.paddingBase, {false, !std::isnan(y.given)}, X};
    return layout.Ask(*item.element, question);
  }

  // Reads `x.size`, so the width of the item has to be set before.
  float ContentHeight(const FlexItem& item) {
    const FlexItem::Extent& x = item.along[X];
    return layout.Ask(*item.element,
                      {{x.size, item.along[Y].Limit(INFINITY)}, item.paddingBase, {x.definite, false}, Y});
  }

  Align AlignOf(const FlexItem& item) const {
    const Align align = item.style->alignSelf == Align::Auto ? style.alignItems : item.style->alignSelf;
    return align == Align::Auto ? Align::Stretch : align;
  }

  bool Stretches(const FlexItem& item) const {
    const FlexItem::Extent& extent = item.along[cross];
    return std::isnan(extent.given) && extent.AutoMargins() == 0 && AlignOf(item) == Align::Stretch;
  }

  // A filled size counts as definite, so percentages below can refer to it. With a length of 100
  // and margins of 10 on both sides the size is 80, or 60 if that is the maximum.
  static void Fill(FlexItem::Extent& extent, float length) {
    extent.size = extent.Limit(length - extent.Margins());
    extent.definite = true;
  }

  // Sets the item to its given size, or else that of its content. `length` is the space for the width and its margins.
  void Fit(FlexItem& item, int axis, float length = INFINITY) {
    FlexItem::Extent& extent = item.along[axis];
    extent.definite = !std::isnan(extent.given);
    if (extent.definite) {
      extent.size = extent.given;
    } else {
      extent.size =
          extent.Limit(axis == X ? ContentWidth(item, extent.Limit(length - extent.Margins())) : ContentHeight(item));
    }
  }

  void SizeAcross(FlexItem& item, bool roomIsFinal) {
    // With wrapping, the thickness of a line is known only after all its items are sized, so
    // PositionLines does the stretching there.
    if (roomIsFinal && !wraps && Stretches(item)) {
      Fill(item.along[cross], room[cross]);
    } else {
      Fit(item, cross, room[cross]);
    }
  }

  // Sets the basis of each item, and its size to the basis within its limits. In a column this needs the widths.
  void SizeAlongMain(bool widthIsFinal) {
    for (FlexItem& item : items) {
      if (main == Y) SizeAcross(item, widthIsFinal);
      FlexItem::Extent& extent = item.along[main];
      const Style& own = *item.style;
      // The first that is known wins: flexBasis, then width or height, then the content.
      // `item.basis` ignores the limits but is at least the frame: a basis of 200 with a maximum
      // of 150 stays 200, while the size becomes 150.
      float basis = Or(Resolve(own.flexBasis, base[main]), Resolve(main == X ? own.width : own.height, base[main]));
      extent.definite = !std::isnan(basis) || (own.flexGrow > 0 && !std::isnan(base[main]));
      if (std::isnan(basis)) basis = main == X ? ContentWidth(item, extent.Limit(INFINITY)) : ContentHeight(item);
      item.basis = std::max(basis, extent.frame);
      extent.size = extent.Limit(item.basis);
    }
  }

  template <class F>
  void ForEachLine(F take) {
    // Without wrapping the room is infinite, so all items form one line. Without items `take` is
    // not called.
    for (FlexLine rest = items; !rest.empty();) take(TakeLine(rest, main, wraps ? room[main] : INFINITY));
  }

  // Flex has to come first, because the height of an item's content depends on its final width.
  void FinishRow(FlexLine line, bool heightIsFinal) {
    Flex(line, X, room.x);
    for (FlexItem& item : line) SizeAcross(item, heightIsFinal);
  }

  float RowWidth() {
    SizeAlongMain(false);
    double width = 0;
    ForEachLine([&](FlexLine line) {
      const double least = OuterLength(line, X);
      if (least > room.x) {
        Flex(line, X, room.x);
        width = std::max(width, OuterLength(line, X));
        return;
      }
      // An item that grows from a small basis asks for the room of its content all the same.
      for (FlexItem& item : line) {
        // Takes an item with flexGrow 1, a basis of 0 and content 80 wide: it counts as 80 here,
        // not 0. Two such items in a room of 100 ask for 160, which is cut to 100 below.
        if (item.style->flexGrow <= 0 || item.style->flexBasis.unit == Length::Auto) continue;
        const float atBasis = item.along[X].size;
        Fit(item, X);
        item.along[X].size = std::max(item.along[X].size, atBasis);
      }
      width = std::max(width, std::min<double>(OuterLength(line, X), room.x));
    });
    return static_cast<float>(width);
  }

  float ColumnWidth() {
    if (!wraps) {
      for (FlexItem& item : items) Fit(item, X, room.x);
      return OuterThickness(items, X);
    }
    // The heights decide which items share a line, so they are needed even though only the width
    // is asked for. Without wrapping the widest item is enough.
    SizeAlongMain(false);
    float width = 0;
    ForEachLine([&](FlexLine line) { width += OuterThickness(line, X); });
    return width;
  }

  bool IsReversed(int axis) const {
    if (axis == cross) return style.flexWrap == FlexWrap::WrapReverse;
    return style.flexDirection == FlexDirection::RowReverse || style.flexDirection == FlexDirection::ColumnReverse;
  }

  void PositionLines() {
    float free = room[cross];
    int count = 0;
    ForEachLine([&](FlexLine line) {
      if (main == X) {
        FinishRow(line, true);
      } else {
        Flex(line, Y, room.y);
      }
      Justify(line, main, room[main], style.justifyContent, IsReversed(main));
      // The second pass finds the lines by this mark. It cannot call TakeLine again, because Flex
      // has changed the sizes and the lines might break elsewhere.
      line.back().endsLine = true;
      free -= OuterThickness(line, cross);
      ++count;
    });

    const Align lines = wraps ? style.alignContent : Align::Start;
    float at = lines == Align::Center ? free / 2 : lines == Align::End ? free : 0;
    const float extra = lines == Align::Stretch && free > 0 && count > 0 ? free / static_cast<float>(count) : 0;
    for (auto first = items.begin(); first != items.end();) {
      const FlexLine line(first, std::find_if(first, items.end(), std::mem_fn(&FlexItem::endsLine)) + 1);
      const float thickness = wraps ? OuterThickness(line, cross) + extra : room[cross];
      // Mirrors the line within the room. In the Stretch example the first line then starts at 100
      // - 0 - 50 = 50 and the second at 0.
      const float lineStart = IsReversed(cross) ? room[cross] - at - thickness : at;
      for (FlexItem& item : line) {
        if (Stretches(item)) Fill(item.along[cross], thickness);
        AlignInLine(item.along[cross], lineStart, thickness, AlignOf(item), IsReversed(cross));
      }
      at += thickness;
      first += std::ssize(line);
    }
  }

  void PlaceInFlow(FlexItem& item) {
    for (int axis : {X, Y}) {
      const auto [before, after] = InsetsOf(*item.style, axis, base[axis]);
      // Insets only shift an item that is in the flow. The one towards the origin wins: 5 before
      // and 3 after move it by 5, and 3 after alone by -3.
      item.along[axis].position += start[axis] + Or(before, -Or(after, 0));
    }
    Place(item);
  }

  void PlaceAbsolute(Element& child) {
    // The area within the border, padding included, which insets and percentages of absolute
    // children refer to.
    const Vec2 inside = room + Vec2(padding.left + padding.right, padding.top + padding.bottom);
    FlexItem item(child, *child.shown, inside);
    // X goes first, because the height of the content depends on the width.
    for (int axis : {X, Y}) {
      FlexItem::Extent& extent = item.along[axis];
      const auto [before, after] = InsetsOf(*item.style, axis, inside[axis]);
      const float between = inside[axis] - before - after;
      // With insets on both sides and no given size, the child fills the space between: 200
      // inside, 10 before and 20 after leave 170, less the margins.
      if (!std::isnan(between) && std::isnan(extent.given)) {
        Fill(extent, between);
      } else {
        // As in the flow, only a column limits the width of its content; an element without width only serves as an
        // anchor.
        Fit(item, axis, main == Y && inside.x > 0 ? inside.x : INFINITY);
      }

      const float edge = axis == X ? border.left : border.top;
      if (!std::isnan(before)) {
        AlignInLine(extent, edge + before, Or(between, extent.Outer()), Align::Start, false);
      } else if (!std::isnan(after)) {
        extent.position = edge + inside[axis] - after - extent.margin[1] - extent.size;
      } else if (axis == cross) {
        // Without insets the child is placed as if it were the only item in the flow. AlignInLine
        // takes the start of the content, while the result of Justify has to be moved there.
        AlignInLine(extent, start[axis], room[axis], AlignOf(item), IsReversed(axis));
      } else {
        Justify({&item, 1}, axis, room[axis], style.justifyContent, IsReversed(axis));
        extent.position += start[axis];
      }
    }
    Place(item);
  }

  void Place(const FlexItem& item) {
    const auto& [x, y] = item.along;
    item.element->layout.margin = {x.margin[0], y.margin[0], x.margin[1], y.margin[1]};
    layout.Place(*item.element, {x.position, y.position, x.size, y.size},
                 {{x.size, y.size}, item.paddingBase, {x.definite, y.definite}});
  }

  // The constructor computes these members from one another in the order of their declaration, so
  // that order must be kept.
  Layout& layout;
  Element& element;
  const Style& style;
  const Edges padding, border;
  const Vec2 start, frame;  // of the content; padding and border on both sides
  const Vec2 room;          // inside the frame
  const Vec2 base;          // for percentages; NaN where there is none
  const int main, cross;
  const bool wraps;
  std::vector<FlexItem>& items;
};

void Layout::SetSize(Vec2 units) {
  size = units;
  root.Remeasure();
}

void Layout::RemeasureAll(Element& element) {
  element.Remeasure();
  for (Element* child : element.children) RemeasureAll(*child);
}

bool Layout::HasWork() const { return root.dirt & Element::MeasureDirt; }

void Layout::Update() {
  if (!HasWork()) return;
  Revalidate(root);
  if (root.shown->display == Display::None) {
    Collapse(root);
  } else {
    Place(root, {0, 0, size.x, size.y}, {size, size.x, {true, true}});
  }
}

// Updates the remembered answers, from the changed elements upwards. True if the parent has to be measured again.
bool Layout::Revalidate(Element& element) {
  bool stale = element.dirt & Element::NeedsMeasure;
  const bool below = element.dirt & Element::MeasureBelow;
  // The marks for measuring become marks for arranging, so that Place finds its way down to the
  // changed elements.
  element.dirt = (element.dirt & ~Element::MeasureDirt) | (below ? Element::ArrangeBelow : 0);
  for (std::size_t i = 0; below && i < element.children.size(); ++i) {
    if (!(element.children[i]->dirt & Element::MeasureDirt)) continue;
    element.PrefetchBeyond(i);
    // The children go first, so that measuring this element meets fresh answers. The operator does
    // not short-circuit, so each marked child is refreshed even if this element is already stale.
    stale |= Revalidate(*element.children[i]);
  }
  if (!stale) return false;
  element.dirt |= Element::NeedsArrange;
  return AnswersDiffer(element) && element.shown->display != Display::None;
}

bool Layout::AnswersDiffer(Element& element) {
  LayoutState& state = element.layout;
  // After an answer was overwritten, or while collapsed, the kept answers do not cover all that
  // the parent may rely on, so the parent has to measure again.
  if (state.forgot || state.collapsed) {
    state.answerCount = 0;
    state.forgot = false;
    return true;
  }
  for (std::uint8_t i = 0; i < state.answerCount; ++i) {
    LayoutState::Answer& answer = state.answers[i];
    const float fresh = Measure(element, answer.question);
    if (std::exchange(answer.size, fresh) != fresh) {
      // The answers after the changed one are outdated too and are dropped. If the second of three
      // changes, two remain, and the third is measured when it is next asked for.
      state.answerCount = i + 1;
      return true;
    }
  }
  return false;
}

float Layout::Ask(Element& element, const Question& question) {
  LayoutState& state = element.layout;
  const auto first = state.answers.begin();
  auto found = std::ranges::find(first, first + state.answerCount, question, &LayoutState::Answer::question);
  if (found == first + state.answerCount) {
    if (state.answerCount == LayoutState::AnswersKept) {
      // The list is full, so the answer unused for longest, at the end, is overwritten.
      // AnswersDiffer has to know, because it can no longer check that one.
      state.forgot = true;
      --found;
    } else {
      ++state.answerCount;
    }
    *found = {question, Measure(element, question)};
  }
  // Keeps the latest answer in front: a hit on C in A, B, C gives C, A, B.
  std::rotate(first, found, found + 1);
  return first->size;
}

float Layout::Measure(Element& element, const Question& question) {
  ++counts.measured;
  Box box(*this, element, question);
  return question.axis == X ? box.Width() : box.Height();
}

void Layout::Place(Element& element, const Rect& rect, const Question& decided) {
  LayoutState& state = element.layout;
  // `decided` holds no position, so an element that merely moves does not arrange its children
  // again; their rectangles are relative to it.
  const bool arrange = element.dirt & Element::NeedsArrange || state.collapsed || !(decided == state.arranged);
  const bool below = element.dirt & Element::ArrangeBelow;
  // Cleared before arranging, so that marks set meanwhile are not lost.
  element.dirt &= ~Element::ArrangeDirt;
  if (std::exchange(state.collapsed, false)) element.Mark(Element::NeedsReach, Element::NeedsReach);
  SetRect(element, rect);
  if (arrange) {
    ++counts.arranged;
    state.arranged = decided;
    element.MarkPaint(Element::Dirt{});
    state.padding = PaddingOf(*element.shown, decided.paddingBase);
    if (!element.children.empty()) Box(*this, element, decided).Arrange();
  } else if (below) {
    ArrangeBelow(element);
  }
  // Now, while the children are in the processor's cache: a pass of its own costs a tenth more.
  Composer::UpdateReach(element);
}

void Layout::ArrangeBelow(Element& element) {
  for (std::size_t i = 0; i < element.children.size(); ++i) {
    Element& child = *element.children[i];
    if (!(child.dirt & Element::ArrangeDirt)) continue;
    if (child.shown->display == Display::None) {
      Collapse(child);
    } else {
      // Passes copies, because Place takes references and writes to these same fields.
      Place(child, Rect(child.layout.rect), Question(child.layout.arranged));
    }
  }
}

void Layout::Collapse(Element& element) {
  LayoutState& state = element.layout;
  // A subtree that is already collapsed and has no new marks is skipped. Place sees `collapsed`
  // later and arranges the element again, even if its size was decided as before.
  if (state.collapsed && !(element.dirt & Element::ArrangeDirt)) return;
  element.dirt &= ~Element::ArrangeDirt;
  if (!std::exchange(state.collapsed, true)) element.Mark(Element::NeedsReach, Element::NeedsReach);
  state.margin = state.padding = {};
  SetRect(element, {0, 0, 0, 0});
  for (Element* child : element.children) Collapse(*child);
}

void Layout::SetRect(Element& element, const Rect& rect) {
  LayoutState& state = element.layout;
  if (state.rect == rect) return;
  if (state.rect.width != rect.width || state.rect.height != rect.height) {
    element.Mark(Element::NeedsReach, Element::NeedsReach);
  }
  state.rect = rect;
  element.MarkMoved();
  // Compares with the last reported rectangle, not the previous one, so that small steps add up:
  // after three moves of 0.004 the difference is 0.012, which is reported.
  if (IsNear(state.reported, rect)) return;
  if (element.hearsGeometry) {
    moved.emplace_back(element);
  } else {
    state.reported = rect;
  }
}

void Layout::Report(const std::function<void(const Ref<Element>&)>& heard) {
  for (const Ref<Element>& element : moved) {
    if (!element) continue;
    GeometryChanged event;
    event.now = element->layout.rect;
    // `before` is the rectangle of the last report, so it may lie several layouts back.
    event.before = std::exchange(element->layout.reported, event.now);
    Dispatch::ToElement(element, event);
    heard(element);
  }
  moved.clear();
}

}  // namespace engine::ui
