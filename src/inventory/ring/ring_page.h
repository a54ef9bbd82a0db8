#pragma once

#include "inventory/ring/combat_ring_buttons.h"
#include "windows/shared/cell_grid.h"

namespace orvessa {

class PanelActions;
class RingPreview;

// Page on which the player fills and arranges the ring. Every change is applied to the layout at once.
class RingPage final : public PanelPage {
 public:
  RingPage(PanelSlot& slot, CombatRingButtons& ring, PanelActions& actions)
      : PanelPage(slot), ring(ring), actions(actions) {}

 private:
  enum Category : int { Skills, Items, Actions, Macros };

  void Reset() override { ringProfileDraftFor.reset(); }
  WindowFrame Frame() const override;
  void Key(ViewKey& key) const override;
  void Build(const ToolkitWindow& window) override;

  std::vector<CombatRingSlot> RingChoices() const;
  void BuildPicker(ToolkitUI::Parent picker);
  void BuildChoice(ToolkitUI::Parent row, CombatRingSlot choice);
  void BuildRingProfiles(ToolkitUI::Parent parent, const CombatRingLayout& layout);
  void BuildRingEditing(ToolkitUI::Parent details, const CombatRingLayout& layout, const Ref<RingPreview>& preview);
  Ref<Element> RingAction(ToolkitUI::Parent row, std::string text, std::string description, std::string name,
                          ToolkitUI::Press action);
  // Returns a press handler that changes the layout, if there still is one.
  ToolkitUI::Press Edit(std::function<void(CombatRingLayout&)> change);

  CombatRingButtons& ring;
  PanelActions& actions;
  CellGrid grid;
  Category ringCategory = Skills;
  std::string ringProfileDraft;
  std::optional<int> ringProfileDraftFor;
};

}  // namespace orvessa
