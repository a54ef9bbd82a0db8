#pragma once

#include <optional>
#include <span>

#include "inventory/panel/panel_page.h"
#include "inventory/ring/combat_ring_layout.h"

namespace orvessa {

class Shortcuts;

// What the HUD's layout says about the ring.
struct RingSkin {
  std::vector<float> angles;  // degrees, from slot 1 on
  bool assignableAttack = true;
  float iconCenterAlpha = 1, iconRimAlpha = 1;
  float slotSize = 44, gap = 14;
};

// The buttons of the ring in play: which are shown and where, what they show, and what a tap does. The HUD and the
// ring's page place them.
class CombatRingButtons {
 public:
  static constexpr float OuterRingReach = 1.9f;
  struct Arc {
    float degrees, reach;  // counterclockwise from the right; a factor of the radius
  };
  struct Geometry {
    float attack = 0, slot = 0, gap = 0;
  };

  CombatRingButtons(PanelSlot& slot, Shortcuts& shortcuts) : slot(slot), shortcuts(shortcuts) {}

  // The layout of the own character, loaded at need. Null while there is none. Do not keep it.
  CombatRingLayout* Ring();
  // All that the HUD's ring is built from, except the skin.
  void RingHudKey(ViewKey& key);

  std::span<const float> RingAngles() const { return skin ? std::span(skin->angles) : std::span<const float>(); }
  bool RingPrimaryAllowed() const { return !skin || skin->assignableAttack; }
  bool RingSlotVisible(int index);
  // For the slots 1 to 8.
  Arc RingAngle(int index) const;
  float RingScale(int index) { return Ring() ? ring->Scale(index) : 1; }
  Vec2 RingOffset(int index) { return Ring() ? ring->Offset(index) : Vec2(0); }
  // Both give 0 when there is none.
  int FirstHiddenRingSlot();
  int FirstVisibleRingSlot();
  bool RingAssigned(int index) { return Ring() && RingSlotVisible(index) && !ring->Item(index).Empty(); }

  // Adds picture and count, and sets the class "unavailable". False, with nothing added, for an empty slot.
  bool ConfigureRingFace(ToolkitUI::Parent host, CombatRingSlot content);
  static void RingGlyph(ToolkitUI::Parent host, std::string_view kind);
  std::string RingSlotTitle(CombatRingSlot content) const;

  // Nothing for what is not there, not usable or not ready.
  void UseRingSlot(int index);
  Reuse RingReuse(int index);
  // Opens the ring's page with this slot chosen.
  void OpenCombatRing(int index);

  // The HUD sets both: the first with every skin, the second when it has placed the ring.
  std::optional<RingSkin> skin;
  Geometry RingHudGeometry;
  int ringSelected = 0;  // on the page

 private:
  // A stack that is not worn, if there is one.
  const InventoryItem* RingItem(std::int32_t itemId) const;
  Ref<ui::Image> RingIcon(ToolkitUI::Parent host) const;
  bool Available(CombatRingSlot content) const;
  void BuildCount(ToolkitUI::Parent host, std::int32_t itemId) const;

  PanelSlot& slot;
  Shortcuts& shortcuts;
  std::optional<CombatRingLayout> ring;
  // For the key: which slots can be used, and the revisions at which that was so.
  unsigned availableSlots = 0;
  std::pair<std::int64_t, std::int64_t> availableAt{-1, -1};
};

}  // namespace orvessa
