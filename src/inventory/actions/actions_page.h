#pragma once

#include "inventory/actions/panel_actions.h"

namespace orvessa {

// The basic actions by their categories. A tap shows an action's card, from which it is performed or put on the bar.
class ActionsPage final : public PanelPage {
 public:
  ActionsPage(PanelSlot& slot, PanelActions& actions) : PanelPage(slot), actions(actions) {}

 private:
  enum Category : int { Basic, Party, Social, Servitor };

  WindowFrame Frame() const override;
  void Key(ViewKey& key) const override;
  void Build(const ToolkitWindow& window) override;

  bool InCategory(int id) const;
  void BuildCardFooter(ToolkitUI::Parent footer, int id);

  PanelActions& actions;
  Category category = Basic;
};

}  // namespace orvessa
