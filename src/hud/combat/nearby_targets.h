#pragma once

#include <array>

#include "controls/targeting/nearby_target_selection.h"
#include "hud/combat/combat_context.h"

namespace orvessa {

class ToolkitGlyph;

// Up to four actors near the player, as a column of buttons above the thumb. One tap selects, two act.
class NearbyTargets {
 public:
  NearbyTargets(CombatContext& context, const Ref<Element>& combatBlock, std::function<void()> primaryAction);

  // Puts the column above the ring, with as many rows as there is room for.
  void Arrange();
  // The nearest living NPC of the list within arm's reach, or null.
  const WorldEntity* NearestInReach() const;
  // Whether a finger on `picked` may also turn the camera.
  bool PassesThrough(const Ref<Element>& picked) const { return displayCount > 0 && root->Contains(picked); }

 private:
  struct Slot {
    Ref<Element> button;
    Ref<ToolkitGlyph> glyph;
    Ref<Label> name;
    int id = 0, pressed = 0;  // actor shown now, and at the start of the press
    std::string sourceName;
    bool named = false;
    int lastTapId = 0;
    double lastTapAt = -INFINITY;
  };

  struct Column {
    int Rows() const;

    float left, top, bottom, width;
  };

  bool Available() const;
  void Refresh();
  void Fill(Slot& slot, const WorldEntity& actor);
  float RingTop() const;
  Column Constrained(float left, float width, float bottom) const;
  void RunPendingAction();
  void Activate(Slot& slot, int id);

  CombatContext& c;
  const std::function<void()> primaryAction;
  Ref<Element> block;
  HudElement root;
  NearbyTargetSelection selection;
  std::array<Slot, NearbyTargetSelection::MaximumTargets> slots;
  int filled = 0, displayCount = 0;
  bool turned = false;  // the finger that is down has turned the camera
};

}  // namespace orvessa
