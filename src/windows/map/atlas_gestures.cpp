/*
 * Turns pointer and wheel events into panning, scaling and selecting on the map. Press fills up to
 * two fingers, Move pans with one or hands over to Pinch with two, and Lift selects a point only
 * if the press never became a drag. `first` is empty only when no finger is down, and `dragged`
 * holds until the next press that starts without one.
 */
#include "windows/map/atlas_gestures.h"

#include "engine/ui/controls/button.h"
#include "ui/presses/presses.h"

namespace orvessa {
namespace {

constexpr double WheelStep = 1.15;

WorldMapPoint Of(Vec2 point) { return {point.x, point.y}; }

}  // namespace

AtlasGestures::AtlasGestures(WorldMiniMap& shown, Element& element) : map(shown), canvas(element) {
  SetWeight(canvas, Weight::Checked);
  canvas.On<PointerDown>([this](PointerDown& event) { Press(event); });
  canvas.On<PointerMove>([this](PointerMove& event) { Move(event); });
  canvas.On<PointerUp>([this](PointerUp& event) { Lift(event, true); });
  canvas.On<PointerCancel>([this](PointerCancel& event) { Lift(event, false); });
  canvas.On<Wheel>([this](Wheel& event) {
    if (OnOverlay(event.target)) return;
    // One step up scales by 1.15 and one step down by 1 / 1.15, so opposite steps cancel out.
    map.ScaleAtlas(std::pow(WheelStep, event.delta.y), Of(canvas.FromPanel(event.position)));
    event.Stop();
  });
}

bool AtlasGestures::OnOverlay(const Ref<Element>& target) const {
  return target && (target->Closest<ui::Button>() || target->Closest(".world-map-ui"));
}

void AtlasGestures::Press(PointerEvent& event) {
  // A third finger is ignored, as is another press of the pointer that is already down.
  if (event.button != 0 || OnOverlay(event.target) || second.pointer != None || event.pointer == first.pointer) return;
  // The second half of the double tap that has opened the map must not send the player anywhere.
  dragged = first.pointer != None || PressIsIgnored();
  start = canvas.FromPanel(event.position);
  (first.pointer != None ? second : first) = {event.pointer, start};
  canvas.CapturePointer(event.pointer);
  event.Stop();
}

void AtlasGestures::Move(PointerEvent& event) {
  if (event.pointer != first.pointer && event.pointer != second.pointer) return;
  event.Stop();
  const Vec2 to = canvas.FromPanel(event.position);
  if (second.pointer != None) return Pinch(event.pointer == first.pointer ? first : second, to);
  // Measured from the start of the press, so small moves add up: three of 3 in one direction make
  // 9, which exceeds 8. The pan then covers only the latest 3.
  dragged |= glm::distance(to, start) > TapSlack;
  const Vec2 from = std::exchange(first.at, to);
  if (dragged) map.PanAtlas(Of(to - from));
}

void AtlasGestures::Pinch(Finger& moving, Vec2 to) {
  // Middle and distance are taken before `moving` changes, as it refers to one of the two fingers.
  // If their distance grows from 100 to 150, the map scales by 1.5 and then follows the middle.
  const Vec2 middle = (first.at + second.at) / 2.0f;
  const float before = glm::distance(first.at, second.at);
  moving.at = to;
  const float now = glm::distance(first.at, second.at);
  if (before > TapSlack && now > TapSlack) map.ScaleAtlas(now / before, Of(middle));
  map.PanAtlas(Of((first.at + second.at) / 2.0f - middle));
}

// The remaining finger continues panning.
void AtlasGestures::Lift(PointerEvent& event, bool mayTap) {
  if (event.button != 0 || (event.pointer != first.pointer && event.pointer != second.pointer)) return;
  event.Stop();
  // The second finger moves up; if there was none, this empties `first`.
  if (event.pointer == first.pointer) first = second;
  second = {};
  // Setting `dragged` here keeps the finger that remains after a pinch from selecting a point when
  // it lifts.
  if (std::exchange(dragged, true) || !mayTap) return;
  map.SelectAtlasPoint(Of(canvas.FromPanel(event.position)));
  RestartReading(canvas);  // the map may move under the finger
}

}  // namespace orvessa
