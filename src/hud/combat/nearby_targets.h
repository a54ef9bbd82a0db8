#pragma once

#include <array>

#include "controls/targeting/nearby_target_selection.h"
#include "hud/combat/combat_context.h"

namespace orvessa {

class ToolkitGlyph;

// Up to four actors near the player, as a column of buttons above the thumb. One tap chooses, two act.
class NearbyTargets {
 public:
  // The column stands on `actions`, at its outer side.
  NearbyTargets(CombatContext& context, ToolkitUI::Parent actions, std::function<void()> primaryAction);

  // The nearest living NPC of the list within arm's reach, or null.
  const WorldEntity* NearestInReach() const;
  // Whether a finger there may also turn the camera.
  bool PassesThrough(const Ref<Element>& picked) const { return displayCount > 0 && root->Contains(picked); }

 private:
  struct Slot {
    Ref<Element> button;
    Ref<ToolkitGlyph> glyph;
    Ref<Label> name;
    int id = 0;
    std::string sourceName;
    bool named = false;
    int lastTapId = 0;
    double lastTapAt = -INFINITY;
  };

  bool Available() const;
  void Refresh();
  void Fill(Slot& slot, const WorldEntity& actor);
  int SlotsThatFit() const;
  void RunPendingAction();
  void Activate(Slot& slot);

  CombatContext& c;
  const std::function<void()> primaryAction;
  HudElement root;
  NearbyTargetSelection selection;
  std::array<Slot, NearbyTargetSelection::MaximumTargets> slots;
  int displayCount = 0;
  bool turned = false;  // the finger that is down has turned the camera
  int pendingAction = 0;  // a double tap that came before the server had confirmed the choice
  double pendingUntil = 0;
};

}  // namespace orvessa
