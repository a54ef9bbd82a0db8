#pragma once

#include "protocol/localization.h"
#include "settings/stored.h"
#include "windows/settings/settings_context.h"
#include "windows/settings/settings_rows.h"

// The pages of the settings. They only show and set values: the stores limit, save and apply them.
namespace orvessa::settings_rows {

void BuildGraphicsSettings(SettingsContext& context, ToolkitUI::Parent page);
void BuildPowerSettings(SettingsContext& context, ToolkitUI::Parent page);
void BuildNameplateSettings(ToolkitUI::Parent page);
void BuildDisplaySettings(SettingsContext& context, ToolkitUI::Parent page);
void BuildControlSettings(SettingsContext& context, ToolkitUI::Parent page);
void BuildInterfaceSettings(SettingsContext& context, ToolkitUI::Parent page);
void BuildSoundSettings(SettingsContext& context, ToolkitUI::Parent page);
void BuildVoiceSettings(SettingsContext& context, ToolkitUI::Parent page);
void BuildChatSoundSettings(SettingsContext& context, ToolkitUI::Parent page);
void BuildContentSettings(SettingsContext& context, ToolkitUI::Parent page);
void BuildPerformanceSettings(SettingsContext& context, ToolkitUI::Parent page);

// Interval at which values that change by themselves are updated.
inline constexpr double RefreshSeconds = 0.5;

// Calls `refresh` now, and repeatedly while the element exists.
void KeepFresh(const Ref<Element>& element, const Refresh& refresh);

// Rows for settings that consist of a single stored preference.
void StoredToggle(ToolkitUI::Parent parent, std::string title, std::string name, const StoredFlag& flag,
                  std::string hint = {});
void StoredSlider(ToolkitUI::Parent parent, std::string title, std::string name, const StoredNumber& number,
                  std::function<std::string(float)> format = Percent);

// A page whose rows depend on each other: after any change each of them shows its store's value again.
class SyncedPage {
 public:
  explicit SyncedPage(ToolkitUI::Parent page) : page(page) {}

  void Toggle(std::string title, std::string name, bool (*current)(), void (*set)(bool), std::string hint) const {
    sync.Add(SettingsToggle(page, {std::move(title), std::move(name), current(), sync.After(set), std::move(hint)}),
             current);
  }
  void Select(ChoiceRow row) const { sync.Add(SettingsSelect(page, Synced(std::move(row)))); }
  // The choices are the members of the enumeration, in its order.
  template <class E>
  void Select(std::string title, std::string name, std::vector<std::string> choices, E (*current)(), void (*set)(E),
              std::string hint = {}) const {
    Select({std::move(title), std::move(name), std::move(choices), [current] { return int(current()); },
            [set](int index) { set(E(index)); }, std::move(hint)});
  }
  template <class Row>
  Row Synced(Row row) const {
    row.changed = sync.After(std::move(row.changed));
    return row;
  }

  const Ref<Element> page;
  const PageSync sync;
};

}  // namespace orvessa::settings_rows
