#include "windows/settings/settings_pages.h"

#include <algorithm>

#include "protocol/localization.h"

namespace orvessa {
namespace {

using enum SettingsSection;

struct Tab {
  SettingsSection section;
  const char *name, *title;
};
constexpr Tab SettingsOrder[] = {
    {Graphics, "graphics", L::N("Графика")},     {Display, "display", L::N("Цвет и свет")},
    {Power, "power", L::N("Батарея и нагрев")},  {Controls, "controls", L::N("Управление")},
    {Interface, "interface", L::N("Интерфейс")}, {Sound, "sound", L::N("Звук")},
    {Voice, "voice", L::N("Чат и голос")},       {Game, "game", L::N("Система")},
};

// What is about performance stands under the system's tab.
SettingsSection TabOf(SettingsSection section) { return section == Performance ? Game : section; }

}  // namespace

std::string SettingsPages::SettingsTitle(SettingsSection section) {
  return L::T(std::ranges::find(SettingsOrder, TabOf(section), &Tab::section)->title);
}

void SettingsPages::Key(ViewKey& key) const {
  key.Add(TabOf(section));
  for (const Page& page : pages) {
    if (page.key && TabOf(page.section) == TabOf(section)) page.key(key);
  }
}

void SettingsPages::BuildSettings(ToolkitUI::Parent body) {
  body->AddClass("settings-body");
  std::vector<Tab> shown;
  std::vector<std::string> titles;
  for (const Tab& tab : SettingsOrder) {
    if (std::ranges::none_of(pages, [&](const Page& page) { return TabOf(page.section) == tab.section; })) continue;
    shown.push_back(tab);
    titles.push_back(L::T(tab.title));
  }
  if (shown.empty()) return;
  const int active = int(std::ranges::find(shown, TabOf(section), &Tab::section) - shown.begin()) % int(shown.size());
  section = shown[active].section;

  const auto choose = [this, shown](int index) {
    section = shown[index].section;
    ToolkitUI::ForgetScrollPositions();
  };
  const Ref<TabBar> tabs = toolkit.Tabs(body, std::move(titles), active, choose, "settings-tabs-bar");
  for (int i = 0; i < std::ssize(shown); ++i) tabs->Header(i)->SetName(Concat("settings-tab-", shown[i].name));
  const Ref<Element> rows = ToolkitUI::Scroll(body, "settings-content");
  for (const Page& page : pages) {
    if (TabOf(page.section) == section) page.build(rows);
  }
}

}  // namespace orvessa
