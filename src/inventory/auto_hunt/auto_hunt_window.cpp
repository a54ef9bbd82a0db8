/*
 * Builds the main auto-hunt window and the toolbar button that opens it. The controls change the
 * options in hunt directly, and nothing reaches the server until a footer button calls
 * SendAutomationSettings(). Skills and profiles are only summed up here; their buttons lead to the
 * rules window. Key() covers what is read once per build, while the skill summary and the notice
 * have timers of their own.
 */
#include "inventory/auto_hunt/auto_hunt_window.h"

#include "engine/ui/subject.h"
#include "inventory/auto_hunt/auto_rule_form.h"
#include "protocol/localization.h"
#include "ui/menu/global_menu_bar.h"
#include "ui/toolkit/toolkit_glyph.h"
#include "windows/settings/settings_rows.h"

namespace orvessa {
namespace {

constexpr double ButtonRefreshSeconds = 0.25;

}  // namespace

// The rules are requested here as well, although this window does not edit them: SkillSummary()
// needs them to count the skills with conditions.
void AutoHuntWindow::OpenAutomation() {
  if (!CanRequestAutomation(slot.client)) return;
  hunt.windowOpen = true;
  hunt.notice.clear();
  rulesWindow.QueueAutoRuleReads();
}

void AutoHuntWindow::BuildAutomationToolbar(ToolkitUI::Parent toolbar) {
  const Ref<Element> button =
      GlobalMenuBar::AddButton(toolbar, "hud-auto-hunt", "auto-farm", L::T("Автофарм"), [this] { OpenAutomation(); });

  // The empty optional equals neither true nor false, so the first run always sets the icon and
  // the tooltip. Later runs stop early unless the state has flipped. Whether the button is enabled
  // is set before that check, since it can change while auto-hunt stays as it is.
  auto refresh = [this, button, shown = std::optional<bool>()]() mutable {
    button->SetEnabled(CanRequestAutomation(slot.client));
    const bool on = hunt.Active();
    if (std::exchange(shown, on) == on) return;
    button->Find<ToolkitGlyph>()->SetKind(on ? "auto-farm-active" : "auto-farm");
    button->ToggleClass("auto-farm-on", on);
    button->tooltip = on ? L::T("Автофарм включён · навыки и настройки") : L::T("Автофарм · навыки и настройки");
  };
  // Called before the lambda is copied into the timer, so the copy already knows which state is
  // shown.
  refresh();
  button->Every(ButtonRefreshSeconds, refresh);
}

// Shortcuts count because the button for the basic attack depends on them, both for being there
// and for having a free cell. The player's own choices in hunt.options are left out: the controls
// show them already, and a rebuild for each press would gain nothing.
void AutoHuntWindow::Key(ViewKey& key) const {
  key.Add(hunt.Server().Revision(), hunt.Editable(), slot.client.stores.inventorySkills.ShortcutsRevision());
}

void AutoHuntWindow::BuildAutomationWindow(ToolkitUI::Parent layer) {
  const ToolkitWindow window =
      BuildAutoFarmWindow(slot.toolkit, layer, L::T("Автофарм"), "auto-hunt-window", [this] { Close(); });
  window.shell->AddClass("af-main");
  // Missing settings are checked first; otherwise a state that the server has not reported yet
  // would be shown as on or off.
  const Ref<Label> status =
      ToolkitUI::Text(window.header,
                      !hunt.Server().HasSettings() ? L::T("Ожидаем состояние автоохоты от сервера")
                      : hunt.Active()              ? L::T("Сервер: автоохота включена")
                                                   : L::T("Сервер: автоохота выключена"),
                      "auto-hunt-status");
  status->SetName("auto-hunt-server-state");
  status->ToggleClass("on", hunt.Active());
  window.PutBeforeCross(status);
  const Ref<Element> body = ToolkitUI::Scroll(window.body, "auto-hunt-body af-main-body"),
                     columns = ToolkitUI::Box(body, "row af-columns");
  BuildHunting(ToolkitUI::Box(columns, "af-column"));
  BuildSearch(ToolkitUI::Box(columns, "af-column af-column-right"));
  BuildSkills(body);
  BuildProfiles(body);
  BuildFooter(window.footer);
}

void AutoHuntWindow::BuildHunting(ToolkitUI::Parent column) {
  ToolkitUI::Text(column, L::T("Охота"), "section af-section");
  // The handler keeps a reference to the option and writes to it long after this method has
  // returned. Pass only fields that outlive the controls, like those of hunt.options; a local
  // variable would leave it dangling.
  const auto check = [&](std::string title, std::string hint, std::string name, bool& option) {
    settings_rows::SettingsToggle(
        ToolkitUI::Box(column, "af-check"),
        {std::move(title), std::move(name), option, [&option](bool on) { option = on; }, std::move(hint)})
        ->SetEnabled(hunt.Editable());
  };
  check(L::T("Подбирать добычу"), L::T("Собирать выпавшие предметы после боя"), "auto-hunt-pickup",
        hunt.options.pickup);
  check(L::T("Ближний поиск"), L::T("Искать цели только рядом с персонажем"), "auto-hunt-short-range",
        hunt.options.shortRange);
  check(L::T("Не мешать чужой охоте"), L::T("Не трогать монстров, которых уже атакует другой игрок"),
        "auto-hunt-respectful", hunt.options.respectful);
}

void AutoHuntWindow::BuildSearch(ToolkitUI::Parent column) {
  ToolkitUI::Text(column, L::T("Поиск целей"), "section af-section");
  // The place in the list is stored as targetMode, so the order of the names is the numbering:
  // choosing the third one stores 2. A new name in the middle would shift the meaning of those
  // after it.
  AutomationSelect(
      column, L::T("Цели"), {L::T("Любая цель"), L::T("Монстры"), L::T("Персонажи"), "NPC", L::T("Контратака")},
      hunt.options.targetMode, [this](int mode) { hunt.options.targetMode = mode; }, "auto-hunt-target-mode")
      ->SetEnabled(hunt.Editable());
  // Radius() and SetRadius() work with places in AutoFarmRadii, not with distances. The names are
  // made from the same array in the same order, which keeps the two in step.
  std::vector<std::string> radii;
  for (const int radius : AutoHunt::AutoFarmRadii) radii.push_back(Concat(radius));
  AutomationSelect(
      column, L::T("Радиус поиска"), std::move(radii), hunt.Radius(), [this](int place) { hunt.SetRadius(place); },
      "auto-hunt-radius");
  AutomationSelect(
      column, L::T("Форма зоны"), {L::T("Круг"), L::T("Квадрат"), L::T("Прямоугольник")}, hunt.Shape(),
      [this](int place) { hunt.SetShape(place); }, "auto-hunt-shape");
}

// A skill whose rule has not arrived yet counts as used but not as conditional. With four
// automatic skills, of which one is unread, two have plain rules and one has a condition, the text
// says 4 and 1. The second number can therefore grow while the rules are being read.
std::string AutoHuntWindow::SkillSummary() const {
  int used = 0, conditional = 0;
  for (const auto& [id, skill] : *slot.client.stores.inventorySkills.Skills()) {
    if (skill.passive || !rules.IsAutoSkill(id)) continue;
    ++used;
    conditional += rules.Rule(id) && !rules.Rule(id)->IsPlain();
  }
  return used > 0 ? L::F("В автофарме навыков: {0}, с условиями: {1}", used, conditional)
                  : L::T("Ни один навык не включён в автофарм");
}

void AutoHuntWindow::BuildSkills(ToolkitUI::Parent body) {
  ToolkitUI::Text(body, L::T("Навыки"), "section af-section");
  const Ref<Element> row = ToolkitUI::Box(body, "row af-row af-action-row");
  const Ref<Label> summary = ToolkitUI::Text(row, SkillSummary(), "af-row-text grow");
  summary->SetName("auto-hunt-skill-summary");
  // Pages with rules do not change Key(), so the text has to be refreshed by a timer.
  summary->Every(AutoHuntRulesWindow::RefreshSeconds, [this, summary] { summary->SetText(SkillSummary()); });
  // Skill 0 leaves the selection of the rules window as it was.
  slot.toolkit.Button(row, L::T("Настроить навыки"),
                      [this] { rulesWindow.OpenAutoRules(0, AutoHuntRulesWindow::Conditions); },
                      {.name = "auto-hunt-skill-rules", .classes = "af-small"});
  // Once the attack is assigned there is nothing to offer. The change of shortcuts alters Key(),
  // and the next build leaves the button out.
  if (hunt.HasAutomaticBasicAttack()) return;
  // The test asks whether a free cell exists, not which one it is, so cell 0 counts as well. The
  // button is also disabled while hunt is sending.
  slot.toolkit.Request(row, L::T("Добавить обычную атаку"), [this] { return hunt.AssignAutomaticBasicAttack(); },
                       {.name = "auto-hunt-add-basic-attack",
                        .classes = "af-small af-inline",
                        .enabled = !hunt.Sending() && FreeAutoUseSlot(slot.client.stores.inventorySkills)});
}

void AutoHuntWindow::BuildProfiles(ToolkitUI::Parent body) {
  ToolkitUI::Text(body, L::T("Профили"), "section af-section");
  const Ref<Element> row = ToolkitUI::Box(body, "row af-row af-action-row");
  // The first call of AutoStore() creates the store from the data folder; later calls return the
  // same one. The count is read once per build.
  const std::size_t count = rules.AutoStore().profiles.size();
  ToolkitUI::Text(row,
                  count == 0 ? L::T("Сохраните настройки в профиль, чтобы перенести их на другого персонажа")
                             : L::F("Сохранено профилей: {0}. Их можно применить на любом персонаже", count),
                  "af-row-text grow");
  slot.toolkit.Button(row, L::T("Профили"), [this] { rulesWindow.OpenAutoRules(0, AutoHuntRulesWindow::Profiles); },
                      {.name = "auto-hunt-profiles", .classes = "af-small"});
}

void AutoHuntWindow::BuildFooter(ToolkitUI::Parent footer) {
  const Ref<Label> notice = ToolkitUI::Text(footer, hunt.notice, "dim grow af-status");
  // The notice can change without a change in Key(), so it is polled.
  notice->Every(AutoHuntRulesWindow::RefreshSeconds, [this, notice] { notice->SetText(hunt.notice); });
  // Passes on the current state, so saving the options neither starts nor stops the hunt.
  slot.toolkit.Button(footer, L::T("Сохранить настройки"), [this] { hunt.SendAutomationSettings(hunt.Active()); },
                      {.name = "auto-hunt-save", .enabled = hunt.Editable()});
  // The direction is fixed when the button is built, together with its label. If the state changes
  // just before a press, the button still does what it says: one labelled as stop never starts the
  // hunt.
  SetSubject(slot.toolkit.Button(footer, hunt.Active() ? L::T("Остановить") : L::T("Начать автоохоту"),
                                 [this, start = !hunt.Active()] { hunt.SendAutomationSettings(start); },
                                 {.name = "auto-hunt-toggle", .kind = ButtonKind::Primary, .enabled = hunt.Editable()}),
             hunt.Active() ? "stop" : "start");
}

}  // namespace orvessa
