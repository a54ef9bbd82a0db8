#pragma once

#include "inventory/shortcuts/shortcuts.h"
#include "windows/shared/cell_grid.h"

namespace orvessa {

class CombatRingButtons;

// Page on which the player puts skills, actions, items and macros on the bar, and removes them.
class AssignmentPage final : public PanelPage {
 public:
  AssignmentPage(PanelSlot& slot, Shortcuts& shortcuts, PanelActions& actions, CombatRingButtons& ring)
      : PanelPage(slot), shortcuts(shortcuts), actions(actions), ring(ring) {}

  // Both open the page: Place to choose a cell for an object, ChooseFor to choose an object for a cell.
  void Place(ShortcutKind kind, std::int32_t id);
  void ChooseFor(int index);

 private:
  enum Source : int { Skills, Actions, Items, Macros };
  struct Choice {
    ShortcutKind kind;
    std::int32_t id;
  };

  void Open() override { waiting.reset(); }
  WindowFrame Frame() const override;
  void Key(ViewKey& key) const override;
  void Build(const ToolkitWindow& window) override;

  void KeepSlotOnPage();
  void BuildPages(ToolkitUI::Parent parent);
  void BuildSkills(ToolkitUI::Parent parent);
  void BuildActions(ToolkitUI::Parent parent);
  void BuildMacros(ToolkitUI::Parent parent);
  void BuildItems(ToolkitUI::Parent parent);
  void Offer(const Ref<Element>& entry, std::string_view name, bool usable, Choice choice);
  void AssignShortcut(Choice choice);

  Shortcuts& shortcuts;
  PanelActions& actions;
  CombatRingButtons& ring;
  CellGrid grid;
  Source source = Skills;
  int assignSlot = -1;
  std::optional<Choice> waiting;
};

}  // namespace orvessa
