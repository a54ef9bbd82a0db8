/*
 * Does the arithmetic of a flex layout, one axis at a time, with axis 0 horizontal and 1 vertical.
 * The constructor of FlexItem resolves the styles into limits, frame and margins; the basis and
 * the sizes must be set before TakeLine and Flex add them up. TakeLine cuts off the items that
 * fit, Flex grows or shrinks them to the room, and Justify and AlignInLine then place them in what
 * the final sizes leave free. NaN stands for a length that is not given.
 */
#include "engine/ui/core/flex.h"

#include <algorithm>

namespace engine::ui {
namespace {

// Tolerance for the rounding errors of sums: a box that was measured from its children has room for them.
double Slack(float room) { return 0.002 + 3e-7 * room; }

// The minimum is at least the frame, so an item never gets smaller than its border and padding:
// with a frame of 16, a minimum of 10 becomes 16.
FlexItem::Extent ExtentOf(float size, float min, float max, float frame, const Length& before, const Length& after,
                          float parentWidth) {
  FlexItem::Extent extent{.given = NAN,
                          .min = std::max(Or(min, 0), frame),
                          .max = Or(max, INFINITY),
                          .frame = frame,
                          .margin = {Or(Resolve(before, parentWidth), 0), Or(Resolve(after, parentWidth), 0)},
                          .autoMargin = {before.unit == Length::Auto, after.unit == Length::Auto}};
  if (!std::isnan(size)) extent.given = extent.Limit(size);
  return extent;
}

// Shares out the free room once, and freezes the items that a limit stops. False when it is done.
bool ShareOut(FlexLine line, int axis, float room, bool growing, double& freeAtFirst) {
  const auto factorOf = [growing](const FlexItem& item) {
    return growing ? item.style->flexGrow : item.style->flexShrink;
  };
  // Shrinking also counts the basis, so large items give up more. With bases 300 and 100, equal
  // factors and a room of 300, the 100 too many are split into 75 and 25.
  const auto weightOf = [&](const FlexItem& item) { return growing ? factorOf(item) : factorOf(item) * item.basis; };
  double free = room, factors = 0, weights = 0;
  for (const FlexItem& item : line) {
    free -= (item.frozen ? item.along[axis].size : item.basis) + item.along[axis].Margins();
    if (item.frozen) continue;
    factors += factorOf(item);
    weights += weightOf(item);
  }
  // Also ends the rounds when every item is frozen, and prevents a division by zero below.
  if (weights <= 0) return false;
  // Kept from the first round, so that later rounds measure small factors against the same room. A
  // lone item with flexGrow 0.5 and 100 free takes 50.
  if (std::isnan(freeAtFirst)) freeAtFirst = free;
  // Factors that add up to less than 1 ask for only that share.
  if (factors < 1 && std::abs(freeAtFirst * factors) < std::abs(free)) free = freeAtFirst * factors;

  const auto wantedBy = [&](const FlexItem& item) {
    return static_cast<float>(item.basis + free * weightOf(item) / weights);
  };
  double excess = 0;
  for (FlexItem& item : line) {
    if (item.frozen) continue;
    item.along[axis].size = item.along[axis].Limit(wantedBy(item));
    excess += item.along[axis].size - wantedBy(item);
  }
  // Only items stopped in the direction of the total excess freeze; if the excess is 0, the sizes
  // are final. Three equal items with basis 0 share 300: a maximum of 50 on the first gives an
  // excess of -50, so it freezes, and the next round gives the others 125 each.
  bool froze = false;
  for (FlexItem& item : line) {
    if (!item.frozen && (item.along[axis].size - wantedBy(item)) * excess > 0) item.frozen = froze = true;
  }
  return froze;
}

}  // namespace

Edges BorderOf(const Style& s) {
  const auto side = [](float width) { return std::max(0.0f, width); };
  return {side(s.borderLeftWidth), side(s.borderTopWidth), side(s.borderRightWidth), side(s.borderBottomWidth)};
}

Edges PaddingOf(const Style& s, float parentWidth) {
  const auto side = [parentWidth](const Length& length) { return std::max(0.0f, Or(Resolve(length, parentWidth), 0)); };
  return {side(s.paddingLeft), side(s.paddingTop), side(s.paddingRight), side(s.paddingBottom)};
}

void FlexItem::Extent::GrowAutoMargins(float each) {
  if (autoMargin[0]) margin[0] = each;
  if (autoMargin[1]) margin[1] = each;
}

FlexItem::FlexItem(Element& element, const Style& s, Vec2 base) : element(&element), style(&s) {
  if (s.paddingLeft.unit | s.paddingTop.unit | s.paddingRight.unit | s.paddingBottom.unit) paddingBase = Or(base.x, 0);
  const Edges padding = PaddingOf(s, paddingBase), border = BorderOf(s);
  along[0] = ExtentOf(Resolve(s.width, base.x), Resolve(s.minWidth, base.x), Resolve(s.maxWidth, base.x),
                      padding.left + border.left + padding.right + border.right, s.marginLeft, s.marginRight, base.x);
  // Margins and padding refer to the parent's width on this axis too, hence base.x at the end.
  along[1] = ExtentOf(Resolve(s.height, base.y), Resolve(s.minHeight, base.y), Resolve(s.maxHeight, base.y),
                      padding.top + border.top + padding.bottom + border.bottom, s.marginTop, s.marginBottom, base.x);
}

double OuterLength(FlexLine line, int axis) {
  double sum = 0;
  for (const FlexItem& item : line) sum += item.along[axis].Outer();
  return sum;
}

float OuterThickness(FlexLine line, int axis) {
  float largest = 0;
  for (const FlexItem& item : line) largest = std::max(largest, item.along[axis].Outer());
  return largest;
}

// Needs at least one item, and always takes the first even if it is too long, so that repeated
// calls come to an end. An infinite room takes all.
FlexLine TakeLine(FlexLine& items, int axis, float room) {
  std::size_t count = std::isinf(room) ? items.size() : 1;
  for (double used = items[0].along[axis].Outer(); count < items.size(); ++count) {
    used += items[count].along[axis].Outer();
    if (used > room + Slack(room)) break;
  }
  const FlexLine line = items.first(count);
  items = items.subspan(count);
  return line;
}

void Flex(FlexLine line, int axis, float room) {
  const double free = room - OuterLength(line, axis);
  // An infinite room ends here too, as its slack is infinite.
  if (std::abs(free) <= Slack(room)) return;
  const bool growing = free > 0;
  for (FlexItem& item : line) {
    const float size = item.along[axis].size;
    // Items without a factor keep their size from the start, as do those whose limit already holds
    // them back from the wanted direction.
    item.frozen =
        growing ? item.style->flexGrow <= 0 || item.basis > size : item.style->flexShrink <= 0 || item.basis < size;
  }
  double freeAtFirst = NAN;
  // Each further round needs a newly frozen item, so the loop ends.
  while (ShareOut(line, axis, room, growing, freeAtFirst)) {
  }
  for (FlexItem& item : line) {
    FlexItem::Extent& extent = item.along[axis];
    extent.definite |= extent.size != extent.Limit(item.basis);
  }
}

void Justify(FlexLine line, int axis, float room, JustifyContent justify, bool reversed) {
  double free = room - OuterLength(line, axis);
  int autoMargins = 0;
  for (const FlexItem& item : line) autoMargins += item.along[axis].AutoMargins();
  // Auto margins use up all the free room, which leaves nothing for justify to distribute.
  if (autoMargins > 0 && free > 0) {
    for (FlexItem& item : line) item.along[axis].GrowAutoMargins(static_cast<float>(free / autoMargins));
    free = 0;
  }

  const auto count = static_cast<double>(line.size());
  double at = 0, gap = 0;
  switch (justify) {
    case JustifyContent::Start: break;
    case JustifyContent::Center: at = free / 2; break;
    case JustifyContent::End: at = free; break;
    case JustifyContent::SpaceBetween: gap = free > 0 && count > 1 ? free / (count - 1) : 0; break;
    case JustifyContent::SpaceAround:
      // With 60 free and 3 items, the gap is 20 and the first item starts at 10. If the items are
      // too long, the gap is 0 and they stick out equally at both ends.
      gap = std::max(0.0, free / count);
      at = (free > 0 ? gap : free) / 2;
      break;
  }
  for (FlexItem& item : line) {
    FlexItem::Extent& extent = item.along[axis];
    // Reversed items are placed from the far end: in a room of 100, a first item of 30 starts at
    // 70, plus its leading margin.
    extent.position = static_cast<float>((reversed ? room - at - extent.Outer() : at) + extent.margin[0]);
    at += extent.Outer() + gap;
  }
}

// An auto margin overrides align even when no room is free; the item then begins at the start and
// sticks out at the end. Reversing swaps start and end but leaves the center alone.
void AlignInLine(FlexItem::Extent& extent, float start, float room, Align align, bool reversed) {
  float free = room - extent.Outer();
  if (extent.AutoMargins() > 0) {
    extent.GrowAutoMargins(std::max(0.0f, free) / static_cast<float>(extent.AutoMargins()));
    free = 0;
  }
  const float share = align == Align::Center ? 0.5f : (align == Align::End) != reversed ? 1.0f : 0.0f;
  extent.position = start + free * share + extent.margin[0];
}

}  // namespace engine::ui
