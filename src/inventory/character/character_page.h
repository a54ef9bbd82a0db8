#pragma once

#include "inventory/panel/panel_page.h"

namespace orvessa {

// Shows the figures of the player's own character, updated in place. A hero can also write the words shown at the
// heroes' monument.
class CharacterPage final : public PanelPage {
 public:
  using PanelPage::PanelPage;

 private:
  void Reset() override;
  WindowFrame Frame() const override;
  void Key(ViewKey&) const override {}
  void Build(const ToolkitWindow& window) override;

  bool IsHero() const { return slot.Player() && slot.Player()->hero; }
  void BuildHeroWords(ToolkitUI::Parent card);
  Task<> SaveHeroWords();

  std::string heroWordsDraft, heroWordsStatus;
};

}  // namespace orvessa
