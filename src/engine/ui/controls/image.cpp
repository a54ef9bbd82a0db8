/*
 * Holds a sprite and a tint, reports the sprite's size to the layout and paints it into the
 * content area.
 */
#include "engine/ui/controls/image.h"

#include <algorithm>

#include "engine/render/texture.h"
#include "engine/ui/core/properties.h"
#include "runtime/errors.h"

namespace engine::ui {

void Image::SetSprite(Sprite newSprite) {
  if (sprite == newSprite) return;
  if (!IsFinite(newSprite)) throw ArgumentError("The section of a picture must be finite");
  sprite = newSprite;
  Remeasure();
  Repaint();
}

void Image::SetTint(Color newTint) {
  if (!IsFinite(newTint)) throw ArgumentError("A tint must be finite");
  if (std::exchange(tint, newTint) != newTint) Repaint();
}

Vec2 Image::MeasureContent(Vec2) { return sprite.Size(); }

void Image::PaintContent(PaintContext& context) {
  // The radius belongs to the outer box, so the wider inset is taken off: radius 10 with insets of
  // 4 and 6 leaves 4.
  const float inset = std::max(context.content.x - context.box.x, context.content.y - context.box.y);
  context.painter.Picture(context.content, sprite, context.radius - inset, tint, fit == Fit::Contain);
}

}  // namespace engine::ui
