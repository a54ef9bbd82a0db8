/*
 * Shows a picture behind a fixed frame and turns drags, pinches and wheel steps into a new crop.
 * The crop belongs to the owner: a gesture reads it, changes the copy and passes it to `Apply`,
 * which clamps it, writes it back, lays out the parts and calls `changed`. The crop's centre is in
 * source pixels, while pointers are in view pixels, so movements go through `PixelsPerSource` and
 * `Unrotate`. `settled` follows the release of the last finger or a wheel step.
 */
#include "community/emblems/emblem_crop_view.h"

#include <algorithm>

namespace orvessa {
namespace {

constexpr float SmallestFrame = 4, SmallestPinch = 1;
constexpr std::size_t Fingers = 2;

// Negative sizes become 0, as a shade would get one if the frame reached past the content area.
void Place(const Ref<Element>& element, const Rect& area) {
  element->Set(style::Left, area.x).Set(style::Top, area.y);
  element->Set(style::Width, std::max(0.0f, area.width)).Set(style::Height, std::max(0.0f, area.height));
}

// The parts do not take the pointer, so presses on them reach the view, which has the handlers.
Ref<Element> AddPart(Element& parent, std::string_view classes) {
  const Ref<Element> part = parent.Add<Element>();
  part->AddClass(classes);
  part->SetPickable(false);
  part->Set(style::Position, ui::Position::Absolute);
  return part;
}

}  // namespace

EmblemCropView::EmblemCropView(Owner owner, const Ref<Texture>& texture, const EmblemFrame& shape)
    : owner(std::move(owner)), shape(shape), picture(Add<ui::Image>(Sprite{texture}, ui::Image::Fit::Stretch)) {
  AddClass("emblem-crop");
  SetName("emblem-crop");
  Set(style::Overflow, ui::Overflow::Hidden);
  picture->SetPickable(false);
  picture->Set(style::Position, ui::Position::Absolute);
  for (Ref<Element>& shade : shades) shade = AddPart(*this, "emblem-crop-shade");
  frame = AddPart(*this, "emblem-crop-frame");
  // The guides are children of the frame and placed in percent, so they follow its size without
  // help from `Arrange`.
  for (const float third : {100.0f / 3, 200.0f / 3}) {
    AddPart(*frame, "emblem-crop-guide")
        ->Set(style::Left, ui::Percent(third))
        .Set(style::Width, 1)
        .Set(style::Height, ui::Percent(100));
    AddPart(*frame, "emblem-crop-guide")
        ->Set(style::Top, ui::Percent(third))
        .Set(style::Height, 1)
        .Set(style::Width, ui::Percent(100));
  }

  // The layout depends on the content area, so it is worked out again whenever the size changes.
  On<GeometryChanged>([this] { Arrange(); });
  On<PointerDown>([this](PointerDown& event) { Down(event); });
  On<PointerMove>([this](PointerMove& event) { Move(event); });
  On<PointerUp>([this](PointerUp& event) {
    // A pointer that was not taken in `Down` is left to others.
    if (!pointers.contains(event.pointer)) return;
    End(event.pointer);
    event.Stop();
  });
  // A cancelled touch must leave `pointers` too, or it would keep counting as one of the two
  // fingers.
  On<PointerCancel>([this](PointerCancel& event) { End(event.pointer); });
  On<Wheel>([this](Wheel& event) { Turn(event); });
}

// Finds the largest frame that fits inside the margins. With units of 256×128 and a room of
// 340×220, `parts` is (1, 0.5) and `free` is (320, 400), so `side` is 320 and the frame 320×160.
// The negated comparison also rejects NaN.
std::optional<EmblemCropView::Geometry> EmblemCropView::Frame() const {
  const Rect room = ContentRect();
  const Vec2 parts = shape.Units() / 256.0f, free = (room.Size() - 2 * FrameMargin) / parts;
  const float side = std::min(free.x, free.y);
  if (!(side > SmallestFrame)) return {};
  const Vec2 size = parts * side, corner = room.Center() - size / 2.0f;
  return Geometry{{corner.x, corner.y, size.x, size.y}, side};
}

void EmblemCropView::Arrange() {
  const auto source = owner.source();
  const std::optional<Geometry> geometry = Frame();
  if (!source || !geometry) return;
  const EmblemCrop crop = owner.read();
  const Rect& hole = geometry->frame;
  const Vec2 size = PixelsPerSource(*geometry, crop.scale) * Vec2(source->width, source->height);
  // Offset from the crop's centre to the picture's centre, in view pixels before rotation. For a
  // 400×200 source, a crop centre of (100, 100) and 0.5 pixels per source pixel it is (50, 0). The
  // corner uses the unrotated size because the element turns about its own centre.
  const Vec2 fromCenter = (Vec2(0.5f) - crop.center / Vec2(source->width, source->height)) * size;
  const Vec2 corner = hole.Center() + EmblemCrop::Rotate(crop.turns, fromCenter) - size / 2.0f;
  Place(picture, {corner.x, corner.y, size.x, size.y});
  picture->Set(style::Rotate, float(crop.turns) * 90);

  const Rect room = ContentRect();
  Place(frame, hole);
  // The upper and lower shades take the full width, the side ones just the height of the frame, so
  // none overlap.
  Place(shades[0], {0, 0, room.MaxX(), hole.y});
  Place(shades[1], {0, hole.MaxY(), room.MaxX(), room.MaxY() - hole.MaxY()});
  Place(shades[2], {0, hole.y, hole.x, hole.height});
  Place(shades[3], {hole.MaxX(), hole.y, room.MaxX() - hole.MaxX(), hole.height});
}

// Callers must have checked the source, which is dereferenced here.
void EmblemCropView::Apply(const EmblemCrop& crop) {
  owner.write(owner.source()->Clamp(crop));
  Arrange();
  if (changed) changed();
}

void EmblemCropView::Down(PointerEvent& event) {
  // A third finger is ignored, but a pointer that is already known may be pressed again.
  if (!owner.source() || (!pointers.contains(event.pointer) && pointers.size() >= Fingers)) return;
  pointers[event.pointer] = FromPanel(event.position);
  CapturePointer(event.pointer);
  // The pinch is measured from where the second finger lands, so the picture does not jump at the
  // first move.
  if (pointers.size() == Fingers) TakeReference();
  event.Stop();
}

void EmblemCropView::TakeReference() {
  const Vec2 a = pointers.begin()->second, b = pointers.rbegin()->second;
  pinchMiddle = (a + b) / 2.0f;
  pinchDistance = glm::distance(a, b);
}

void EmblemCropView::Move(PointerEvent& event) {
  const auto pointer = pointers.find(event.pointer);
  const std::optional<Geometry> geometry = Frame();
  if (pointer == pointers.end() || !geometry || !owner.source()) return;
  // The stored position must be renewed before `Pinch`, which measures the fingers from
  // `pointers`.
  const Vec2 before = std::exchange(pointer->second, FromPanel(event.position));
  EmblemCrop crop = owner.read();
  if (pointers.size() == Fingers) {
    Pinch(*geometry, crop);
  } else {
    const float pixels = PixelsPerSource(*geometry, crop.scale);
    // The picture follows the finger, so the centre moves the other way: 30 pixels to the right at
    // 0.5 pixels per source pixel takes 60 from its x when the picture is not turned.
    crop.center -= EmblemCrop::Unrotate(crop.turns, pointer->second - before) / pixels;
    Apply(crop);
  }
  event.Stop();
}

// Keeps the point of the picture that was between the fingers there.
void EmblemCropView::Pinch(const Geometry& geometry, EmblemCrop crop) {
  const Vec2 oldMiddle = pinchMiddle;
  const float oldDistance = pinchDistance;
  TakeReference();
  // Fingers almost on one spot would give a huge ratio or a division by zero. Such a step just
  // renews the reference.
  if (oldDistance > SmallestPinch && pinchDistance > SmallestPinch) {
    const float before = PixelsPerSource(geometry, crop.scale);
    // The scale is clamped before the centre is corrected; otherwise the picture would slide when
    // the zoom has reached its limit. Fingers going from 100 to 200 apart turn a scale of 2 into
    // 1.
    crop.scale = owner.source()->Clamp({crop.center, crop.scale * oldDistance / pinchDistance, crop.turns}).scale;
    const float after = PixelsPerSource(geometry, crop.scale);
    const Vec2 center = geometry.frame.Center();
    // Resting 40 pixels right of the centre while the pixels per source pixel go from 0.5 to 1,
    // the middle adds 80 - 40 = 40 to the centre of an unturned picture.
    crop.center += EmblemCrop::Unrotate(crop.turns, oldMiddle - center) / before -
                   EmblemCrop::Unrotate(crop.turns, pinchMiddle - center) / after;
  }
  Apply(crop);
}

void EmblemCropView::End(int pointer) {
  // An unknown pointer erases nothing and so cannot report a release. After one of two fingers is
  // lifted, the other goes on dragging from its last position.
  if (pointers.erase(pointer) > 0 && pointers.empty() && settled) settled();
}

void EmblemCropView::Turn(Wheel& event) {
  const auto source = owner.source();
  const std::optional<Geometry> geometry = Frame();
  if (!source) return;
  if (geometry) {
    EmblemCrop crop = owner.read();
    const Vec2 point = EmblemCrop::Unrotate(crop.turns, FromPanel(event.position) - geometry->frame.Center());
    const float before = PixelsPerSource(*geometry, crop.scale);
    crop.scale =
        source->Clamp({crop.center, event.delta.y > 0 ? crop.scale / WheelStep : crop.scale * WheelStep}).scale;
    // Keeps the point under the cursor in place. At 56 pixels from the centre, going from 0.5 to
    // 0.56 pixels per source pixel adds 112 - 100 = 12.
    crop.center += point / before - point / PixelsPerSource(*geometry, crop.scale);
    Apply(crop);
  }
  if (settled) settled();
  event.Stop();
}

}  // namespace orvessa
