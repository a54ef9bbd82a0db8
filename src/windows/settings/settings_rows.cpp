/*
 * Creates the rows from which the settings pages are made: toggles, choices, drop-downs, sliders,
 * segments and buttons. Row structures supply texts, a reader for the current value and a callback
 * for changes. User input raises a change event that calls the callback, while refreshes set
 * controls silently, so that updating the display does not write to the store again.
 * SettingsChoice, SettingsSelect and DisplaySlider return such a refresh for the caller to keep.
 */
#include "windows/settings/settings_rows.h"

#include "runtime/numbers.h"
#include "runtime/text_numbers.h"
#include "settings/sound/game_audio_settings.h"
#include "ui/toolkit/toolkit_check_mark.h"

namespace orvessa::settings_rows {
namespace {

// A click that ends farther than this from where it was pressed counts as a drag, not a tap.
constexpr float SettingsTapSlop = 14;

void IgnorePointer(const Ref<Element>& root) {
  for (const Ref<Element>& part : root->FindAll()) part->SetPickable(false);
}

// The toggle itself takes no pointer; its row does.
Ref<Toggle> AddToggle(ToolkitUI::Parent row, std::string_view name, bool value) {
  const Ref<Toggle> toggle = row->Add<Toggle>();
  toggle->SetName(name);
  toggle->AddClass("settings-toggle");
  toggle->SetSilently(value);
  ToolkitCheckMark::Attach(toggle);
  // Follows the check mark's attachment so that parts added by it are covered too.
  IgnorePointer(toggle);
  // Only a row with a name keeps a press across a rebuild.
  row->SetName(Concat(name, "-row"));
  return toggle;
}

// Makes the line at the chosen index the only ticked one. An index outside the group unticks them
// all. Each child must contain a toggle.
void Check(const Ref<Element>& group, int chosen) {
  for (int i = 0; i < group->Count(); ++i) {
    group->Child(i)->ToggleClass("selected", i == chosen);
    group->Child(i)->Find<Toggle>()->SetSilently(i == chosen);
  }
}

}  // namespace

void SettingsHeading(ToolkitUI::Parent parent, std::string_view text) {
  ToolkitUI::Text(parent, text, "section settings-group");
}

void SettingsNote(ToolkitUI::Parent parent, std::string_view text) { ToolkitUI::Text(parent, text, "settings-note"); }

Ref<Element> SettingsRowText(ToolkitUI::Parent row, std::string_view title, std::string_view hint) {
  const Ref<Element> box = ToolkitUI::Box(row, "settings-row-text");
  ToolkitUI::Text(box, title, "settings-row-title");
  if (!hint.empty()) ToolkitUI::Text(box, hint, "settings-row-hint");
  IgnorePointer(box);
  return box;
}

Ref<Toggle> SettingsToggle(ToolkitUI::Parent parent, ToggleRow row) {
  const Ref<Element> box = ToolkitUI::Box(ToolkitUI::PairSlot(parent), "settings-row settings-check-row");
  const Ref<Toggle> toggle = AddToggle(box, row.name, row.value);
  SettingsRowText(box, row.title, row.description);

  // Shared by the two handlers below, and kept alive by them after this function returns.
  const auto pressedAt = std::make_shared<std::optional<Vec2>>();
  box->On<PointerDown>([pressedAt](PointerDown& event) { *pressedAt = event.position; }, Phase::TrickleDown);
  box->On<Click>([toggle, pressedAt](Click& event) {
    // With a press at (100, 200) and a click at (100, 220), the distance of 20 exceeds 14 and the
    // toggle stays as it was. If no press was recorded, the click's own position is used, giving a
    // distance of 0.
    const bool dragged = glm::distance(event.position, pressedAt->value_or(event.position)) > SettingsTapSlop;
    // A click that targets the toggle itself is left to the toggle, as flipping it here as well
    // could undo the change. SetValue is not silent, so the handler below plays the sound and
    // reports the value.
    if (event.target != toggle && toggle->IsEnabledInTree() && !dragged) toggle->SetValue(!toggle->Value());
  });
  toggle->OnChange([changed = std::move(row.changed)](bool now, bool) {
    GameAudioSettings::Click();
    changed(now);
  });
  return toggle;
}

Refresh SettingsChoice(ToolkitUI::Parent parent, ChoiceRow row) {
  const Ref<Element> group = ToolkitUI::Box(parent, "settings-choice-group");
  group->SetName(row.name);
  for (int i = 0; i < std::ssize(row.choices); ++i) {
    const Ref<Element> line = ToolkitUI::Box(group, "settings-row settings-check-row settings-choice");
    const Ref<Toggle> toggle = AddToggle(line, Concat(row.name, '-', i), false);
    ToolkitUI::Ignored(ToolkitUI::Text(line, row.choices[i], "settings-row-title settings-choice-title"));
    line->On<Click>([toggle] {
      if (toggle->IsEnabledInTree()) toggle->SetValue(true);
    });
    toggle->OnChange([group, i, changed = row.changed](bool ticked, bool) {
      // Runs before the test on purpose: if the chosen toggle gets unticked, it is ticked again,
      // so a choice cannot be cleared. Only ticking is reported to the callback.
      Check(group, i);
      if (!ticked) return;
      GameAudioSettings::Click();
      changed(i);
    });
  }
  const Refresh refresh = [group, current = std::move(row.current)] { Check(group, current()); };
  refresh();
  return refresh;
}

Refresh SettingsSelect(ToolkitUI::Parent parent, ChoiceRow row) {
  const Ref<Element> line = ToolkitUI::Box(parent, "settings-select-row");
  ToolkitUI::Text(line, row.title, "settings-row-title settings-select-title");
  // Counted before the choices are moved into the drop-down, after which the vector's size can't
  // be relied on.
  const int last = int(row.choices.size()) - 1;
  const Ref<DropDown> field = line->Add<DropDown>(std::move(row.choices));
  field->SetName(row.name);
  field->AddClass("settings-select");
  ToolkitUI::FitDropdown(field);
  field->OnChange([changed = std::move(row.changed)](int now, int) {
    GameAudioSettings::Click();
    if (now >= 0) changed(now);
  });
  if (!row.hint.empty()) SettingsNote(parent, row.hint);
  const Refresh refresh = [field, last, current = std::move(row.current)] {
    // A stored value beyond the list shows the nearest choice: with four choices, 7 selects index
    // 3.
    field->SetSilently(Clamp(current(), 0, last));
  };
  refresh();
  return refresh;
}

Ref<Slider> SettingsSlider(ToolkitUI::Parent parent, SliderRow row) {
  return ToolkitUI::SliderBlock(ToolkitUI::PairSlot(parent), row.title, row.minimum, row.maximum, row.current(),
                                std::move(row.format), std::move(row.changed), row.name);
}

Refresh DisplaySlider(ToolkitUI::Parent parent, SliderRow row, const std::function<void(Ref<Slider>)>& created) {
  // The row is passed as a copy because its reader and format are needed again for the refresh
  // below.
  const Ref<Slider> slider = SettingsSlider(parent, row);
  ThumbOnly(slider);
  if (created) created(slider);
  return [slider, caption = slider->Parent()->Find<Label>(".slider-block-value"), current = row.current,
          format = row.format] {
    // A silent change raises no event that would update the caption, so the refresh formats the
    // text itself.
    slider->SetSilently(current());
    caption->SetText(format(current()));
  };
}

void ThumbOnly(const Ref<Slider>& slider) {
  slider->AddClass("slider-thumb-only");
  // The order matters: this also switches off the handle, which the next line makes pickable
  // again. Reversed, the slider could not be dragged. A touch on the track does not move the
  // value.
  IgnorePointer(slider);
  slider->Handle()->SetPickable(true);
}

Ref<TabBar> SettingsSegment(ToolkitUI& toolkit, ToolkitUI::Parent parent, ChoiceRow row) {
  const Ref<TabBar> tabs =
      toolkit.Tabs(parent, std::move(row.choices), row.current(), std::move(row.changed), "settings-segment");
  tabs->SetName(row.name);
  return tabs;
}

Ref<ui::Button> SettingsAction(ToolkitUI& toolkit, ToolkitUI::Parent parent, std::string_view title,
                               ToolkitUI::Press action, ButtonOptions options) {
  // The leading space keeps the class apart from those the caller has set.
  options.classes += " settings-action";
  return toolkit.Button(parent, title, std::move(action), options);
}

std::string Signed(float value) {
  // Rounding comes before the sign is chosen, so -0.4 gives "0" without a minus, and 12.6 gives
  // "+13". The wider type below lets abs take the lowest int, whose positive counterpart does not
  // fit an int.
  const int whole = TruncateTo<int>(RoundEven(value));
  return Concat(whole > 0 ? "+" : whole < 0 ? "−" : "", std::abs(std::int64_t(whole)));
}

// Expects a fraction, not a percentage: 0.126 becomes "13%".
std::string Percent(float value) { return Concat(TruncateTo<int>(RoundEven(value * 100)), '%'); }

}  // namespace orvessa::settings_rows
