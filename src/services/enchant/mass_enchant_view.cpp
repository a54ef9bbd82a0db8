/*
 * Draws the mass mode of the enchant window: the plan, risk, status and start or stop button on
 * the stage, and either item tiles or result rows at the side. What is shown is read from the mass
 * runner and the stores on each build, and the button callbacks only change the runner. Starting
 * takes two steps: the start button asks, and the prompt's accept button starts the run. Results
 * are offered once at least one round has been counted.
 */
#include <algorithm>

#include "services/enchant/item_enchant_window.h"
#include "windows/shared/amounts.h"
#include "windows/shared/item_views.h"
#include "windows/shared/prompt.h"

namespace orvessa {
namespace {

using Parent = ToolkitUI::Parent;
using Step = EnchantMass::Step;

struct EntryState {
  std::string text;
  // Refers only to string literals, so the state can be returned and copied without the text going
  // out of scope.
  std::string_view style;
};

// Picks the label and style by the first rule that matches, so the order matters. With a goal of
// +5, an unbroken entry already at +5 reads as done even with zero attempts, because the goal is
// checked before the attempts. An entry at +4 with two attempts reads as in work while its id is
// in the current round.
EntryState StateOf(const EnchantMass& mass, std::int32_t objectId, const EnchantMass::Entry& entry) {
  const EntryState working{L::T("В работе"), "work"}, success{L::T("Успех"), "done"}, failure{L::T("Неудача"), "fail"};
  if (entry.broken) return {L::T("Разрушен"), "broken"};
  if (mass.Repeats() && entry.level >= mass.Goal()) return {L::T("Готово"), "done"};
  if (entry.attempts == 0) return {mass.Running() ? L::T("Ждёт") : L::T("Без попыток"), "wait"};
  if (mass.Running() && std::ranges::count(mass.Round(), objectId) > 0) return working;
  if (!mass.Repeats()) return entry.successes > 0 ? success : failure;
  // Reached only when repeating with the goal still unmet. During a run the entry keeps the
  // in-work text but takes the failure style, because it is not in the current round; after the
  // run it reads as short of its goal.
  return mass.Running() ? EntryState{working.text, "fail"} : EntryState{L::T("Не достиг цели"), "fail"};
}

}  // namespace

std::string ItemEnchantWindow::MassStatus() const {
  // A requested stop hides the current step, whichever one it is, until the runner no longer
  // reports stopping.
  if (mass.Stopping()) return L::T("Останавливаем после текущего круга…");
  switch (mass.At()) {
    case Step::Arming: return L::T("Подготовка свитка…");
    // Rounds() counts the finished rounds, so the one in progress is one higher: after two
    // finished rounds this says 3. The settling text uses the plain count because its round is
    // already included.
    case Step::Checking: return L::F("Круг {0}: проверка предметов…", mass.Rounds() + 1);
    case Step::Enchanting: return L::F("Круг {0}: заточка, предметов {1}…", mass.Rounds() + 1, mass.Round().size());
    case Step::Settling: return L::F("Круг {0} готов", mass.Rounds());
    case Step::Idle: break;
  }
  // From here on the runner is idle. Its own notice wins over the multi store's, which is shown
  // only before the first finished round and with no request pending; the hints come last.
  if (!mass.Notice().empty()) return mass.Notice();
  if (!multi.Notice().empty() && multi.Pending() == MultiEnchantPending::None && mass.Rounds() == 0)
    return multi.Notice();
  if (mass.Selection().empty()) return L::T("Выберите предметы справа");
  return mass.Repeats() ? L::T("Круги повторяются, пока все предметы не достигнут цели")
                        : L::T("Каждый предмет получит одну попытку");
}

void ItemEnchantWindow::BuildMass(const ToolkitWindow& window, Parent stage, Parent side) {
  window.body->AddClass("item-enchant-mass");
  const Ref<Element> middle = ToolkitUI::Scroll(stage, "bench-middle item-enchant-middle");
  BuildMassPlan(middle);
  ToolkitUI::Text(
      middle,
      L::F("Выбрано {0} из {1} · свитков {2}", mass.Selection().size(), EnchantMass::Limit, ServiceAmount(Scrolls())),
      "bench-line item-enchant-mass-summary")
      ->SetName("item-enchant-mass-summary");
  // A goal of 0 tells the risk view to count a single attempt for each item, so the stored goal is
  // passed only when repeating.
  BuildRisk(middle, mass.Selection(), mass.Repeats() ? mass.Goal() : 0);
  const Ref<Label> status = ToolkitUI::Text(middle, MassStatus(), "bench-line dim item-enchant-mass-status");
  status->SetName("item-enchant-mass-status");
  // A notice left after the run has ended is styled as a failure; during a run the same line is
  // ordinary progress.
  status->ToggleClass("commerce-short item-enchant-mass-status-fail", !mass.Running() && !mass.Notice().empty());
  const bool hasResults = !mass.Results().empty() && mass.Rounds() > 0;
  if (hasResults) {
    const auto [successes, failures, broken] = mass.Sum();
    const Ref<Label> totals =
        ToolkitUI::Text(middle, L::F("Успех {0} · Неудача {1} · Разрушено {2}", successes, failures, broken),
                        "bench-line item-enchant-mass-totals");
    totals->SetName("item-enchant-mass-totals");
    totals->ToggleClass("item-enchant-mass-totals-broken", broken > 0);
  }
  if (mass.Running()) ToolkitUI::Loading(middle);

  const Ref<Element> actions = ToolkitUI::Box(stage, "row commerce-actions item-enchant-actions");
  if (mass.Running()) {
    slot.toolkit.Button(
        actions, mass.Stopping() ? L::T("Останавливаем") : L::T("Стоп"), [this] { mass.StopSoon(); },
        {.name = "item-enchant-mass-stop", .classes = "grow item-enchant-mass-go", .enabled = !mass.Stopping()});
  } else {
    // Besides a selection and at least one scroll, starting needs an open store with a scroll
    // armed, no uncertainty about its state, and nothing running or pending in either store.
    const bool enabled = store.IsOpen() && store.ScrollItemId() >= 1 && !mass.Selection().empty() && Scrolls() >= 1 &&
                         !store.Uncertain() && Free();
    // Free() is evaluated at the press, not at the build, so the runner gets the current state.
    slot.toolkit.Button(actions, L::T("Начать"), [this] { mass.Ask(Free()); },
                        {.name = "item-enchant-mass-start",
                         .kind = ButtonKind::Primary,
                         .classes = "item-enchant-mass-go",
                         .enabled = enabled});
  }

  // During a run the results show as soon as they exist, whatever tab was chosen; afterwards
  // showsResults decides.
  const bool results = hasResults && (mass.Running() || mass.showsResults);
  BuildMassHead(side, results);
  results ? BuildMassResults(side) : BuildMassTiles(side);
  if (mass.Asks()) BuildMassPrompt(window);
}

void ItemEnchantWindow::BuildMassPlan(Parent stage) {
  // The goal buttons work only between runs and only when repeating, because a single round has no
  // goal to change.
  const bool idle = !mass.Running(), steps = idle && mass.Repeats();
  const int goal = mass.Goal();
  const Ref<Element> plan = ToolkitUI::Box(stage, "row item-enchant-mass-plan");
  plan->SetName("item-enchant-mass-plan");
  // The goal is captured at build time and a press sets that value minus one. At a goal of 1 the
  // button is disabled, which keeps it from setting 0, the value that means one attempt to the
  // risk view.
  slot.toolkit.Button(
      plan, "−", [this, goal] { mass.SetGoal(goal - 1); },
      {.name = "item-enchant-mass-target-down", .classes = "item-enchant-mass-step", .enabled = steps && goal > 1});
  ToolkitUI::Text(plan, mass.Repeats() ? L::F("до +{0}", goal) : L::T("1 попытка"), "grow item-enchant-mass-target")
      ->SetName("item-enchant-mass-target");
  // Mirrors the other button: the upper bound is HighestGoal, and at that goal the button is
  // disabled.
  slot.toolkit.Button(plan, "+", [this, goal] { mass.SetGoal(goal + 1); },
                      {.name = "item-enchant-mass-target-up",
                       .classes = "item-enchant-mass-step",
                       .enabled = steps && goal < HighestGoal});
  slot.toolkit.Button(plan, L::T("Один круг"), [this] { mass.SetRepeat(!mass.Repeats()); },
                      {.name = "item-enchant-mass-once",
                       .classes = mass.Repeats() ? "item-enchant-mass-chip" : "item-enchant-mass-chip selected",
                       .enabled = idle,
                       .hint = L::T("Каждому предмету — одна попытка, без повторов")});
}

void ItemEnchantWindow::BuildMassHead(Parent side, bool results) {
  const Ref<Element> head = ToolkitUI::Box(side, "row item-enchant-mass-head");
  std::vector<std::string> titles{L::F("Предметы ({0})", mass.Selection().size())};
  // The second tab exists under the same condition that lets BuildMass pass `results` as true, so
  // the selected index always has a header.
  if (!mass.Results().empty() && mass.Rounds() > 0) titles.push_back(L::F("Итоги ({0})", mass.Results().size()));
  // The flag doubles as the tab index: false selects the items at 0 and true the results at 1.
  const Ref<TabBar> tabs =
      slot.toolkit.Tabs(head, titles, results, [this](int tab) { mass.showsResults = tab == 1; }, "grow");
  tabs->Header(0)->SetName("item-enchant-mass-tab-items");
  // The items tab is locked during a run, since its tiles could not be changed then anyway.
  tabs->Header(0)->SetEnabled(!mass.Running());
  if (titles.size() > 1) tabs->Header(1)->SetName("item-enchant-mass-tab-results");
  // The tools below act on the selection, so they are left out beside the results.
  if (results) return;
  const bool open = !mass.Running() && store.ScrollItemId() >= 1;
  slot.toolkit.Button(head, L::T("Все"), [this] { mass.SelectAll(); },
                      {.name = "item-enchant-mass-all",
                       .classes = "item-enchant-mass-tool",
                       .enabled = open && mass.Selection().size() < EnchantMass::Limit && !Candidates().empty()});
  slot.toolkit.Button(head, L::T("Очистить"), [this] { mass.Clear(); },
                      {.name = "item-enchant-mass-clear",
                       .classes = "item-enchant-mass-tool",
                       .enabled = open && !mass.Selection().empty()});
}

void ItemEnchantWindow::BuildMassTiles(Parent side) {
  const Ref<Element> list = ToolkitUI::Scroll(side, "commerce-scroll item-enchant-list");
  list->SetName("item-enchant-mass-scroll");
  const std::vector<InventoryItem> candidates = Candidates();
  if (candidates.empty()) {
    ToolkitUI::EmptyState(
        list, store.ScrollItemId() >= 1 ? L::T("Нет подходящих предметов") : L::T("Сначала выберите свиток"), "bag");
    return;
  }
  // With no scrolls left, all tiles are disabled, including the chosen ones.
  const bool open = !mass.Running() && Scrolls() > 0;
  const Ref<Element> grid = ToolkitUI::Box(list, "row wrap item-enchant-grid");
  for (const InventoryItem& item : candidates) {
    const bool chosen = mass.Holds(item.objectId);
    const Ref<ui::Button> tile =
        slot.items.Tile(grid, item,
                        {.name = Concat("item-enchant-mass-select-", item.objectId),
                         .classes = "bench-tile item-enchant-tile",
                         .enabled = open && (chosen || mass.Selection().size() < EnchantMass::Limit),
                         .tap = [this, id = item.objectId] { mass.Toggle(id); }});
    // Marks tiles that already meet the goal, but only while they are not chosen: with a goal of
    // +5, an unchosen +6 item gets the mark and loses it once selected.
    tile->ToggleClass("item-enchant-tile-reached", !chosen && mass.Repeats() && item.enchant >= mass.Goal());
    tile->ToggleClass("selected item-enchant-tile-selected", chosen);
    const auto chance = store.Chances().find(item.objectId);
    // A chosen item without a known chance simply gets no badge. The badge ignores input, so a tap
    // on it still reaches the tile.
    if (chosen && chance != store.Chances().end())
      ToolkitUI::Ignored(ToolkitUI::Text(tile, ChanceText(chance->second), "badge count item-enchant-tile-chance"));
  }
}

void ItemEnchantWindow::BuildMassResults(Parent side) {
  const Ref<Element> list = ToolkitUI::Scroll(side, "commerce-scroll item-enchant-list item-enchant-mass-results");
  list->SetName("item-enchant-mass-results");
  if (!mass.Crystals().empty()) {
    const Ref<Element> loot = ToolkitUI::Box(list, "row wrap item-enchant-mass-loot");
    loot->SetName("item-enchant-mass-loot");
    ToolkitUI::Text(loot, L::T("Кристаллы от разрушенных:"), "dim item-enchant-mass-loot-title");
    for (const auto& [itemId, count] : mass.Crystals()) {
      const Ref<Element> crystal = ToolkitUI::Box(loot, "row item-enchant-mass-loot-item");
      slot.items.Picture(crystal, itemId, "item-enchant-mass-loot-icon");
      ToolkitUI::Text(crystal, "×" + ServiceAmount(count), "item-enchant-mass-loot-count");
      // The tooltip is built on demand, later than this loop, so it keeps its own copy of the item
      // id.
      slot.toolkit.Tip(crystal, [this, id = itemId] {
        return TooltipText{.title = slot.items.labels.ItemTitle(id), .titleIsMarkup = true};
      });
    }
  }
  for (const auto& [objectId, entry] : mass.Results()) {
    // Entries without a valid item id cannot be drawn as a row and are skipped, though the count
    // in the tab title still includes them.
    if (entry.itemId < 1) continue;
    const auto [text, style] = StateOf(mass, objectId, entry);
    // An entry that went from +3 to +5 reads "+3 → +5". A broken one shows only its starting
    // level, "+3".
    const std::string levels = entry.broken ? Concat('+', entry.from) : Concat('+', entry.from, " → +", entry.level);
    const Ref<Element> row = slot.items.Row(
        list, {.name = Concat("item-enchant-mass-row-", objectId),
               .itemId = entry.itemId,
               .detail = L::F("{0} · попыток {1} · успехов {2}", levels, entry.attempts, entry.successes),
               .figure = text});
    // The style becomes the end of the row's class name, so the style words in StateOf must match
    // the style sheet.
    row->AddClass(Concat("item-enchant-mass-row item-enchant-mass-row-", style));
  }
}

void ItemEnchantWindow::BuildMassPrompt(const ToolkitWindow& window) {
  constexpr int Icons = 8;
  const Ids& ids = mass.Selection();
  const auto close = [this] { mass.CloseAsk(); };
  const Ref<Element> prompt = orvessa::BuildPrompt(
      slot.toolkit, window, {.name = "item-enchant-mass-prompt", .title = L::T("Массовая заточка"), .close = close});
  BuildPromptRisk(prompt, ids, mass.Repeats() ? mass.Goal() : 0);
  const Ref<Element> content = ToolkitUI::Scroll(prompt, "window-prompt-content");
  BuildPromptItems(content, ids, Icons);
  ToolkitUI::Text(content,
                  mass.Repeats() ? L::F("Предметов: {0} · точить до +{1}", ids.size(), mass.Goal())
                                 : L::F("Предметов: {0} · по одной попытке", ids.size()),
                  "window-prompt-text item-enchant-prompt-detail");
  ToolkitUI::Text(content, L::F("Один свиток на каждую попытку. Свитков в сумке: {0}", ServiceAmount(Scrolls())),
                  "dim window-prompt-text item-enchant-prompt-note");
  // Stays empty when no selected item has a known chance, and then the line is left out instead of
  // showing a false zero.
  std::optional<int> lowest;
  for (const std::int32_t id : ids) {
    const auto chance = store.Chances().find(id);
    // The first known chance stands in for the missing minimum: for 5000 and then 3330 basis
    // points, the value goes from empty to 5000 to 3330. Items without a chance do not affect it.
    if (chance != store.Chances().end()) lowest = std::min(lowest.value_or(chance->second), int(chance->second));
  }
  if (lowest) {
    const std::string chance = ChanceText(*lowest);
    // ChanceText ends in a percent sign and the translated line brings its own, so the last
    // character is cut: "33.3%" becomes "33.3".
    ToolkitUI::Text(content, L::F("Наименьший шанс сейчас: {0}%", chance.substr(0, chance.size() - 1)),
                    "dim window-prompt-text item-enchant-prompt-note");
  }
  const Ref<Element> buttons = ToolkitUI::Box(prompt, "row commerce-actions item-enchant-prompt-buttons");
  slot.toolkit.Button(buttons, L::T("Отмена"), close, {.name = "item-enchant-mass-prompt-cancel"});
  // Passes the state at the moment of the press, since a request may have begun while the prompt
  // was open.
  slot.toolkit.Button(buttons, L::T("Начать"), [this] { mass.Start(Free()); },
                      {.name = "item-enchant-mass-prompt-accept",
                       .kind = ButtonKind::Confirm,
                       .classes = "item-enchant-prompt-go",
                       .enabled = Scrolls() > 0 && !ids.empty()});
}

}  // namespace orvessa
