/*
 * Measures HUD blocks, finds free places for them and writes their position, scale, opacity and
 * visibility as styles. SeenIn relies on LaidOut to tell whether a displayed box exists.
 * NearestFreePlace is plain arithmetic on boxes. Nothing is remembered between calls, so the apply
 * functions also unset what an earlier call set.
 */
#include "hud/arrangement/hud_geometry.h"

namespace orvessa {

Ref<Element> FindBlock(const Ref<Element>& layer, std::string_view selector) {
  if (!selector.starts_with('.')) return layer->Find(selector);
  for (int i = 0, count = layer->Count(); i < count; ++i) {
    if (const Ref<Element> block = layer->Child(i); block->HasClass(selector.substr(1))) return block;
  }
  return {};
}

Rect LaidOut(const Ref<Element>& element) {
  if (!element || !element->IsVisible() || element->LayoutRect().IsEmpty()) return {};
  return element->LayoutRect();
}

Rect SeenIn(const Ref<Element>& space, const Ref<Element>& element) {
  return LaidOut(element).IsEmpty() ? Rect{} : space->FromPanel(element->PanelRect());
}

// The nearest place is `wanted` itself, or touches an edge of the area or of another box: only these are tried.
std::optional<Vec2> NearestFreePlace(Vec2 size, Vec2 wanted, const Rect& area, std::span<const Rect> others) {
  // For a 40 by 20 box wanted at (10, 10), with a 30 by 30 box at the origin of a 100 by 100 area,
  // both (10, 30) and (30, 10) are free and 20 away. The first found, (10, 30), stays, because a
  // tie does not replace it.
  std::vector<float> lefts{wanted.x, area.x, area.MaxX() - size.x}, tops{wanted.y, area.y, area.MaxY() - size.y};
  for (const Rect& box : others) {
    lefts.insert(lefts.end(), {box.MaxX(), box.x - size.x});
    tops.insert(tops.end(), {box.MaxY(), box.y - size.y});
  }
  constexpr float Rounding = 0.05f;
  std::optional<Vec2> best;
  for (const float left : lefts) {
    if (left < area.x || left + size.x > area.MaxX()) continue;
    for (const float top : tops) {
      const Vec2 place(left, top);
      if (top < area.y || top + size.y > area.MaxY()) continue;
      if (best && glm::distance(*best, wanted) <= glm::distance(place, wanted)) continue;
      // The tested box is slightly smaller, so that float error between boxes that merely touch
      // does not count as overlap.
      const Rect box{left + Rounding, top + Rounding, size.x - 2 * Rounding, size.y - 2 * Rounding};
      if (std::ranges::none_of(others, [&](const Rect& other) { return other.Overlaps(box); })) best = place;
    }
  }
  return best;
}

Element& PinLeft(const Ref<Element>& block, float left) {
  return block->Set(style::Position, Position::Absolute).Set(style::Left, left).Set(style::Right, Auto());
}

Element& PinRight(const Ref<Element>& block, float right) {
  return block->Set(style::Position, Position::Absolute).Set(style::Left, Auto()).Set(style::Right, right);
}

void ApplyHudPlacement(const Ref<Element>& block, const HudPlacement& place, const Rect& box, Vec2 area) {
  const Vec2 least = -box.Position();
  // With x 100, width 50, scale 2 and an area 400 wide, the offset runs from -100 to 200. The
  // inner max keeps the limits in order: a block larger than the area stays at its upper left
  // corner.
  const Vec2 offset = glm::clamp(place.offset, least, glm::max(least, area + least - box.Size() * place.scale));
  block->Set(style::Translate, Offset{offset.x, offset.y});
  if (HudPlacement::Differs(place.scale))
    block->Set(style::TransformOrigin, Offset{}).Set(style::Scale, Vec2(place.scale));
  else
    block->Unset(style::TransformOrigin).Unset(style::Scale);
  ApplyHudOpacity(block, place);
  if (place.hidden)
    block->Set(style::Visibility, Visibility::Hidden);
  else
    block->Unset(style::Visibility);
}

void ApplyHudOpacity(const Ref<Element>& block, const HudPlacement& place) {
  if (place.Translucent())
    block->Set(style::Opacity, place.opacity);
  else
    block->Unset(style::Opacity);
}

}  // namespace orvessa
