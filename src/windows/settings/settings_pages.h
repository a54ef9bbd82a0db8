#pragma once

#include <vector>

#include "ui/toolkit/toolkit_ui.h"
#include "windows/shared/view_key.h"

namespace orvessa {

enum class SettingsSection { Graphics, Controls, Interface, Game, Performance, Sound, Voice, Display, Power };

// The body of the settings window: the tabs of the sections, and the pages of the chosen one.
class SettingsPages {
 public:
  struct Page {
    SettingsSection section;
    std::function<void(ToolkitUI::Parent rows)> build;
    std::function<void(ViewKey&)> key{};  // without it, only its buttons and segments have it rebuilt
  };

  explicit SettingsPages(ToolkitUI& toolkit) : toolkit(toolkit) {}

  // A section shows its pages in the order in which they were added. One without pages has no tab.
  void Add(Page page) { pages.push_back(std::move(page)); }
  bool Empty() const { return pages.empty(); }

  void Key(ViewKey& key) const;
  void BuildSettings(ToolkitUI::Parent body);
  static std::string SettingsTitle(SettingsSection section);

  SettingsSection section = SettingsSection::Graphics;

 private:
  ToolkitUI& toolkit;
  std::vector<Page> pages;
};

}  // namespace orvessa
