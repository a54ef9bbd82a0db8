#pragma once

#include "engine/ui/controls/image.h"
#include "ui/base.h"

namespace orvessa {

// Shows an icon as a disc that fades towards its rim.
class RadialIcon final : public Element {
 public:
  RadialIcon();

  // The image that provides the icon, but is never shown itself: set its sprite, or pass it to an atlas.
  Ref<ui::Image> Source() const { return source; }
  void SetAlpha(float centre, float rim);

 protected:
  void PaintContent(PaintContext& context) override;

 private:
  void Poll();

  Ref<ui::Image> source;
  Timer watch;
  Subscription cacheCleared;
  Sprite drawn;
  float centerAlpha = 0.75f, rimAlpha = 0.25f;
};

}  // namespace orvessa
