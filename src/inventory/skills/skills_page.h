#pragma once

#include "inventory/panel/panel_page.h"
#include "windows/shared/cell_grid.h"

namespace orvessa {

// Returns the active or the passive skills, sorted by id.
std::vector<KnownSkill> SkillsOfKind(const InventorySkillsStore& bag, bool passive);
// Attaches the skill's card, which names the items that a cast uses up.
void AttachSkillCard(PanelSlot& slot, const Ref<Element>& target, const KnownSkill& skill, TipOptions options = {});

// Shows the skills that the character has learnt. A tap on a cell only shows the skill's card.
class SkillsPage final : public PanelPage {
 public:
  using PanelPage::PanelPage;

  // While this is empty, no skill has a button for enchanting.
  std::function<Task<>(const KnownSkill&)> openSkillEnchantment;

 private:
  void Open() override { grid.ResetScroll(); }
  void Reset() override { passive = false; }
  WindowFrame Frame() const override;
  void Key(ViewKey& key) const override { key.Add(passive, slot.Bag().SkillsRevision()); }
  void Build(const ToolkitWindow& window) override;

  void BuildCell(ToolkitUI::Parent row, const KnownSkill& skill);
  void BuildSkillTipActions(ToolkitUI::Parent footer, const KnownSkill& skill);

  CellGrid grid;
  bool passive = false;
};

}  // namespace orvessa
