#pragma once

#include "engine/ui/controls/value_element.h"

namespace engine::ui {

// A slider that is moved by dragging its handle, or by pressing the track. An unpickable slider can still be moved by
// its handle. Inside: .slider-track, and in that .slider-fill and .slider-handle.
class Slider : public ValueElement<float> {
 public:
  Slider(float low, float high);

  Ref<Element> Handle() const { return handle; }
  float Low() const { return low; }
  float High() const { return high; }

  std::string_view TypeName() const override { return "slider"; }

 protected:
  float Accepted(float wanted) const override;
  void ShowValue(const float& before) override;

 private:
  void PlaceHandle();
  void Follow(const PointerEvent& event);

  float low, high;
  Ref<Element> track, fill, handle;
  float grip = 0;  // how far from its middle the handle is held
};

}  // namespace engine::ui
