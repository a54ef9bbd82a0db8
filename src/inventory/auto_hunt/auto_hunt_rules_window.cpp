/*
 * Draws the window where the player picks a skill and sets its auto-hunt conditions, with the
 * profiles on a second tab. The draft, the queue and all talk with the server stay in
 * AutoHuntRules; handlers here only change a field or queue a job, and none waits for an answer.
 * Key() gathers the state on which the layout depends, and a change in it leads to a new build.
 * Smaller changes, such as the status line, badges and button states, are picked up by the timers
 * that Follow() sets on the elements.
 */
#include "inventory/auto_hunt/auto_hunt_rules_window.h"

#include "engine/engine.h"
#include "engine/ui/panels.h"
#include "inventory/auto_hunt/auto_rule_form.h"
#include "protocol/localization.h"
#include "windows/settings/settings_rows.h"
#include "windows/shared/item_views.h"

namespace orvessa {
namespace {

// The first call is made at once, so the element never shows a blank state until the timer fires.
// The same object then moves into the timer, so whatever a mutable lambda remembered in the first
// call is still there in the next.
void Follow(const Ref<Element>& element, std::function<void()> refresh) {
  refresh();
  element->Every(AutoHuntRulesWindow::RefreshSeconds, std::move(refresh));
}

}  // namespace

// The name also yields the one of the close button: "auto-rules-window" gives
// "auto-rules-window-close".
ToolkitWindow BuildAutoFarmWindow(ToolkitUI& toolkit, ToolkitUI::Parent layer, std::string_view title,
                                  std::string_view name, ToolkitUI::Press close) {
  const ToolkitWindow window = toolkit.Window(layer, title, std::move(close));
  window.shell->SetName(name);
  window.shell->AddClass("af-window");
  window.shell->AddSheet(Engine::Current().panels.LoadSheet("MobileInterface/AutoFarm"));
  window.cross->SetName(Concat(name, "-close"));
  return window;
}

// The scope is checked before the skill is selected, because a change of character or class
// forgets everything, the selection included. With skill 0 the earlier selection stays.
void AutoHuntRulesWindow::OpenAutoRules(std::int32_t skill, Tab wanted) {
  if (!CanRequestAutomation(slot.client)) return;
  rules.EnsureAutoRuleScope();
  open = true;
  if (skill > 0) {
    rules.SelectAutoRuleSkill(skill);
    // A skill outside auto-hunt would have no row in the filtered list, so the filter is opened
    // for it. The |= never narrows a list that the player has already widened.
    showAll |= !rules.IsAutoSkill(skill);
  }
  ShowTab(wanted);
  QueueAutoRuleReads();
}

// The notice and a pending profile question belong to what was on screen before, so they go with
// it. OpenAutoRules() passes through here too, which means that a reopened window starts without
// an old notice.
void AutoHuntRulesWindow::ShowTab(Tab next) {
  tab = next;
  rules.notice.clear();
  profiles.DropQuestion();
}

// The selected skill survives DropEdits(), so opening the window again with skill 0 returns to it.
// Jobs that are already queued are not withdrawn here.
void AutoHuntRulesWindow::Close() {
  open = false;
  rules.DropEdits();
}

// The skill in the editor goes to the front, so that its form can appear before the summaries of
// the list are filled. The others follow in the order in which the list shows them.
void AutoHuntRulesWindow::QueueAutoRuleReads() {
  rules.QueueAutoRuleRead(rules.editor.skill, /*first=*/true);
  for (const AutoSkill& candidate : AutoSkillCandidates(Bag(), rules, slot.items.labels))
    rules.QueueAutoRuleRead(candidate.skill.id);
}

// The stamp of the draft changes only while there are no edits, so nothing is rebuilt while the player is editing. The
// end of a write is part of the key, too: a write that the server ignores drops the edits, but leaves the stamp as it
// was.
void AutoHuntRulesWindow::Key(ViewKey& key) {
  // Must come before the key is put together: it may replace the draft and its stamp, and the key
  // has to describe the new ones.
  rules.SyncAutoEditDraft();
  key.Add(tab, showAll, Bag().SkillsRevision(), rules.AutoRuleClass(), CanRequestAutomation(slot.client));
  // The editor counts only on its own tab, so a page that arrives while the profiles are shown
  // does not rebuild them.
  if (tab == Conditions)
    key.Add(rules.editor.skill, rules.editor.draft.has_value(), rules.editor.stamp,
            rules.Unsupported(rules.editor.skill), rules.Saving() == rules.editor.skill);
}

// The first state that applies wins: a save, then other queued work, then unsaved edits, then the
// notice. The number includes the job in progress, so three waiting jobs and a running one give 4.
// A notice is therefore seen only once the queue is empty.
std::string AutoHuntRulesWindow::AutoRulesStatus() const {
  if (rules.Saving()) return L::T("Сохраняем условия на сервере");
  if (rules.AutoRulePending() > 0) return L::F("Обмен с сервером: в очереди {0}", rules.AutoRulePending());
  return tab == Conditions && rules.editor.dirty ? L::T("Есть несохранённые изменения") : rules.notice;
}

void AutoHuntRulesWindow::BuildAutoRulesWindow(ToolkitUI::Parent layer) {
  const ToolkitWindow window =
      BuildAutoFarmWindow(slot.toolkit, layer, L::T("Навыки автофарма"), "auto-rules-window", [this] { Close(); });
  window.shell->AddClass("af-rules");
  // The tab bar works with places, which are cast to Tab, so the titles must stand in the order of
  // the enum: 0 is Conditions, 1 is Profiles.
  const Ref<TabBar> tabs = slot.toolkit.Tabs(
      window.header, {L::T("Условия навыков"), L::T("Профили")}, tab, [this](int chosen) { ShowTab(Tab(chosen)); },
      "af-tabs");
  window.PutBeforeCross(tabs);
  const Ref<Label> status = ToolkitUI::Text(window.footer, "", "dim grow af-status");
  status->SetName("auto-rules-status");
  Follow(window.body, [this, status] { status->SetText(AutoRulesStatus()); });
  // The content is built before the reads are queued, since BuildAutoSkillRules() may select
  // another skill, and it is that skill which should be read first.
  tab == Profiles ? profiles.BuildAutoProfiles(window.body) : BuildAutoSkillRules(window);
  // Repeated in every build: a pause drops the queue, and a new skill or class has rules that were not requested yet.
  QueueAutoRuleReads();
}

// Relies on AutoSkillCandidates() putting automatic skills first: if the front one is not
// automatic, none is. The filter is then opened for good instead of showing an empty list. With 5
// candidates of which 2 are automatic, the filtered list has 2 entries; with none automatic, it
// has all 5.
std::vector<AutoSkill> AutoHuntRulesWindow::Listed() {
  std::vector<AutoSkill> listed = AutoSkillCandidates(Bag(), rules, slot.items.labels);
  if (!listed.empty() && !listed.front().automatic) showAll = true;
  if (!showAll) std::erase_if(listed, [](const AutoSkill& entry) { return !entry.automatic; });
  return listed;
}

void AutoHuntRulesWindow::BuildAutoSkillRules(const ToolkitWindow& window) {
  const std::vector<AutoSkill> listed = Listed();
  // Replaces a selection of 0 or of a skill that the character does not have. A known skill that
  // the filter merely hides stays in the editor.
  if (!Bag().FindSkill(rules.editor.skill) && !listed.empty()) rules.SelectAutoRuleSkill(listed.front().skill.id);
  // The selection may just have changed, and BuildAutoRuleEditor() decides by the draft whether to
  // show the form.
  rules.SyncAutoEditDraft();

  const Ref<Element> layout = ToolkitUI::Box(window.body, "row af-layout"), side = ToolkitUI::Box(layout, "af-side");
  const Ref<Element> filter = ToolkitUI::Box(side, "row af-segment af-filter");
  // Runs after Listed(), which may have opened the filter itself. A press only stores the choice;
  // showAll is part of Key(), and that brings the new list.
  for (const bool all : {false, true}) {
    slot.toolkit
        .Button(filter, all ? L::T("Все навыки") : L::T("В автофарме"), [this, all] { showAll = all; },
                {.name = all ? "auto-rules-all" : "auto-rules-used", .classes = "af-chip"})
        ->ToggleClass("selected", all == showAll);
  }
  const Ref<Element> list = ToolkitUI::Scroll(side, "af-skill-list");
  list->SetName("auto-rules-skills");
  for (const AutoSkill& entry : listed) BuildSkillRow(list, entry);
  if (listed.empty()) ToolkitUI::Text(list, L::T("Сервер ещё не передал активные навыки"), "dim af-hint");

  const Ref<Element> pane = ToolkitUI::Scroll(layout, "af-editor");
  pane->SetName("auto-rules-editor");
  if (const KnownSkill* skill = Bag().FindSkill(rules.editor.skill))
    return BuildAutoRuleEditor(pane, window.footer, *skill);
  ToolkitUI::Text(pane, L::T("Выберите навык слева"), "dim af-hint");
}

void AutoHuntRulesWindow::BuildSkillRow(ToolkitUI::Parent list, const AutoSkill& entry) {
  const std::int32_t id = entry.skill.id;
  const Ref<Element> row = slot.toolkit.Button(list, "", [this, id] { rules.SelectAutoRuleSkill(id); },
                                               {.name = Concat("auto-rules-skill-", id), .classes = "af-skill-row"});
  row->ToggleClass("selected", id == rules.editor.skill);
  // Level 0 takes the icon of level 1.
  slot.items.SkillIcon(row, id, std::max<int>(1, entry.skill.level))->AddClass("af-icon af-skill-icon");
  const Ref<Element> text = ToolkitUI::Box(row, "af-skill-text");
  ToolkitUI::Text(text, entry.name, "af-skill-name");
  const Ref<Label> meta = ToolkitUI::Text(text, "", "dim af-skill-meta"),
                   badge = ToolkitUI::Text(row, L::T("АВТО"), "af-badge");
  // Only the row reacts to the pointer, so a press on the icon or a label still selects the skill.
  for (const Ref<Element>& part : row->FindAll()) part->SetPickable(part == row);
  Follow(row, [this, id, meta, badge, shown = std::pair(-1, false)]() mutable {
    badge->Show(rules.IsAutoSkill(id));
    // A save changes the rule in several commands, and pages that come in between show it half
    // written. The old stamp is kept meanwhile, so the summary changes once, after the save.
    const std::pair now(rules.Saving() == id ? shown.first : rules.AutoRuleStamp(id), rules.Unsupported(id));
    // The pair starts at -1, which no stamp equals, so the first run normally writes the text. A
    // row built during a save keeps -1 and sees no change; the check for an empty text covers that
    // case.
    if (std::exchange(shown, now) != now || meta->Text().empty()) meta->SetText(AutoRuleListSummary(id));
  });
}

std::string AutoHuntRulesWindow::AutoRuleListSummary(std::int32_t skill) {
  if (const std::optional<AutoFarmRuleDraft> draft = rules.AutoDraftFor(skill))
    return AutoRuleSummary(*draft, Wording::Line);
  return rules.Unsupported(skill) ? L::T("без условий") : L::T("читаем условия");
}

// The switch is offered in all three states, as it needs no draft. The footer gets its buttons
// only together with the form, because each of them acts on a draft.
void AutoHuntRulesWindow::BuildAutoRuleEditor(ToolkitUI::Parent pane, ToolkitUI::Parent footer,
                                              const KnownSkill& skill) {
  const std::int32_t id = skill.id;
  const Ref<Element> head = ToolkitUI::Box(pane, "row af-head");
  slot.items.SkillIcon(head, id, std::max<int>(1, skill.level))->AddClass("af-icon af-head-icon");
  const Ref<Element> text = ToolkitUI::Box(head, "af-head-text");
  ToolkitUI::Text(text, AutoSkillName(slot.items.labels, skill), "af-head-name");
  ToolkitUI::Text(text, L::F("Уровень {0}", skill.level), "dim af-head-meta");
  const Ref<Toggle> use = settings_rows::SettingsToggle(
      ToolkitUI::Box(pane, "af-check"), {L::T("Использовать в автофарме"), "auto-rules-use", rules.IsAutoSkill(id),
                                         [this, id](bool on) { rules.QueueAutoSwitch(id, on); },
                                         L::T("То же, что «Авто использовать» на быстрой панели")});
  // While a switch is queued or running, the toggle keeps the player's choice instead of jumping
  // back to the old state. Setting it silently matters: an ordinary change would call the handler
  // and queue another switch.
  Follow(use, [this, id, use] {
    if (!rules.AutoSwitchPending(id)) use->SetSilently(rules.IsAutoSkill(id));
  });
  if (rules.editor.draft) {
    pane->Add<AutoRuleForm>(slot.client, rules);
    BuildEditorButtons(footer, id);
  } else if (rules.Unsupported(id)) {
    ToolkitUI::Text(pane,
                    L::T("Сервер не принимает условия для этого навыка: в автофарме он применяется по готовности."),
                    "dim af-hint");
  } else {
    ToolkitUI::Loading(pane);
    ToolkitUI::Text(pane, L::T("Читаем условия навыка с сервера"), "dim af-hint af-empty");
  }
}

void AutoHuntRulesWindow::BuildEditorButtons(ToolkitUI::Parent footer, std::int32_t skill) {
  ToolkitUI& toolkit = slot.toolkit;
  // Edits are dropped first, because SyncAutoEditDraft() does not replace a changed draft and the
  // restored rule would stay hidden behind it.
  const auto restore = [this, skill] {
    rules.DropEdits();
    rules.QueueReset(skill);
  };
  const Ref<Element> cancel = toolkit.Button(footer, L::T("Отменить"), [this] { rules.DropEdits(); },
                                             {.name = "auto-rules-cancel", .classes = "af-footer"});
  const Ref<Element> reset = toolkit.Button(footer, L::T("По умолчанию"), restore,
                                            {.name = "auto-rules-default",
                                             .classes = "af-footer",
                                             .hint = L::T("Вернуть рекомендованные условия для этого навыка")});
  const Ref<Element> save =
      toolkit.Button(footer, L::T("Сохранить"), [this] { rules.SaveEdits(); },
                     {.name = "auto-rules-save", .kind = ButtonKind::Primary, .classes = "af-footer"});
  // Edits of one skill can be saved while another is still being written, but not while the skill
  // itself is. The reset waits for any save to end.
  Follow(save, [=, this] {
    const bool unsaved = rules.editor.dirty && rules.Saving() != skill;
    save->SetEnabled(unsaved);
    cancel->Show(unsaved);
    reset->SetEnabled(!rules.Saving());
  });
}

}  // namespace orvessa
