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

void ApplyHudPlacement(const Ref<Element>& block, const HudPlacement& place, const Rect& box, Vec2 area) {
  const Vec2 least = -box.Position();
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
