#pragma once

#include <optional>
#include <span>

#include "inventory/panel/panel_page.h"
#include "inventory/ring/combat_ring_layout.h"

namespace orvessa {

class Shortcuts;

// Settings of the HUD's layout for the ring.
struct RingSkin {
  std::vector<float> angles;  // degrees, from slot 1 on
  bool assignableAttack = true;
  float iconCenterAlpha = 1, iconRimAlpha = 1;
  float slotSize = 44, gap = 14;
};

// The buttons of the ring in the game: which are shown and where, their content, and the effect of a tap. The HUD and
// the ring's page place them.
class CombatRingButtons {
 public:
  static constexpr float OuterRingReach = 1.9f;
  struct Arc {
    float degrees, reach;  // counterclockwise from the right; factor of the radius
  };
  struct Geometry {
    float attack = 0, slot = 0, gap = 0;
  };

  CombatRingButtons(PanelSlot& slot, Shortcuts& shortcuts) : slot(slot), shortcuts(shortcuts) {}

  // Returns the layout of the player's character, which is loaded when needed. Null while there is none. Do not store
  // the pointer.
  CombatRingLayout* Ring();
  // Adds everything that the HUD's ring is built from, except the skin.
  void RingHudKey(ViewKey& key);

  std::span<const float> RingAngles() const { return skin ? std::span(skin->angles) : std::span<const float>(); }
  bool RingPrimaryAllowed() const { return !skin || skin->assignableAttack; }
  bool RingSlotVisible(int index);
  // `index` is a slot from 1 to 8.
  Arc RingAngle(int index) const;
  float RingScale(int index) { return Ring() ? ring->Scale(index) : 1; }
  Vec2 RingOffset(int index) { return Ring() ? ring->Offset(index) : Vec2(0); }
  // Both return 0 if there is no such slot.
  int FirstHiddenRingSlot();
  int FirstVisibleRingSlot();
  bool RingAssigned(int index) { return Ring() && RingSlotVisible(index) && !ring->Item(index).Empty(); }

  // Adds picture and count, and sets the class "unavailable" if necessary. Returns false, and adds nothing, for an
  // empty slot.
  bool ConfigureRingFace(ToolkitUI::Parent host, CombatRingSlot content);
  static void RingGlyph(ToolkitUI::Parent host, std::string_view kind);
  std::string RingSlotTitle(CombatRingSlot content) const;

  // Does nothing if the content is missing, not usable or not ready.
  void UseRingSlot(int index);
  Reuse RingReuse(int index);
  // Opens the ring's page with this slot chosen.
  void OpenCombatRing(int index);

  // Set by the HUD: `skin` with every new skin, RingHudGeometry after the ring was placed.
  std::optional<RingSkin> skin;
  Geometry RingHudGeometry;
  int ringSelected = 0;  // slot that is selected on the page

 private:
  // Returns a stack that is not worn, if there is one.
  const InventoryItem* RingItem(std::int32_t itemId) const;
  Ref<ui::Image> RingIcon(ToolkitUI::Parent host) const;
  bool Available(CombatRingSlot content) const;
  void BuildCount(ToolkitUI::Parent host, std::int32_t itemId) const;

  PanelSlot& slot;
  Shortcuts& shortcuts;
  std::optional<CombatRingLayout> ring;
  // Part of the key: the slots that can be used, and the revisions for which this was determined.
  unsigned availableSlots = 0;
  std::pair<std::int64_t, std::int64_t> availableAt{-1, -1};
};

}  // namespace orvessa
