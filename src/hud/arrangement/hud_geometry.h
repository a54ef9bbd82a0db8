#pragma once

#include <optional>
#include <span>

#include "hud/arrangement/hud_placement.h"

namespace orvessa {

// Finds "#name" anywhere in the layer, but ".class" only among its children: only names have an index, and the
// arrangement searches hundreds of times after a build.
Ref<Element> FindBlock(const Ref<Element>& layer, std::string_view selector);

// Returns the element's box in its parent, before its own transform. Empty for null, for an element that is not
// displayed, and before its first layout.
Rect LaidOut(const Ref<Element>& element);
// Returns the element's box as displayed, in the units of `space`; empty in the same cases.
Rect SeenIn(const Ref<Element>& space, const Ref<Element>& element);

// Returns the place nearest to `wanted` where a box of this size is inside `area` and covers none of `others`, or
// nothing when there is none.
std::optional<Vec2> NearestFreePlace(Vec2 size, Vec2 wanted, const Rect& area, std::span<const Rect> others);

// Places the block at this distance from the left or the right edge of its parent.
Element& PinLeft(const Ref<Element>& block, float left);
Element& PinRight(const Ref<Element>& block, float right);

// Moves, scales about the upper left corner, fades and hides a block. `box` is where it is laid out in an area of
// that size, which it does not leave.
void ApplyHudPlacement(const Ref<Element>& block, const HudPlacement& place, const Rect& box, Vec2 area);
void ApplyHudOpacity(const Ref<Element>& block, const HudPlacement& place);

}  // namespace orvessa
