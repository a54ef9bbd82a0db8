#pragma once

#include <vector>

#include "hud/combat/combat_context.h"

namespace orvessa {

class CombatRingButtons;

// The round slots about the action button, the face of that button's own slot, and the chips of the ring's profiles.
class CombatRing {
 public:
  CombatRing(CombatContext& context, const Ref<Element>& block, const Ref<Element>& primary);

  // Null while the action button has no slot assigned.
  Ref<Element> PrimaryFace() const { return primaryFace; }
  void PlaceRingProfiles() const;
  void OpenCombatRingWindow(int index);

 private:
  struct Slot {
    int index;
    Ref<Element> button;
  };

  void BuildCombatRingPrimary();
  void BuildSlot(int index);
  void BindRingCooldown(const Ref<Element>& shade, const Ref<Label>& text, int index);
  void BuildRingProfileBar();
  void PlaceCombatRing() const;

  CombatContext& c;
  CombatRingButtons& ring;
  Ref<Element> block, primary, primaryFace;
  std::vector<Slot> slots;
  HudElement profiles;
};

}  // namespace orvessa
