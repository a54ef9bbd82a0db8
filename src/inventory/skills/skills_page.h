#pragma once

#include "inventory/panel/panel_page.h"
#include "windows/shared/cell_grid.h"

namespace orvessa {

// The active or the passive ones, by id.
std::vector<KnownSkill> SkillsOfKind(const InventorySkillsState& bag, bool passive);
// Its card names what a cast uses up, if it does.
void AttachSkillCard(PanelSlot& slot, const Ref<Element>& target, const KnownSkill& skill, TipOptions options = {});

// What the character has learnt. A cell only shows its skill's card.
class SkillsPage final : public PanelPage {
 public:
  using PanelPage::PanelPage;

  // While it is empty, no skill offers to be enchanted.
  std::function<Task<>(const KnownSkill&)> OpenSkillEnchantment;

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
