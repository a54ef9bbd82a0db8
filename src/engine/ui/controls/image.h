#pragma once

#include "engine/ui/element.h"

namespace engine::ui {

// Shows a picture inside its padding, clipped to its corner radius. Its content size is that of the picture, one pixel
// per unit.
class Image : public Element {
 public:
  enum class Fit { Stretch, Contain };

  explicit Image(Sprite sprite = {}, Fit fit = Fit::Contain) : sprite(sprite), fit(fit) {}

  void SetSprite(Sprite newSprite);
  const Sprite& GetSprite() const { return sprite; }
  void SetTint(Color newTint);
  Color Tint() const { return tint; }
  // True when a picture is set and its texture has not been destroyed.
  bool HasPicture() const { return bool(sprite.texture); }

  std::string_view TypeName() const override { return "image"; }

 protected:
  Vec2 MeasureContent(Vec2 available) override;
  void PaintContent(PaintContext& context) override;

 private:
  Sprite sprite;
  Fit fit;
  Color tint{1, 1, 1, 1};
};

}  // namespace engine::ui
