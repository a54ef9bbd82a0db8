/*
 * Ties stored preferences to settings rows: a row starts with the stored value, and its callback
 * writes changes back to the store. KeepFresh adds a repeating refresh for values that change by
 * themselves.
 */
#include "windows/settings/page_builders.h"

namespace orvessa::settings_rows {

void KeepFresh(const Ref<Element>& element, const Refresh& refresh) {
  refresh();
  element->Every(RefreshSeconds, refresh);
}

void StoredToggle(ToolkitUI::Parent parent, std::string title, std::string name, const StoredFlag& flag,
                  std::string hint) {
  // The flag is captured by copy, since the callback outlives the reference passed in.
  SettingsToggle(parent,
                 {std::move(title), std::move(name), flag(), [flag](bool on) { flag.Set(on); }, std::move(hint)});
}

void StoredSlider(ToolkitUI::Parent parent, std::string title, std::string name, const StoredNumber& number,
                  std::function<std::string(float)> format) {
  SettingsSlider(parent, {std::move(title), std::move(name), number.lowest, number.highest, number, std::move(format),
                          [number](float value) { number.Set(value); }});
}

}  // namespace orvessa::settings_rows
