/*
 * Builds the rows of the form over the form's own copy of the draft. An edit changes the copy,
 * then Changed() writes it back to the editor, marks the editor dirty and runs the refreshers,
 * which bring chips, fields and the summary in line with the copy. Rows register their refreshers
 * while they are built, so the constructor runs the whole list once at its end. Many callbacks
 * keep references into the copy, so the form must stay at its address while its controls live.
 */
#include "inventory/auto_hunt/auto_rule_form.h"

#include <set>

#include "inventory/auto_hunt/auto_hunt_skills.h"
#include "protocol/localization.h"
#include "runtime/numbers.h"
#include "windows/settings/settings_rows.h"
#include "windows/shared/stepper.h"

namespace orvessa {
namespace {

constexpr int AutoIntervals[] = {0, 3, 5, 10, 15, 20, 30, 60, 120, 300, 600};
// BoundDigits limits typing to 999999. StepsBetween is the gap, in steps, that is opened when
// "between" is chosen with bounds out of order.
constexpr int PercentStep = 5, StepsBetween = 4, MostStepsAtOnce = 1000, BoundDigits = 6;

}  // namespace

Ref<DropDown> AutomationSelect(ToolkitUI::Parent parent, std::string_view title, std::vector<std::string> choices,
                               int value, std::function<void(int)> change, std::string_view name) {
  const Ref<Element> row = ToolkitUI::Box(parent, "row af-row af-select-row");
  ToolkitUI::Text(row, title, "af-row-title");
  // Taken before the choices are moved away. The list must not be empty, since clamp needs an
  // upper limit of at least 0.
  const int last = int(choices.size()) - 1;
  const Ref<DropDown> select = row->Add<DropDown>(std::move(choices));
  select->SetName(name);
  select->AddClass("settings-select af-select");
  select->SetSilently(std::clamp(value, 0, last));
  select->OnChange([change = std::move(change)](int chosen, int) {
    // A negative index means no choice and is dropped, because callers use the index to look up a
    // value.
    if (chosen >= 0) change(chosen);
  });
  return select;
}

// The skill is kept beside the copy so that Changed() can tell whether the editor still shows the
// same rule.
AutoRuleForm::AutoRuleForm(const ClientState& client, AutoHuntRules& rules)
    : client(client), rules(rules), skill(rules.editor.skill), draft(*rules.editor.draft) {
  ToolkitUI::Text(this, L::T("Когда использовать"), "section af-section");
  // A skill without a preset gets the summary of a default draft.
  ToolkitUI::Text(
      this, L::T("Рекомендуется: ") + AutoRuleSummary(AutoFarmPresets::For(skill).value_or(Draft()), Wording::Line),
      "dim af-hint af-recommended");
  AutoConditionRow(L::T("HP цели"), {&Draft::target, "auto-rules-target"});
  AutoConditionRow(L::T("Моё HP"), {&Draft::hp, "auto-rules-hp", &WorldEntity::maxHp});
  AutoConditionRow(L::T("Моё MP"), {&Draft::mp, "auto-rules-mp", &WorldEntity::maxMp});
  if (rules.CanParty(skill)) {
    Segment(
        Row(L::T("Применять на")), "auto-rules-party", {L::T("Себя"), L::T("Группу")},
        [this] { return int(draft.party); }, [this](int chosen) { draft.party = chosen == 1; });
    // The condition row is built while the capture is initialized, before push_back itself runs,
    // so the refreshers of that row come ahead of this one. The row shows only while the group is
    // chosen.
    refreshers.push_back([this, row = AutoConditionRow(L::T("MP союзника"), {&Draft::ally, "auto-rules-ally"},
                                                       /*belowOnly=*/true)] { row->Show(draft.party); });
  }
  Segment(
      Row(L::T("Бой")), "auto-rules-combat", {L::T("Всегда"), L::T("В бою"), L::T("Вне боя")},
      [this] { return draft.combat; }, [this](int chosen) { draft.combat = chosen; });
  AutoIntervalRow();
  const Ref<Element> order = Row(L::T("Очерёдность"));
  // Chips count from 0 and priorities from 1, so the chip "3" has index 2 and stores priority 3.
  Segment(
      order, "auto-rules-priority", {"1", "2", "3", "4", "5"}, [this] { return draft.priority - 1; },
      [this](int chosen) { draft.priority = chosen + 1; });
  ToolkitUI::Text(order, L::T("1 — проверяется первым"), "dim af-row-hint");
  // The toggle does not go through AutoChip, so it has to call Changed() itself.
  const auto missingEffect = [this](bool on) {
    draft.missingEffect = on;
    Changed();
  };
  settings_rows::SettingsToggle(ToolkitUI::Box(this, "af-check"),
                                {L::T("Только если эффекта ещё нет"), "auto-rules-effect", draft.missingEffect,
                                 missingEffect, L::T("Для баффов и дебаффов: не накладывать повторно")});
  const Ref<Label> summary = ToolkitUI::Text(this, "", "af-summary");
  summary->SetName("auto-rules-summary");
  refreshers.push_back([this, summary] { summary->SetText(AutoRuleSummary(draft, Wording::Sentence)); });
  // The chips and the summary have no state until their refreshers have run once.
  for (const auto& refresh : refreshers) refresh();
}

void AutoRuleForm::Changed() {
  // If the editor has moved to another skill, this form is a leftover. Writing its copy back would
  // put one skill's conditions into the rule of another.
  if (rules.editor.skill != skill) return;
  rules.editor.draft = draft;
  rules.editor.dirty = true;
  for (const auto& refresh : refreshers) refresh();
}

// Gives 0 when there is no player yet or the gauge has only percent. Callers must treat 0 as
// unknown.
double AutoRuleForm::Maximum(const Gauge& gauge) const {
  const WorldEntity* player = client.stores.world.Player();
  return player && gauge.maximum ? player->*gauge.maximum : 0;
}

// The upper limit of a bound in its present unit. An unknown maximum gives 1 and not 0, so the
// range is never empty.
int AutoRuleForm::Largest(const Gauge& gauge) const {
  return (draft.*gauge.condition).units ? std::max(1, RoundTo<int>(Maximum(gauge))) : 100;
}

// Returns the step of the buttons; in points, about a twentieth of the gauge, in tens.
int AutoRuleForm::Step(const Gauge& gauge) const {
  // A maximum of 5000 gives 5000 / 200 = 25, so a step of 250. A maximum of 90 gives 0.45, which
  // rounds to 0, and the lower limit of 1 keeps the buttons working.
  return (draft.*gauge.condition).units ? std::max(1, 10 * RoundTo<int>(float(Largest(gauge)) / 200)) : PercentStep;
}

// Adds a row, and returns the box for its controls.
Ref<Element> AutoRuleForm::Row(std::string_view title) {
  const Ref<Element> row = ToolkitUI::Box(this, "row af-row");
  ToolkitUI::Text(row, title, "af-row-title");
  return ToolkitUI::Box(row, "row wrap af-row-controls");
}

// Runs the edit and then Changed(), so an edit passed here only has to alter the draft.
Ref<ui::Button> AutoRuleForm::AutoChip(ToolkitUI::Parent parent, std::string_view text, std::function<void()> edit,
                                       ButtonOptions options) {
  options.classes += " af-chip";
  return ToolkitUI::HudButton(
      parent, text,
      [this, edit = std::move(edit)] {
        edit();
        Changed();
      },
      options);
}

// Adds one chip for each title. A click passes the chip's index to `set`, and the chip whose index
// equals `get()` is marked. The names end in the index, as in "auto-rules-combat-1".
void AutoRuleForm::Segment(ToolkitUI::Parent parent, std::string_view name, const std::vector<std::string>& titles,
                           std::function<int()> get, std::function<void(int)> set) {
  const Ref<Element> segment = ToolkitUI::Box(parent, "row af-segment");
  for (int index = 0; index < std::ssize(titles); ++index) {
    const Ref<Element> chip =
        AutoChip(segment, titles[index], [set, index] { set(index); }, {.name = Concat(name, '-', index)});
    // The mark follows the draft and not the click, so a change made elsewhere shows too.
    refreshers.push_back([chip, get, index] { chip->ToggleClass("selected", get() == index); });
  }
}

Ref<Element> AutoRuleForm::AutoConditionRow(std::string_view title, Gauge gauge, bool belowOnly) {
  // The callbacks below keep this reference, which points into the form's draft and not to a local
  // copy.
  AutoFarmCondition& condition = draft.*gauge.condition;
  const Ref<Element> controls = Row(title);
  // The index of a chip is stored as the mode, so the titles must stay in the order of the mode
  // numbers. Leaving out the last two does not shift the first two.
  std::vector modes{L::T("Любое"), L::T("Ниже")};
  if (!belowOnly) modes.insert(modes.end(), {L::T("Выше"), L::T("Между")});
  Segment(
      controls, gauge.name, modes, [&condition] { return condition.mode; },
      [this, &condition, gauge](int mode) {
        condition.mode = mode;
        // Opens a range when the lower bound is not below the upper one. In percent, a = 50 and b
        // = 30 give b = 50 + 4 * 5 = 70, while a = 95 gives 115, cut to 100.
        if (mode == AutoFarmCondition::Between && condition.a >= condition.b)
          condition.b = std::min(Largest(gauge), AddSaturating(condition.a, StepsBetween * Step(gauge)));
      });
  const Ref<Element> values = ToolkitUI::Box(controls, "row af-values");
  AutoStepper(values, gauge, condition.a, gauge.name + "-a");
  const Ref<Element> dash = ToolkitUI::Text(values, "–", "af-dash"),
                     second = AutoStepper(values, gauge, condition.b, gauge.name + "-b");
  // One bound is enough for "below" and "above"; the dash and the second bound appear only for
  // "between".
  refreshers.push_back([&condition, values, dash, second] {
    values->Show(condition.mode != AutoFarmCondition::Any);
    for (const Ref<Element>& part : {dash, second}) part->Show(condition.mode == AutoFarmCondition::Between);
  });
  if (gauge.maximum) {
    const auto convert = [this, &condition, gauge] {
      // Conversion between percent and points needs the maximum, so the unit stays as it is while
      // that is unknown.
      if (Maximum(gauge) > 0) condition.ConvertUnits(Maximum(gauge));
    };
    const Ref<ui::Button> unit =
        AutoChip(values, "%", convert,
                 {.name = gauge.name + "-unit", .classes = "af-unit", .hint = L::T("Проценты или единицы")});
    refreshers.push_back([&condition, unit] { unit->SetText(condition.units ? L::T("ед.") : "%"); });
  } else {
    ToolkitUI::Text(values, "%", "dim af-unit-label");
  }
  // Row() returned the inner box. Its parent is the whole row, so a caller that hides the result
  // hides the title as well.
  return controls->Parent();
}

Ref<Element> AutoRuleForm::AutoStepper(ToolkitUI::Parent parent, const Gauge& gauge, std::int32_t& bound,
                                       std::string name) {
  const Ref<Element> row = ToolkitUI::Box(parent, "row commerce-stepper af-stepper");
  // Buttons and typing both end here. The value is limited as a 64-bit number before it is
  // narrowed, and the limit is worked out at each edit because the unit may have changed.
  const auto set = [this, gauge, &bound](std::int64_t value) {
    bound = std::int32_t(std::clamp<std::int64_t>(value, 0, Largest(gauge)));
    Changed();
  };
  const auto addButton = [&](std::string_view sign, std::string_view ending, std::string hint, int direction) {
    const auto step = [=, this, &bound](std::int64_t count) {
      // A focused field is skipped by its refresher, so it must lose the focus for the new number
      // to appear. It is looked up at the click because the first button is built before the
      // field.
      row->Find<TextField>()->Blur();
      set(bound + direction * Step(gauge) * std::min<std::int64_t>(count, MostStepsAtOnce));
    };
    StepButton(row, sign,
               {.name = Concat(name, ending),
                .classes = "commerce-step af-step",
                .hint = std::move(hint),
                .step = step,
                .current = [] { return 0; }});
  };
  addButton("−", "-less", L::T("Меньше"), -1);
  // Text that does not parse as a number leaves the bound unchanged.
  const auto typed = [set](const std::string& digits) {
    if (const std::optional<std::int64_t> value = ParseDigits<std::int64_t>(digits)) set(*value);
  };
  const Ref<TextField> field = ToolkitUI::NumericField(
      row, "", Concat(bound), typed, {.name = name, .classes = "commerce-amount af-number", .maxLength = BoundDigits});
  addButton("+", "-more", L::T("Больше"), 1);
  // Replaces what was typed with what was stored: 250 typed as a percentage is kept as 100, and
  // 100 appears on leaving the field.
  field->On<FocusOut>([field, &bound] { field->SetSilently(Concat(bound)); });
  refreshers.push_back([field, &bound] {
    // Rewriting the text during typing would disturb the user's input.
    if (!field->HasFocus()) field->SetSilently(Concat(bound));
  });
  return row;
}

void AutoRuleForm::AutoIntervalRow() {
  std::set<int> distinct(std::begin(AutoIntervals), std::end(AutoIntervals));
  // A draft may hold an interval that is not in the list. It is added in sorted place, 45 between
  // 30 and 60 for example, so the search below always finds it; a duplicate changes nothing.
  distinct.insert(draft.interval);
  const std::vector<int> values(distinct.begin(), distinct.end());
  std::vector<std::string> titles;
  for (const int seconds : values)
    titles.push_back(seconds == 0 ? L::T("по готовности (перезарядка)") : AutoIntervalText(seconds));
  const auto choose = [this, values](int chosen) {
    draft.interval = values[chosen];
    Changed();
  };
  AutomationSelect(this, L::T("Повтор"), std::move(titles),
                   int(std::ranges::find(values, draft.interval) - values.begin()), choose, "auto-rules-interval");
}

}  // namespace orvessa
