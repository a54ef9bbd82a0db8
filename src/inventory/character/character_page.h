#pragma once

#include "inventory/panel/panel_page.h"

namespace orvessa {

// The figures of the own character. They are written into the labels that are there.
class CharacterPage final : public PanelPage {
 public:
  using PanelPage::PanelPage;

 private:
  WindowFrame Frame() const override;
  void Key(ViewKey&) const override {}
  void Build(const ToolkitWindow& window) override;
};

}  // namespace orvessa
