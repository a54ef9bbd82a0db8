/*
 * Draws a small copy of the ring and turns taps and drags on it into changes to the ring. The
 * constructor measures the ring in HUD units and then adds a cell for each visible slot. No cell
 * has a position until the first geometry change runs Fit, which derives the scale and shift that
 * Place uses. A drag runs the same conversion backwards, from screen distance to HUD units, and
 * writes to the layout at its end.
 */
#include "inventory/ring/ring_preview.h"

namespace orvessa {
namespace {

constexpr float DefaultAttackSize = 136, FitMargin = 8, MinimumFit = 0.05f, DragThreshold = 6;
constexpr double PulseSeconds = 0.65;

}  // namespace

RingPreview::RingPreview(CombatRingButtons& ring) : ring(ring) {
  AddClass("combat-ring-preview");
  Measure();
  for (int index = 0; index < CombatRingLayout::Count; ++index) {
    if (ring.RingSlotVisible(index)) AddCell(index);
  }
  On<GeometryChanged>([this] { Fit(); });
}

void RingPreview::Measure() {
  const CombatRingButtons::Geometry& placed = ring.RingHudGeometry;
  const RingSkin skin = ring.skin.value_or(RingSkin());
  attack = placed.attack > 0 ? placed.attack : DefaultAttackSize;
  side = placed.slot > 0 ? placed.slot : skin.slotSize;
  // The distance between centres is the gap plus both half sizes: an attack button of 136, a slot
  // of 60 and a gap of 10 give 10 + 68 + 30 = 108.
  const float radius = (placed.attack > 0 ? placed.gap : skin.gap) + attack / 2 + side / 2;
  most = Vec2(attack / 2);
  least = -most;
  for (int index = 1; index < CombatRingLayout::Count; ++index) {
    if (!ring.RingSlotVisible(index)) continue;
    const auto [degrees, reach] = ring.RingAngle(index);
    // The sine is negated because Top grows downwards: 90 degrees is straight above the attack
    // button.
    positions[index] = Vec2(std::cos(glm::radians(degrees)), -std::sin(glm::radians(degrees))) * radius * reach;
    const Vec2 half(side * ring.RingScale(index) / 2);
    least = glm::min(least, positions[index] - half);
    most = glm::max(most, positions[index] + half);
  }
}

void RingPreview::AddCell(int index) {
  const bool primary = index == CombatRingLayout::Primary;
  const Ref<Element> cell = cells[index] =
      ToolkitUI::HudButton(this, "", [this, index] { ring.ringSelected = index; },
                           {.name = Concat("combat-ring-preview-", index), .classes = "combat-ring-preview-slot"});
  cell->ToggleClass("combat-ring-primary", primary);
  // The marks are set only here, so a later selection shows once a new preview is built.
  if (index == ring.ringSelected) {
    cell->AddClass("selected");
    cell->Every(PulseSeconds, [cell] { cell->ToggleClass("pulse", !cell->HasClass("pulse")); }, PulseSeconds);
  }
  if (!ring.ConfigureRingFace(cell, ring.Ring()->Item(index))) {
    cell->AddClass("combat-ring-empty");
    CombatRingButtons::RingGlyph(cell, primary ? "attack" : "plus");
  }
  ToolkitUI::Ignored(ToolkitUI::Text(cell, primary ? "A" : Concat(index), "hud-ring-index"));
  if (!primary) BindRingPreviewDrag(index);
}

// The offset is stored only when the finger is lifted.
void RingPreview::BindRingPreviewDrag(int index) {
  struct Drag {
    std::optional<int> pointer;
    Vec2 start{0, 0};
    std::optional<Vec2> offset;  // set once the finger has moved further than for a tap
  };
  const auto drag = std::make_shared<Drag>();
  const Ref<Element>& cell = cells[index];
  cell->On<PointerDown>([drag](PointerDown& event) { *drag = {event.pointer, event.position, std::nullopt}; },
                        Phase::TrickleDown);
  cell->On<PointerMove>(
      [this, drag, index](PointerMove& event) {
        const Vec2 delta = event.position - drag->start;
        // The threshold applies only until an offset exists, so a started drag can also return
        // close to its origin.
        if (event.pointer != drag->pointer || (!drag->offset && glm::length(delta) < DragThreshold)) return;
        // The stored offset stays unchanged during the drag, so adding the whole distance from the
        // start does not accumulate. At a scale of 0.5, moving 10 units on screen shifts the
        // button by 20 HUD units.
        drag->offset = ring.RingOffset(index) + delta / std::max(scale, MinimumFit);
        Place(index, *drag->offset);
      },
      Phase::TrickleDown);
  cell->On<PointerUp>(
      [this, drag, index](PointerUp& event) {
        if (event.pointer != drag->pointer) return;
        if (const Drag ended = std::exchange(*drag, {}); ended.offset && ring.Ring())
          ring.Ring()->SetOffset(index, *ended.offset);
      },
      Phase::TrickleDown);
  cell->On<PointerCancel>([this, drag, index](PointerCancel& event) {
    if (event.pointer != drag->pointer) return;
    *drag = {};
    // Drops the unsaved offset by going back to the stored one.
    Place(index);
  });
}

void RingPreview::Fit() {
  const Rect room = ContentRect();
  if (!(room.width > 1 && room.height > 1)) return;
  box = {room.width, room.height};
  // A box of 208 by 108 and a ring of 400 by 200 give 200 / 400 and 100 / 200, so the scale is
  // 0.5.
  const Vec2 fitting = (box - FitMargin) / (most - least);
  scale = std::max(MinimumFit, std::min(fitting.x, fitting.y));
  shift = box / 2.f - (least + most) / 2.f * scale;
  for (int index = 0; index < CombatRingLayout::Count; ++index) Place(index);
}

void RingPreview::Place(int index, Vec2 offset) {
  if (!cells[index] || scale <= 0) return;
  const bool primary = index == CombatRingLayout::Primary;
  const float size = (primary ? attack : side) * ring.RingScale(index) * scale;
  const Vec2 middle = (positions[index] + (primary ? Vec2(0) : offset)) * scale + shift;
  // The measured bounds leave out the drag offsets, so a shifted button could lie outside the box
  // without this limit.
  const Vec2 corner = glm::max(Vec2(0), glm::min(middle - size / 2, box - size));
  cells[index]->Set(style::Left, corner.x).Set(style::Top, corner.y).Set(style::Width, size).Set(style::Height, size);
}

}  // namespace orvessa
