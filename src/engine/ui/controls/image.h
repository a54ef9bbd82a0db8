#pragma once

#include "engine/ui/element.h"

namespace engine::ui {

// Draws inside its padding, cut to its radius. Its content is as large as its picture, a pixel a unit.
class Image : public Element {
 public:
  enum class Fit { Stretch, Contain };

  explicit Image(Sprite sprite = {}, Fit fit = Fit::Contain) : sprite(sprite), fit(fit) {}

  void SetSprite(Sprite newSprite);
  const Sprite& GetSprite() const { return sprite; }
  void SetTint(Color newTint);
  Color Tint() const { return tint; }
  // Set, and its texture lives.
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
