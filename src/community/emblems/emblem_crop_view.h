#pragma once

#include <array>
#include <map>
#include <memory>

#include "community/emblems/emblem_source.h"
#include "engine/ui/controls/image.h"
#include "runtime/event.h"

namespace orvessa {

// The chosen picture behind the frame. One finger moves it; two fingers or the wheel change its size. The owner keeps
// the crop itself.
class EmblemCropView final : public Element {
 public:
  static constexpr float FrameMargin = 10, WheelStep = 1.12f;

  struct Owner {
    std::function<std::shared_ptr<const EmblemSource>()> source;
    std::function<EmblemCrop()> read;
    std::function<void(const EmblemCrop&)> write;
  };

  EmblemCropView(Owner owner, const Ref<Texture>& picture, const EmblemFrame& shape);

  // To be called after the crop was changed from outside.
  void Arrange();

  // Called after a change by the player, and when he has released the picture.
  std::function<void()> changed, settled;

 private:
  struct Geometry {
    Rect frame;
    float side;  // units of the frame's longer side
  };

  std::optional<Geometry> Frame() const;
  float PixelsPerSource(const Geometry& geometry, float scale) const { return geometry.side / (scale * 256); }
  void Apply(const EmblemCrop& crop);
  void Down(PointerEvent& event);
  void Move(PointerEvent& event);
  void End(int pointer);
  void Turn(Wheel& event);
  void TakeReference();
  void Pinch(const Geometry& geometry, EmblemCrop crop);

  Owner owner;
  EmblemFrame shape;
  Ref<ui::Image> picture;
  std::array<Ref<Element>, 4> shades;  // above, below, left, right
  Ref<Element> frame;
  std::map<int, Vec2> pointers;
  float pinchDistance = 0;
  Vec2 pinchMiddle{0, 0};
};

}  // namespace orvessa
