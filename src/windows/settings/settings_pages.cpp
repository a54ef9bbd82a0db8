/*
 * Shows the tabs of the settings window and builds the pages of the chosen section. The
 * SettingsOrder table drives it all: tab order, titles, element names and page builders. Choosing
 * a tab only stores the section; as Key includes the section, the view key then differs.
 * BuildSettings creates the tab bar first and then runs the section's builders into a scroll area.
 */
#include "windows/settings/settings_pages.h"

#include <algorithm>

#include "settings/sound/voice_chat_preferences.h"
#include "windows/settings/page_builders.h"

namespace orvessa {
namespace {

using enum SettingsSection;
using namespace settings_rows;

// A section has one or two pages; an unused second place is null and is skipped when building.
struct Tab {
  SettingsSection section;
  const char *name, *title;
  void (*pages[2])(SettingsContext&, ToolkitUI::Parent);
};
constexpr Tab SettingsOrder[] = {
    {Graphics, "graphics", L::N("Графика"), {BuildGraphicsSettings}},
    {SettingsSection::Display, "display", L::N("Цвет и свет"), {BuildDisplaySettings}},
    {SettingsSection::Power, "power", L::N("Батарея и нагрев"), {BuildPowerSettings}},
    {Controls, "controls", L::N("Управление"), {BuildControlSettings}},
    {Interface, "interface", L::N("Интерфейс"), {BuildInterfaceSettings}},
    {Sound, "sound", L::N("Звук"), {BuildSoundSettings}},
    {Voice, "voice", L::N("Чат и голос"), {BuildVoiceSettings, BuildChatSoundSettings}},
    {Game, "game", L::N("Система"), {BuildContentSettings, BuildPerformanceSettings}},
};

// A section without a tab belongs to the last one, the system's.
const Tab& TabOf(SettingsSection section) {
  // The search stops before the last entry, so a miss returns an iterator to that entry, which can
  // still be dereferenced. Performance, which has no tab, thus gives the Game entry.
  return *std::ranges::find(std::begin(SettingsOrder), std::end(SettingsOrder) - 1, section, &Tab::section);
}

}  // namespace

std::string SettingsPages::SettingsTitle(SettingsSection section) { return L::T(TabOf(section).title); }

void SettingsPages::Key(ViewKey& key) const {
  // Uses the tab's section, so Performance and Game produce the same key. Only the hooks of the
  // shown section are asked, and an empty hook adds nothing.
  const SettingsSection shown = TabOf(section).section;
  key.Add(shown);
  if (shown == Game && context.content.revision) key.Add(context.content.revision());
  if (shown == Voice && context.voice.view) {
    const VoiceSettingsView server = context.voice.view();
    key.Add(VoiceChatPreferences::enabled(), server.ready, server.transmit, server.listen, server.radius,
            server.volume);
  }
}

void SettingsPages::BuildSettings(ToolkitUI::Parent body) {
  body->AddClass("settings-body");
  const Tab& shown = TabOf(section);
  // Replaces a section without a tab by the one really shown.
  section = shown.section;

  std::vector<std::string> titles;
  for (const Tab& tab : SettingsOrder) titles.push_back(L::T(tab.title));
  const auto choose = [this](int index) {
    section = SettingsOrder[index].section;
    ToolkitUI::ForgetScrollPositions();
  };
  // The entry's distance from the start of the table is its tab index: Voice gives 6.
  const Ref<TabBar> tabs =
      context.toolkit.Tabs(body, std::move(titles), int(&shown - SettingsOrder), choose, "settings-tabs-bar");
  for (int i = 0; i < std::ssize(SettingsOrder); ++i)
    tabs->Header(i)->SetName(Concat("settings-tab-", SettingsOrder[i].name));

  const Ref<Element> rows = ToolkitUI::Scroll(body, "settings-content");
  for (const auto build : shown.pages) {
    if (build) build(context, rows);
  }
}

}  // namespace orvessa
