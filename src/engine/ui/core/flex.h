#pragma once

#include <algorithm>
#include <array>
#include <cmath>
#include <span>

#include "engine/math.h"
#include "engine/ui/style.h"

// The arithmetic of flexible boxes. An axis is 0 for x and 1 for y. NaN is a size that is Auto, or not known.
namespace engine::ui {

class Element;

inline float Resolve(const Length& length, float base) {
  if (length.unit == Length::Px) return length.value;
  return length.unit == Length::Percent ? length.value * base / 100 : NAN;
}
inline float Or(float value, float otherwise) { return std::isnan(value) ? otherwise : value; }

Edges BorderOf(const Style& style);
Edges PaddingOf(const Style& style, float parentWidth);

// One child, while its parent is measured or arranged.
struct FlexItem {
  struct Extent {
    float given;  // by Width or Height, within the limits
    float min, max;
    float frame;                  // padding and border
    std::array<float, 2> margin;  // towards the origin, and away from it
    std::array<bool, 2> autoMargin;
    bool definite = false;  // the size does not follow from the content
    float size = 0, position = 0;

    float Limit(float wanted) const { return std::max(min, std::min(max, wanted)); }
    float Margins() const { return margin[0] + margin[1]; }
    float Outer() const { return size + Margins(); }
    int AutoMargins() const { return autoMargin[0] + autoMargin[1]; }
    void GrowAutoMargins(float each);
  };

  // `base` is the size that percentages refer to.
  FlexItem(Element& element, const Style& style, Vec2 base);

  Element* element;
  const Style* style;
  std::array<Extent, 2> along;
  float paddingBase = 0;
  float basis = 0;
  bool frozen = false, endsLine = false;
};

using FlexLine = std::span<FlexItem>;

double OuterLength(FlexLine line, int axis);
float OuterThickness(FlexLine line, int axis);
// Removes the items that fit into `room` from the front of `items`, at least one, and returns them.
FlexLine TakeLine(FlexLine& items, int axis, float room);
// Grows or shrinks the items to fill `room`. On entry their size is their basis within their limits.
void Flex(FlexLine line, int axis, float room);
// Sets positions and Auto margins along the line.
void Justify(FlexLine line, int axis, float room, JustifyContent justify, bool reversed);
// Sets position and Auto margins across a line that starts at `start`.
void AlignInLine(FlexItem::Extent& extent, float start, float room, Align align, bool reversed);

}  // namespace engine::ui
