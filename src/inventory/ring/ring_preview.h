#pragma once

#include "inventory/ring/combat_ring_buttons.h"

namespace orvessa {

// The ring as the HUD shows it, fitted into a box. A tap chooses a button; all but the attack button can be dragged.
class RingPreview final : public Element {
 public:
  // The ring must have a layout.
  explicit RingPreview(CombatRingButtons& ring);

  // Places a button where the layout has it.
  void Place(int index) { Place(index, ring.RingOffset(index)); }

 private:
  void Measure();
  void AddCell(int index);
  void BindRingPreviewDrag(int index);
  void Fit();
  void Place(int index, Vec2 offset);

  CombatRingButtons& ring;
  // In the HUD's units, from the middle of the attack button.
  float attack = 0, side = 0;
  std::array<Vec2, CombatRingLayout::Count> positions{};
  Vec2 least{0, 0}, most{0, 0};
  std::array<Ref<Element>, CombatRingLayout::Count> cells;
  float scale = 0;  // 0 until it has been fitted
  Vec2 shift{0, 0}, box{0, 0};
};

}  // namespace orvessa
