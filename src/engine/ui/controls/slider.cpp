#include "engine/ui/controls/slider.h"

#include <algorithm>
#include <cmath>

#include "engine/ui/controls/parts.h"
#include "runtime/errors.h"

namespace engine::ui {
namespace {

constexpr float DragThreshold = 8;  // less than a scroll view waits for

}  // namespace

Slider::Slider(float low, float high) : ValueElement(low), low(low), high(high) {
  if (!std::isfinite(high - low)) throw ArgumentError("The range of a slider is not finite");
  Set(style::JustifyContent, JustifyContent::Center);
  track = AddPart(*this, "slider-track");
  fill = AddPart(*track, "slider-fill");
  handle = AddPart(*track, "slider-handle");
  handle->SetPickable(true);
  handle->Set(style::Position, Position::Absolute).Set(style::Top, Percent(50));
  PlaceHandle();

  // A press beside the handle becomes a drag of the slider if it moves sideways; otherwise it is left to the
  // surrounding scroll view. `undecided` holds its starting point until its direction is known.
  const auto undecided = std::make_shared<std::optional<Vec2>>();
  On<PointerDown>([this, undecided](PointerDown& event) {
    if (event.button != 0) return;
    const bool onHandle = handle->Contains(event.target);
    grip = onHandle ? handle->FromPanel(event.position).x - handle->LayoutRect().width / 2 : 0;
    *undecided = onHandle ? std::nullopt : std::optional(FromPanel(event.position));
    CapturePointer(event.pointer);
  });
  // Checks HasPointer instead of a flag, because a slider that was rebuilt during a drag has not seen the press.
  On<PointerMove>([this, undecided](PointerMove& event) {
    if (!HasPointer(event.pointer) || event.button != 0) return;
    if (*undecided) {
      const Vec2 way = glm::abs(FromPanel(event.position) - **undecided);
      if (way.x < DragThreshold || way.x < way.y) return;
      undecided->reset();
    }
    event.Stop();
    Follow(event);
  });
  On<PointerUp>([this, undecided](PointerUp& event) {
    const std::optional<Vec2> pressed = std::exchange(*undecided, std::nullopt);
    if (event.button == 0 && pressed && glm::distance(FromPanel(event.position), *pressed) < DragThreshold)
      Follow(event);
  });
}

float Slider::Accepted(float wanted) const {
  if (!std::isfinite(wanted)) throw ArgumentError("The value of a slider is not finite");
  return std::clamp(wanted, std::min(low, high), std::max(low, high));
}

void Slider::ShowValue(const float&) { PlaceHandle(); }

// At either end the handle stays inside the track, so that no scroll view cuts it off.
void Slider::PlaceHandle() {
  const float percent = high != low ? (Value() - low) / (high - low) * 100 : 0;
  fill->Set(style::Width, Percent(percent));
  handle->Set(style::Left, Percent(percent)).Set(style::Translate, {Percent(-percent), Percent(-50)});
}

void Slider::Follow(const PointerEvent& event) {
  const float width = handle->LayoutRect().width;
  const float share = (track->FromPanel(event.position).x - grip - width / 2) / (track->LayoutRect().width - width);
  if (std::isfinite(share)) SetValue(std::lerp(low, high, std::clamp(share, 0.0f, 1.0f)));
}

}  // namespace engine::ui
