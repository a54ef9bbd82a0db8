/*
 * Draws the missions window and sends its requests for the mission list and for a reward. Build
 * filters and sorts the stored missions, settles the selection, and hands the result to the tabs,
 * the list and the detail pane. Taps change the tab, the selected id or the filter toggle, and the
 * next Build reads them back. Countdowns are not stored: they are worked out from the seconds in
 * the store and the time passed since the list arrived, and labels refresh themselves from that.
 */
#include "activities/sidebar/missions.h"

#include <algorithm>
#include <array>

#include "activities/shared/list_row.h"
#include "engine/engine.h"
#include "engine/ui/panels.h"
#include "runtime/numbers.h"
#include "ui/toolkit/toolkit_check_mark.h"
#include "windows/shared/amounts.h"

namespace orvessa {
namespace {

using Parent = ToolkitUI::Parent;

// A top level of 999 or more is printed as open-ended. TabCount must match the titles given to
// SidebarTabs and exceed every tab number in the periods below, because Build indexes its counters
// by tab.
constexpr int HighestLevel = 999, TabCount = 3;

struct Period {
  std::string_view code;
  int tab;
  const char *cycle, *kind;
  // A pointer to member lets the constant table name a store field without having a store. Null
  // means there is no countdown, so it must be tested before use.
  std::int32_t SidebarStore::* seconds;
};
// Week and month share tab 1, so a position in this array is not a tab number. The labels go
// through L::T only where they are drawn.
constexpr Period Periods[] = {
    {"DAY", 0, L::N("День"), L::N("Ежедневное задание"), &SidebarStore::missionDaySeconds},
    {"WEEK", 1, L::N("Неделя"), L::N("Еженедельное задание"), &SidebarStore::missionWeekSeconds},
    {"MONTH", 1, L::N("Месяц"), L::N("Ежемесячное задание"), &SidebarStore::missionMonthSeconds}};
// Stays outside the array because it is the fallback for codes that are not found there.
constexpr Period Once{"", 2, L::N("Разово"), L::N("Однократное задание"), nullptr};

// An unknown or empty code yields Once. The returned reference points to a constant that lives as
// long as the program.
const Period& PeriodOf(std::string_view code) {
  const auto found = std::ranges::find(Periods, code, &Period::code);
  return found == std::end(Periods) ? Once : *found;
}

// A mission without a definition is treated as a one-time one and therefore lands on tab 2.
const Period& PeriodOf(const SidebarMissionDefinition* definition) {
  return definition ? PeriodOf(definition->period) : Once;
}

// Available rewards come first, received ones last.
int MissionOrder(MissionStatus status) {
  // Any other status gets 1 and so sorts between the two.
  return status == MissionStatus::Ready ? 0 : status == MissionStatus::Received ? 2 : 1;
}

// The store can hold an id that has no definition, so the number serves as the name.
std::string MissionName(const SidebarMission& mission, const SidebarMissionDefinition* definition) {
  return definition ? definition->name : L::F("Задание №{0}", mission.id);
}

// Levels 10 to 999 give "Ур. 10+", while 10 to 20 give "Ур. 10–20".
std::string MissionLevels(const SidebarMissionDefinition& definition) {
  return definition.maxLevel >= HighestLevel ? L::F("Ур. {0}+", definition.minLevel)
                                             : L::F("Ур. {0}–{1}", definition.minLevel, definition.maxLevel);
}

void MissionBar(Parent parent, std::int32_t progress, std::int32_t required, std::string_view classes) {
  // The lower bound of 1 prevents a division by zero when nothing is required. The clamp keeps the
  // fill within the bar: progress 7 of 5 is drawn as 5 of 5.
  const std::int32_t most = std::max(1, required), done = Clamp(progress, 0, most);
  const Ref<Element> bar = ToolkitUI::Ignored(ToolkitUI::Box(parent, "meter missions-progress"));
  bar->AddClass(classes);
  // The float factor comes first, so the division keeps its fraction: 1 of 3 gives about 33.3
  // percent.
  ToolkitUI::Box(bar, "meter-fill missions-progress-fill")->Set(style::Width, Percent(100.0f * done / most));
  ToolkitUI::Text(bar, Concat(ServiceAmount(done), " / ", ServiceAmount(most)), "missions-progress-text");
}

}  // namespace

SidebarExchange MissionsWindow::Question() const {
  return {.packets = {SidebarRequests::Missions()}, .answers = {SidebarOpcode::Missions}};
}

WindowFrame MissionsWindow::Frame() const {
  WindowFrame frame = FrameOf(L::T("Задание##window"));
  frame.maxWidth = 1180;
  return frame;
}

void MissionsWindow::Key(ViewKey& key) const {
  SidebarWindow::Key(key);
  // The toggle decides which rows Build lists, so it has to be part of the key for a flip to count
  // as a change.
  key.Add(missionShowLocked);
}

void MissionsWindow::Build(const ToolkitWindow& window) {
  std::array<int, TabCount> ready{};
  std::vector<Entry> shown;
  for (const SidebarMission& mission : sidebar.store.missions) {
    const SidebarMissionDefinition* definition = SidebarDefinitions::Current().Mission(mission.id);
    const int tab = PeriodOf(definition).tab;
    const bool claimable = mission.status == MissionStatus::Ready;
    // Counted before the filter below, so that tabs which are not open get their badges too.
    ready[tab] += claimable;
    // A claimable mission is listed even when the player's level is outside its range, so its
    // reward stays reachable.
    if (tab == view.tab && (missionShowLocked || claimable || !MissionLocked(definition)))
      shown.push_back({&mission, definition});
  }
  // The id breaks ties and keeps the order the same between builds. A ready mission 7 has the key
  // (0, 7) and precedes an unfinished mission 3 with (1, 3).
  std::ranges::sort(
      shown, {}, [](const Entry& entry) { return std::pair(MissionOrder(entry.mission->status), entry.mission->id); });
  auto selected =
      std::ranges::find_if(shown, [this](const Entry& entry) { return entry.mission->id == view.selected; });
  // The selected mission may be on another tab or filtered out. The first row then takes over, and
  // its id is stored before BuildList runs, so that the marked row and the detail pane agree.
  if (selected == shown.end() && !shown.empty()) {
    selected = shown.begin();
    view.selected = selected->mission->id;
  }

  window.body->AddClass("missions-body");
  window.body->AddSheet(Engine::Current().panels.LoadSheet("MobileInterface/Missions"));
  BuildTabs(window.body, ready);
  const Ref<Element> columns = ToolkitUI::Box(window.body, "missions-columns");
  BuildList(ToolkitUI::Box(columns, "missions-table"), shown);
  const Ref<Element> detail = ToolkitUI::Box(columns, "missions-detail");
  if (selected != shown.end()) {
    MissionDetail(detail, *selected);
  } else {
    ToolkitUI::EmptyState(detail, L::T("Выберите задание"), "quest");
  }
}

void MissionsWindow::BuildTabs(Parent parent, std::span<const int> ready) {
  const Ref<Element> row = ToolkitUI::Box(parent, "row missions-tabs");
  const auto choose = [this](int tab) {
    view.tab = tab;
    // Drops the old choice, so the next Build falls back to the first row of the new tab.
    view.selected = 0;
  };
  const Ref<TabBar> tabs = SidebarTabs(
      row, "missions-tab", {L::T("Ежедневно"), L::T("Неделя и месяц"), L::T("Однократно")}, view.tab, choose);
  tabs->SetEnabled(true);
  for (int i = 0; i < TabCount; ++i) {
    const Ref<Element> header = tabs->Header(i);
    if (ready[i] > 0) ToolkitUI::Ignored(ToolkitUI::Text(header, Concat(ready[i]), "missions-tab-badge"));
  }
  const Ref<Label> reset = ToolkitUI::Text(row, ResetText(), "grow missions-reset");
  FollowClock(reset, [this] { return ResetText(); });
  const Ref<Toggle> toggle = row->Add<Toggle>(L::T("Показать недоступные"));
  toggle->SetName("missions-show-locked");
  toggle->SetSilently(missionShowLocked);
  ToolkitCheckMark::Attach(toggle);
  // Attached after the initial value is set, so restoring the toggle during a build cannot run
  // this handler and ask for another build.
  toggle->OnChange([this](bool shown, bool) {
    missionShowLocked = shown;
    slot.toolkit.invalidate();
  });
  SidebarRefreshIcon(row);
}

void MissionsWindow::BuildList(Parent parent, std::span<const Entry> shown) {
  const Ref<Element> head = ToolkitUI::Box(parent, "row missions-head");
  ToolkitUI::Text(head, L::T("Цикл"), "missions-col-cycle");
  ToolkitUI::Text(head, L::T("Задание"), "missions-col-name");
  ToolkitUI::Text(head, L::T("Статус"), "missions-col-status");
  const Ref<Element> list = ToolkitUI::Scroll(parent, "missions-scroll");
  // The tab number gives each tab's list its own name.
  list->SetName(Concat("missions-list-", view.tab));
  for (const Entry& entry : shown) MissionRow(list, entry, entry.mission->id == view.selected);
  if (!shown.empty()) return;
  // An empty list has several causes, tested in this order: a request is still running, no list
  // has ever arrived, or the tab really has nothing to show. Only the last case gets the hint
  // about the toggle, and only while locked missions are hidden.
  if (sidebar.Pending()) {
    ToolkitUI::Loading(list);
  } else if (!sidebar.store.missionsReceived) {
    SidebarEmpty(list, false, "");
  } else {
    ToolkitUI::EmptyState(list, L::T("Заданий нет"), "quest",
                          missionShowLocked
                              ? L::T("В этом разделе нет заданий.")
                              : L::T("Отметьте «Показать недоступные», чтобы увидеть задания других уровней."));
  }
}

void MissionsWindow::MissionRow(Parent list, const Entry& entry, bool chosen) {
  const auto& [mission, definition] = entry;
  const bool locked = MissionLocked(definition);
  // Captures the id by value, because the entry belongs to a vector that is gone once Build
  // returns.
  const Ref<Element> row = slot.toolkit.Button(list, "", [this, id = mission->id] { view.selected = id; },
                                               {.name = Concat("sidebar-mission-", mission->id)});
  row->RemoveClass("dialog-action");
  row->AddClass("row commerce-item-row missions-row");
  row->ToggleClass("commerce-chosen", chosen);
  if (chosen) IgnorePresses(row);
  row->ToggleClass("missions-done", mission->status == MissionStatus::Received);
  row->ToggleClass("missions-locked", locked);
  ToolkitUI::Ignored(ToolkitUI::Text(row, L::T(PeriodOf(definition).cycle), "missions-col-cycle"));
  const Ref<Element> name = ToolkitUI::Ignored(ToolkitUI::Box(row, "missions-col-name")),
                     status = ToolkitUI::Ignored(ToolkitUI::Box(row, "missions-col-status"));
  ToolkitUI::Ignored(ToolkitUI::Text(name, MissionName(*mission, definition), "missions-name"));
  // Dereferencing is allowed here because MissionLocked is true only when there is a definition.
  if (locked) ToolkitUI::Ignored(ToolkitUI::Text(name, MissionLevels(*definition), "missions-level"));
  if (mission->status == MissionStatus::Received) {
    ToolkitUI::Ignored(ToolkitUI::Text(status, L::T("Получено"), "missions-status-done"));
  } else if (mission->status == MissionStatus::Ready) {
    ToolkitUI::Ignored(ToolkitUI::Text(status, L::T("Награда доступна"), "missions-status-ready"));
  } else {
    MissionBar(status, mission->progress, mission->required, "missions-bar");
  }
}

void MissionsWindow::MissionDetail(Parent pane, const Entry& entry) {
  const auto& [mission, definition] = entry;
  const bool received = mission->status == MissionStatus::Received, ready = mission->status == MissionStatus::Ready;
  const Ref<Element> card = ToolkitUI::Scroll(pane, "missions-detail-scroll");
  card->SetName(Concat("missions-card-", mission->id));
  ToolkitUI::Text(card, MissionName(*mission, definition), "missions-title");
  ToolkitUI::Text(
      card,
      Concat(L::T(PeriodOf(definition).kind), definition ? Concat(" · ", MissionLevels(*definition)) : std::string()),
      "dim missions-subtitle");
  if (MissionLocked(definition)) ToolkitUI::Text(card, L::T("Недоступно на вашем уровне"), "commerce-short");

  if (definition && !definition->rewards.empty()) {
    ToolkitUI::Text(card, L::T("Награда"), "section");
    const Ref<Element> rewards = ToolkitUI::Box(card, "row wrap missions-rewards");
    for (const SidebarItemDefinition& reward : definition->rewards)
      SidebarItemCell(rewards, reward.id, reward.count, reward.enchant, "missions-reward");
  }
  ToolkitUI::Text(card, L::T("Условия выполнения"), "section");
  if (definition && !definition->description.empty()) ToolkitUI::Text(card, definition->description, "missions-text");
  // A received mission may report less progress than required. Taking the larger value shows it as
  // full: 0 of 5 is drawn as 5 of 5.
  MissionBar(card, received ? std::max(mission->progress, mission->required) : mission->progress, mission->required,
             "missions-bar-large");
  // One-time missions and expired countdowns both give 0 and get no time section.
  if (definition && MissionResetSeconds(definition->period) > 0) {
    ToolkitUI::Text(card, L::T("Осталось"), "section");
    const auto left = [this, period = definition->period] { return SidebarTime(MissionResetSeconds(period)); };
    FollowClock(ToolkitUI::Text(card, left(), "missions-text"), left);
  }
  // The button is present in every state and its caption explains why it may be disabled. Pressing
  // it needs both a ready reward and a sidebar that can act.
  slot.toolkit.Request(ToolkitUI::Box(pane, "row commerce-actions missions-actions"),
                       ready      ? L::T("Получить награду")
                       : received ? L::T("Награда получена")
                                  : L::T("Задание выполняется"),
                       [this, id = mission->id] { return Claim(id); },
                       {.name = Concat("sidebar-claim-", mission->id),
                        .kind = ButtonKind::Bright,
                        .enabled = ready && sidebar.CanAct()});
}

// Both bounds are inclusive: with 10 to 20, levels 9 and 21 are locked, 10 and 20 are not. A level
// of 0 or less locks nothing, and neither does a missing definition.
bool MissionsWindow::MissionLocked(const SidebarMissionDefinition* definition) const {
  const std::int32_t level = PlayerLevel();
  return level > 0 && definition && (level < definition->minLevel || level > definition->maxLevel);
}

// Seconds left in the cycle, never below 0. With 3600 sent and 90.7 seconds passed, the result is
// 3510. A clock reading earlier than the arrival time counts as no time passed.
std::int64_t MissionsWindow::MissionResetSeconds(std::string_view period) const {
  const Period& cycle = PeriodOf(period);
  const std::int64_t sent = cycle.seconds ? sidebar.store.*cycle.seconds : 0;
  const double passed = std::max(0.0, Now() - sidebar.missionsReceivedAt);
  return sent < 1 ? 0 : std::max<std::int64_t>(0, sent - TruncateTo<std::int64_t>(passed));
}

// Updates the label once a minute, because its texts show minutes.
void MissionsWindow::FollowClock(const Ref<Label>& label, std::function<std::string()> text) const {
  // One sum covers the minutes of all periods, so a label need not know which of them its text
  // uses. Between answers each countdown only falls, so changes cannot cancel out: 125 and 600
  // seconds give 2 + 10, and six seconds later 1 + 9.
  const auto minutes = [this] {
    std::int64_t sum = 0;
    for (const Period& period : Periods) sum += MissionResetSeconds(period.code) / 60;
    return sum;
  };
  // The lambda is mutable because it remembers the last sum in shown. It also uses the window
  // through minutes, so the label must not outlive the window.
  label->Every(1, [label, text = std::move(text), minutes, shown = minutes()]() mutable {
    const std::int64_t now = minutes();
    if (std::exchange(shown, now) != now) label->SetText(text());
  });
}

std::string MissionsWindow::ResetText() const {
  const SidebarStore& store = sidebar.store;
  // The checks use the seconds as sent, not those left, so the text remains after a countdown
  // reaches zero. The one-time tab gets an empty text, and the month appears only together with
  // the week.
  if (view.tab == 0 && store.missionDaySeconds > 0)
    return L::F("Сброс через {0}", SidebarTime(MissionResetSeconds("DAY")));
  if (view.tab != 1 || store.missionWeekSeconds < 1) return "";
  const std::string week = SidebarTime(MissionResetSeconds("WEEK"));
  if (store.missionMonthSeconds < 1) return L::F("Неделя: {0}", week);
  return L::F("Неделя: {0} · месяц: {1}", week, SidebarTime(MissionResetSeconds("MONTH")));
}

// Requests the reward. The new list of missions is the answer.
Task<> MissionsWindow::Claim(std::int32_t missionId) {
  // Waits for the same opcode as Question, so no mission status is changed locally here.
  return sidebar.Request(
      {.packets = {SidebarRequests::MissionClaim(missionId)}, .answers = {SidebarOpcode::Missions}, .write = true});
}

}  // namespace orvessa
