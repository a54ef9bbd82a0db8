#pragma once

#include <functional>
#include <string>
#include <vector>

#include "ui/toolkit/toolkit_ui.h"

// The rows that pages of settings and the server's forms consist of. A change is passed to its owner at once, without a
// rebuild unless stated otherwise. Texts are passed already translated.
namespace orvessa::settings_rows {

// Shows the owner's current value, without calling `changed`.
using Refresh = std::function<void()>;

struct ToggleRow {
  std::string title, name;
  bool value = false;
  std::function<void(bool)> changed;
  std::string description;
};

struct ChoiceRow {
  std::string title, name;  // only a drop-down shows the title and the hint
  std::vector<std::string> choices;
  std::function<int()> current;
  std::function<void(int)> changed;
  std::string hint;
};

struct SliderRow {
  std::string title, name;
  float minimum = 0, maximum = 1;
  std::function<float()> current;
  std::function<std::string(float)> format;
  std::function<void(float)> changed;
};

void SettingsHeading(ToolkitUI::Parent parent, std::string_view text);
void SettingsNote(ToolkitUI::Parent parent, std::string_view text);
// Adds a title above a hint, which may be empty. Both take no pointer.
Ref<Element> SettingsRowText(ToolkitUI::Parent row, std::string_view title, std::string_view hint);

// Toggles and sliders stand two in a line. The whole row can be pressed, unless the toggle is disabled.
Ref<Toggle> SettingsToggle(ToolkitUI::Parent parent, ToggleRow row);
// Adds rows of which one is ticked, named "name-0" and so on.
Refresh SettingsChoice(ToolkitUI::Parent parent, ChoiceRow row);
Refresh SettingsSelect(ToolkitUI::Parent parent, ChoiceRow row);
Ref<Slider> SettingsSlider(ToolkitUI::Parent parent, SliderRow row);
// Adds a slider that moves only by its handle. `created` may be empty.
Refresh DisplaySlider(ToolkitUI::Parent parent, SliderRow row, const std::function<void(Ref<Slider>)>& created = {});
void ThumbOnly(const Ref<Slider>& slider);
// These two request a rebuild when used.
Ref<TabBar> SettingsSegment(ToolkitUI& toolkit, ToolkitUI::Parent parent, ChoiceRow row);
Ref<ui::Button> SettingsAction(ToolkitUI& toolkit, ToolkitUI::Parent parent, std::string_view title,
                               ToolkitUI::Press action, ButtonOptions options = {});

// Formats a number as "+2", "0" or "−4".
std::string Signed(float value);
// Formats 0.85 as "85%".
std::string Percent(float value);

// Collects the refreshes of one page, so that a change in one row is shown in all. Copies share the list.
class PageSync {
 public:
  void Add(Refresh refresh) const { refreshes->push_back(std::move(refresh)); }
  void Add(const Ref<Toggle>& toggle, std::function<bool()> current) const {
    Add([toggle, current = std::move(current)] { toggle->SetSilently(current()); });
  }
  // Wraps a row's callback: applies the change, then calls every refresh.
  template <class F>
  auto After(F change) const {
    return [change = std::move(change), refreshes = refreshes](auto value) {
      change(value);
      for (const Refresh& refresh : *refreshes) refresh();
    };
  }

 private:
  std::shared_ptr<std::vector<Refresh>> refreshes = std::make_shared<std::vector<Refresh>>();
};

}  // namespace orvessa::settings_rows
