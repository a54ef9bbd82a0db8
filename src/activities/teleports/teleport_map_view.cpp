/*
 * Shows the map picture with pins on it and turns pointer input into camera moves or a chosen pin.
 * The camera lives in a state object held by reference, which must outlive the view and keeps the
 * position when the view is built anew. Dragging and zooming change the camera and then call
 * Place(), which moves the picture, the pins and the player mark together. At most two fingers are
 * tracked: one drags, and a second starts a pinch.
 */
#include "activities/teleports/teleport_map_view.h"

#include <algorithm>

#include "data/tables/teleport_catalog.h"
#include "runtime/text_numbers.h"
#include "ui/presses/presses.h"
#include "ui/toolkit/toolkit_ui.h"

namespace orvessa {
namespace {

constexpr float TownSize = 12, ZoneSize = 9, PlayerSize = 8;
constexpr double PictureSeconds = 0.1, FollowSeconds = 1;

WorldMapPoint Of(Vec2 point) { return {point.x, point.y}; }

// Styles take the top left corner, so a pin of size 12 with its middle at 50 starts at 44.
void PutAt(const Ref<Element>& element, WorldMapPoint middle, float size) {
  element->Set(style::Left, float(middle.x) - size / 2).Set(style::Top, float(middle.y) - size / 2);
}

bool OnButton(const PointerEvent& event) { return event.target && event.target->Closest<ui::Button>(); }

}  // namespace

TeleportMapView::TeleportMapView(TeleportMapState& shown, std::vector<TeleportPin> places, Owner its)
    : state(shown), owner(std::move(its)), image(Add<ui::Image>(Sprite{}, ui::Image::Fit::Stretch)) {
  SetName("teleport-map");
  AddClass("teleport-map");
  // The image was added by the initializer list, before any pin, so the pins lie above it.
  ToolkitUI::Ignored(image)->AddClass("teleport-map-image");
  // The selected destination is on top.
  std::ranges::stable_sort(places, {}, &TeleportPin::selected);
  for (const TeleportPin& pin : places) AddPin(pin);
  // The mark is created only if the player's position is known now; a view built without it stays
  // without it.
  if (owner.player()) {
    playerMark = ToolkitUI::Ignored(ToolkitUI::Box(Ref<Element>(*this), "teleport-pin-player"));
    playerMark->SetName("teleport-pin-player");
    // The player walks without causing any event here, so the positions are refreshed by a timer.
    Every(FollowSeconds, [this] { Place(); });
  }
  AddZoomButtons();

  SetWeight(*this, Weight::Checked);
  // The frame has no usable size until it is laid out, so the first real placement comes from this
  // event.
  On<GeometryChanged>([this] { Place(); });
  On<PointerDown>([this](PointerDown& event) { Press(event); });
  On<PointerMove>([this](PointerMove& event) { Move(event); });
  On<PointerUp>([this](PointerUp& event) { Lift(event, true); });
  On<PointerCancel>([this](PointerCancel& event) { Lift(event, false); });
  On<Wheel>([this](Wheel& event) {
    if (event.delta.y != 0)
      ZoomTo(state.camera.Zoom() * (event.delta.y > 0 ? ZoomStep : 1 / ZoomStep), FromPanel(event.position));
    event.Stop();
  });
  ShowPicture();
  Every(PictureSeconds, [this] { ShowPicture(); });
}

void TeleportMapView::ShowPicture() {
  // The picture may arrive after the view is built, so the timer keeps asking; once the image has
  // it, each further call ends here.
  if (!state.picture || image->HasPicture()) return;
  image->SetSprite({state.picture->Get()});
  image->SetName("teleport-map-picture");
}

void TeleportMapView::AddPin(const TeleportPin& pin) {
  if (!pin.place->HasPoint()) return;
  const Ref<Element> element = ToolkitUI::Box(Ref<Element>(*this), "teleport-pin");
  element->AddClass(pin.town ? "town" : "zone");
  element->ToggleClass("selected", pin.selected);
  element->SetName(Concat("teleport-pin-", pin.place->id));
  element->tooltip = pin.place->name;
  // The map point is computed once, since only its projection changes with the camera.
  pins.push_back({pin, WorldMapProjection::ToMap({double(pin.place->x), double(pin.place->y)}),
                  pin.town ? TownSize : ZoneSize, element});
}

void TeleportMapView::AddZoomButtons() {
  const Ref<Element> bar = ToolkitUI::Box(Ref<Element>(*this), "teleport-map-zoom");
  bar->SetName("teleport-map-zoom");
  const auto add = [&](std::string_view sign, std::string name, double factor) {
    ToolkitUI::HudButton(
        bar, sign,
        [this, factor] { ZoomTo(state.camera.Zoom() * factor, {LayoutRect().width / 2, LayoutRect().height / 2}); },
        {.name = std::move(name), .classes = "teleport-map-zoom-button"})
        ->SetFocusable(false);
  };
  add("+", "teleport-map-zoom-in", ZoomStep);
  add("−", "teleport-map-zoom-out", 1 / ZoomStep);
}

void TeleportMapView::Place() {
  const Rect frame = ContentRect();
  // Written as negations so that a NaN size, for which every comparison is false, is rejected too.
  if (!(frame.width > 1) || !(frame.height > 1)) return;
  TeleportMapCamera& camera = state.camera;
  camera.Resize(frame.width, frame.height);
  // The picture's corner is map point 0, 0, so projecting it and scaling the whole map keeps
  // picture and pins aligned.
  const WorldMapPoint corner = camera.Project({0, 0});
  image->Set(style::Left, corner.x).Set(style::Top, corner.y);
  image->Set(style::Width, float(WorldMapProjection::Width * camera.Scale()));
  image->Set(style::Height, float(WorldMapProjection::Height * camera.Scale()));
  for (const PlacedPin& each : pins) PutAt(each.element, camera.Project(each.point), each.size);
  if (const auto player = owner.player(); playerMark && player) PutAt(playerMark, camera.Project(*player), PlayerSize);
}

void TeleportMapView::ZoomTo(double zoom, Vec2 focus) {
  state.camera.ZoomTo(zoom, Of(focus));
  Place();
}

// ---- Fingers

void TeleportMapView::BeginDrag() {
  dragStart = first.at;
  dragCenter = state.camera.Center();
}

void TeleportMapView::Press(PointerEvent& event) {
  // Left to others are secondary buttons, presses on the zoom buttons, a camera that is not ready,
  // and a third finger.
  if (event.button != 0 || OnButton(event) || !state.camera.Ready() || second.pointer != None) return;
  const Finger finger{event.pointer, FromPanel(event.position)};
  CapturePointer(event.pointer);
  event.Stop();
  // A second finger counts as a drag from the start, so lifting the fingers after a pinch never
  // chooses a pin.
  dragged = first.pointer != None;
  (dragged ? second : first) = finger;
  if (!dragged) return BeginDrag();
  // The lower bound of 1 prevents a division by zero in Move() when both fingers are at one point.
  pinchDistance = std::max(1.0f, glm::distance(first.at, second.at));
  pinchZoom = state.camera.Zoom();
}

void TeleportMapView::Move(PointerEvent& event) {
  if (event.pointer != first.pointer && event.pointer != second.pointer) return;
  event.Stop();
  (event.pointer == first.pointer ? first : second).at = FromPanel(event.position);
  // The zoom is measured from the start of the pinch, so errors do not add up: a distance going
  // from 100 to 150 turns zoom 2 into 3. The middle between the fingers is the focus.
  if (second.pointer != None)
    return ZoomTo(pinchZoom * glm::distance(first.at, second.at) / pinchDistance, (first.at + second.at) / 2.0f);
  // Once set, this stays set even if the finger returns to its start, so a drag that ends there is
  // no tap.
  dragged |= glm::distance(first.at, dragStart) >= DragThreshold;
  if (!dragged) return;
  state.camera.Drag(dragCenter, Of(first.at - dragStart));
  Place();
}

// The remaining finger continues to drag.
void TeleportMapView::Lift(PointerEvent& event, bool mayTap) {
  if (event.button != 0 || (event.pointer != first.pointer && event.pointer != second.pointer)) return;
  event.Stop();
  const Vec2 at = FromPanel(event.position);
  // The second finger moves into the first place, so `first` is empty only when no finger is left.
  // BeginDrag() then takes a new start, without which the map would jump to the other finger.
  if (event.pointer == first.pointer) first = second;
  second = {};
  if (first.pointer != None) return BeginDrag();
  if (!dragged && mayTap) Tap(at);
}

void TeleportMapView::Tap(Vec2 at) {
  const auto distance = [&](const PlacedPin& each) {
    const WorldMapPoint point = state.camera.Project(each.point);
    return std::hypot(point.x - at.x, point.y - at.y);
  };
  // Without pins this is the end iterator, which the next line checks before it is dereferenced.
  const auto nearest = std::ranges::min_element(pins, {}, distance);
  // A tap up to 22 units away still chooses a pin, but it is a hit only within half the pin's
  // size, which is 6 for a town. The callback gets a copy, which stays valid if the call leads to
  // `pins` being destroyed.
  if (nearest != pins.end() && distance(*nearest) <= PickRadius)
    owner.chosen(TeleportPin(nearest->pin), distance(*nearest) <= nearest->size / 2);
}

}  // namespace orvessa
