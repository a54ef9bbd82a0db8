#pragma once

#include "inventory/panel/panel_page.h"

namespace orvessa {

// The figures of the own character, which are written into the labels that are there; and a hero's words.
class CharacterPage final : public PanelPage {
 public:
  using PanelPage::PanelPage;

 private:
  void Reset() override { heroWordsDraft = heroWordsStatus = ""; }
  WindowFrame Frame() const override;
  void Key(ViewKey&) const override {}
  void Build(const ToolkitWindow& window) override;

  bool IsHero() const { return slot.Player() && slot.Player()->hero; }
  void BuildHeroWords(ToolkitUI::Parent card);
  Task<> SaveHeroWords();

  std::string heroWordsDraft, heroWordsStatus;
};

}  // namespace orvessa
