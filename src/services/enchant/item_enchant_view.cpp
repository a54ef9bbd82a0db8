/*
 * Builds the enchanting window from the current state of the store, the batch and the bag. Build
 * lays out a stage and a side, adds the mode tabs and the scroll slot, and then fills them for
 * single or mass enchanting; prompts come last. The widgets hold no enchanting state of their own:
 * taps call the batch, PutScroll or SetMode, or set the picking flag that Build reads. The same
 * risk from RiskOf feeds the line on the stage and the warning in the prompt.
 */
#include <algorithm>

#include "data/tables/item_tables.h"
#include "engine/ui/subject.h"
#include "services/enchant/item_enchant_window.h"
#include "windows/shared/amounts.h"
#include "windows/shared/item_views.h"
#include "windows/shared/prompt.h"

namespace orvessa {
namespace {

using Parent = ToolkitUI::Parent;
using Pending = ItemEnchantPending;

// A negative `from` means that the earlier level is unknown, so only the new one is shown: 3 and a
// result of 4 give "+3 → +4", while -1 gives "+4".
std::string Levels(int from, const ItemEnchantResult& result) {
  return from < 0 ? Concat('+', result.enchantLevel) : Concat('+', from, " → +", result.enchantLevel);
}

std::string OutcomeText(int from, const ItemEnchantResult& result) {
  if (result.Success()) return L::T("Успех: ") + Levels(from, result);
  // A safe failure still has a level to show, which may be lower than before; any other failure is
  // reported as the loss of the item.
  return result.SafeFailure() ? L::T("Неудача: ") + Levels(from, result) : L::T("Предмет разрушен");
}

// Returns the outcome of the run so far, and whether it is good.
std::pair<std::string, bool> OutcomeOf(const ItemEnchantStore& store, const EnchantBatch& batch) {
  // With several items a summary replaces the single result. It is good only with a success and
  // nothing broken: two successes and one kept item are good, two successes and one broken item
  // are not.
  if (batch.Outcomes().size() > 1) {
    int successes = 0, kept = 0, broken = 0;
    // The nested conditional picks one of the three counters, so each outcome raises exactly one
    // of them.
    for (const auto& [id, outcome] : batch.Outcomes())
      ++(outcome.result.Success() ? successes : outcome.result.SafeFailure() ? kept : broken);
    return {L::F("Успех: {0} · Неудача: {1} · Разрушено: {2}", successes, kept, broken), successes > 0 && broken == 0};
  }
  // The store's own result comes first, provided that it was requested and not cancelled.
  // Otherwise the last outcome that the batch remembers is used.
  const auto& result = store.LastResult();
  if (result && result->requested && !result->Cancelled())
    return {OutcomeText(batch.PreviousLevel(), *result), result->Success()};
  if (const auto& last = batch.Last()) return {OutcomeText(last->from, last->result), last->result.Success()};
  // The empty text makes BuildStatus hide the result label.
  return {};
}

}  // namespace

std::string ItemEnchantWindow::ChanceText(int basisPoints) {
  // Rounds hundredths of a percent to tenths: 6667 becomes 667 and shows as 66.7%. At the edges,
  // 9995 shows as 100% and 4 as 0%.
  const int tenths = (basisPoints + 5) / 10;
  return tenths % 10 == 0 ? Concat(tenths / 10, '%') : Concat(tenths / 10, '.', tenths % 10, '%');
}

WindowFrame ItemEnchantWindow::Frame() const {
  return {
      .title = L::T("Заточка предмета"), .sheet = "MobileInterface/ItemEnchant", .name = "npc-item-enchant-service"};
}

void ItemEnchantWindow::Build(const ToolkitWindow& window) {
  const Ref<Element> layout = ToolkitUI::Box(window.body, "commerce-trade-columns bench item-enchant-layout");
  const Ref<Element> stage = ToolkitUI::Box(layout, "bench-stage item-enchant-stage");
  const Ref<Element> side = ToolkitUI::Box(layout, "commerce-offers bench-side item-enchant-side");
  stage->SetName("item-enchant-stage");
  BuildModes(stage);
  BuildScroll(stage);
  many ? BuildMass(window, stage, side) : BuildSingle(window, stage, side);
  // The picker is built last and on the window instead of the layout, so it does not depend on
  // which mode is shown.
  if (picking) BuildPicker(window);
}

// ---- Both modes

void ItemEnchantWindow::BuildModes(Parent stage) {
  // The mode flag doubles as the tab index: false is tab 0, single items, and true is tab 1, many
  // items.
  const Ref<TabBar> tabs = slot.toolkit.Tabs(
      stage, {L::T("Заточка"), L::T("Массовая заточка")}, many, [this](int tab) { SetMode(tab == 1); },
      "item-enchant-modes");
  tabs->SetName("item-enchant-modes");
  tabs->Header(0)->SetName("item-enchant-mode-single");
  tabs->Header(1)->SetName("item-enchant-mode-mass");
  // The tabs are locked during a run, so that a tap on them cannot change the mode under it.
  tabs->SetEnabled(!Running());
}

void ItemEnchantWindow::BuildScroll(Parent stage) {
  const std::int32_t scroll = store.ScrollItemId();
  const Ref<Element> ring = ToolkitUI::Box(stage, "row bench-slot item-enchant-scroll-ring");
  // The tap just sets a flag; the picker itself is created by Build.
  const Ref<ui::Button> choose = slot.toolkit.Button(ring, "", [this] { picking = true; },
                                                     {.name = "item-enchant-scroll-slot",
                                                      .classes = "item-cell item-enchant-scroll-slot",
                                                      .enabled = store.IsOpen() && !Running(),
                                                      .hint = L::T("Сменить свиток")});
  // An id below 1 means that no scroll is armed, so there is no picture or count, and a plus sign
  // invites the choice.
  if (scroll >= 1) {
    slot.items.Picture(choose, scroll, "item-image item-enchant-scroll-icon");
    ToolkitUI::Ignored(ToolkitUI::Text(choose, ServiceAmount(Scrolls()), "badge count item-enchant-scroll-count"))
        ->SetName("item-enchant-scroll-count");
  } else {
    ToolkitUI::Ignored(ToolkitUI::Text(choose, "+", "bench-plus item-enchant-batch-plus"));
  }
  // A scroll that is still being checked takes precedence over both the invitation and the name of
  // the armed scroll.
  ToolkitUI::Text(ring,
                  store.Pending() == Pending::Scroll ? L::T("Проверка…")
                  : scroll < 1                       ? L::T("Нажмите, чтобы выбрать свиток")
                                                     : slot.items.labels.Item(scroll),
                  "grow bench-name item-enchant-scroll-name")
      ->SetName("item-enchant-scroll-name");
}

void ItemEnchantWindow::BuildPicker(const ToolkitWindow& window) {
  const auto close = [this] { picking = false; };
  const Ref<Element> prompt = orvessa::BuildPrompt(
      slot.toolkit, window, {.name = "item-enchant-scroll-picker", .title = L::T("Свиток заточки"), .close = close});
  const Ref<Element> list = ToolkitUI::Scroll(prompt, "item-enchant-picker-list");
  std::map<std::int32_t, std::int32_t> stacks;  // the first stack of each kind
  // Two stacks of one kind give one row, because try_emplace keeps the first. Being a map, it also
  // orders the rows by item id.
  for (const auto& [objectId, item] : *Bag().Items()) {
    if (item->count >= 1 && EnchantTargetCatalog::IsScroll(item->itemId)) stacks.try_emplace(item->itemId, objectId);
  }
  // The row describes the kind, with the amount in the bag, but its tap passes the object id of
  // one stack. That id is copied into the handler, which outlives this map.
  for (const auto& [itemId, objectId] : stacks) {
    const Ref<Element> row =
        slot.items.Row(list, {.name = Concat("item-enchant-picker-", itemId),
                              .itemId = itemId,
                              .detail = L::F("В сумке: {0}", ServiceAmount(ServiceItemCount(Bag(), itemId))),
                              .chosen = itemId == store.ScrollItemId(),
                              .tap = [this, id = objectId] { PutScroll(id).Detach(); }});
    row->SetEnabled(Free());
  }
  if (stacks.empty())
    ToolkitUI::EmptyState(list, L::T("В сумке нет свитков заточки"), "bag",
                          L::T("Свитки продаются в магазинах и выпадают из монстров."));
  const Ref<Element> buttons = ToolkitUI::Box(prompt, "row commerce-actions item-enchant-prompt-buttons");
  ToolkitUI::Box(buttons, "half");  // left free: behind it is the button that enchants
  slot.toolkit.Button(buttons, L::T("Закрыть"), close, {.name = "item-enchant-picker-close", .classes = "half"});
}

// Draws the risk of a failure as one line on the stage.
void ItemEnchantWindow::BuildRisk(Parent stage, const Ids& ids, int goal) {
  const Risk risk = RiskOf(ids, goal);
  // With an unknown risk the line is left out, so its absence must not be read as a promise that
  // the item survives. The prompt words this case explicitly.
  if (risk == Risk::Unknown) return;
  const Ref<Element> row = ToolkitUI::Box(stage, "row bench-line item-enchant-risk");
  row->SetName("item-enchant-risk");
  row->AddClass(risk == Risk::Breaks ? "item-enchant-risk-break" : "item-enchant-risk-keep");
  if (risk != Risk::Breaks) {
    ToolkitUI::Text(row, L::T("Неудача не разрушит предмет, но заточка может снизиться"),
                    "grow dim item-enchant-risk-text");
    return;
  }
  ToolkitUI::Text(row,
                  ids.size() < 2 ? L::T("Неудача разрушит предмет")
                                 : L::F("Неудача разрушит предмет · рискует каждый из {0}", ids.size()),
                  "grow commerce-short item-enchant-risk-text");
  // The lookup with at() cannot miss here: for a single id, RiskOf returns Breaks only after
  // finding its reward. Several items may leave different things behind, so no loot is shown for
  // them.
  const ItemEnchantFailReward left = ids.size() == 1 ? store.FailRewards().at(ids.front()) : ItemEnchantFailReward{};
  if (left.itemId > 0 && left.count > 0) {
    const Ref<Element> loot = ToolkitUI::Box(row, "row item-enchant-risk-loot");
    slot.items.Picture(loot, left.itemId, "item-enchant-risk-icon");
    ToolkitUI::Text(loot, "×" + ServiceAmount(left.count), "item-enchant-risk-count");
    // The tooltip text is made later, when this function has returned, so the handler keeps its
    // own copy of the reward.
    const auto tip = [this, left] {
      return TooltipText{slot.items.labels.ItemTitle(left.itemId),
                         L::F("Останется после разрушения: {0}", ServiceAmount(left.count)), /*titleIsMarkup=*/true};
    };
    slot.toolkit.Tip(loot, tip, {.showOnTap = true});
  }
  slot.toolkit.Tip(row, [] {
    return TooltipText{L::T("Риск разрушения"), L::T("Разрушенный предмет исчезает навсегда, его заточка теряется. "
                                                     "Взамен остаются только кристаллы.")};
  });
}

// Unlike BuildRisk, this writes a line for an unknown risk too and styles it as a warning; only
// Risk::None gets the reassuring style.
void ItemEnchantWindow::BuildPromptRisk(Parent prompt, const Ids& ids, int goal) const {
  const Risk risk = RiskOf(ids, goal);
  const bool safe = risk == Risk::None;
  ToolkitUI::Text(prompt,
                  safe                    ? L::T("При неудаче предмет останется, но заточка может снизиться.")
                  : risk == Risk::Unknown ? L::T("Обычный свиток разрушает предмет при неудаче.")
                  : ids.size() < 2
                      ? L::T("Внимание: при неудаче предмет исчезнет навсегда, останутся только кристаллы.")
                      : L::F("Внимание: каждая неудача уничтожает предмет навсегда — останутся только кристаллы. "
                             "Рискует каждый из {0}.",
                             ids.size()),
                  safe ? "window-prompt-text item-enchant-prompt-safe"
                       : "window-prompt-text commerce-short item-enchant-prompt-risk")
      ->SetName("item-enchant-prompt-risk");
}

void ItemEnchantWindow::BuildPromptItems(Parent prompt, const Ids& ids, std::size_t limit) {
  const Ref<Element> row = ToolkitUI::Box(prompt, "row wrap item-enchant-prompt-items");
  std::size_t shown = 0;
  for (const std::int32_t id : ids) {
    const InventoryItem* item = Bag().FindItem(id);
    // Items that have left the bag are skipped without using up a place.
    if (!item || shown == limit) continue;
    slot.items.Cell(row, *item, "")->AddClass("bench-tile item-enchant-prompt-slot");
    ++shown;
  }
  // Twelve ids with a limit of 8 show 8 cells and "+4". If the ids fit the limit, no number
  // appears, even when some of them are missing from the bag.
  if (shown < ids.size() && ids.size() > limit)
    ToolkitUI::Text(row, Concat('+', ids.size() - shown), "item-enchant-mass-prompt-more");
}

// ---- Single items

void ItemEnchantWindow::BuildSingle(const ToolkitWindow& window, Parent stage, Parent side) {
  // The target, the risk and the status share one scrolling area, while the buttons are placed
  // outside it and stay in view.
  const Ref<Element> middle = ToolkitUI::Scroll(stage, "bench-middle item-enchant-middle");
  BuildBatch(middle);
  // Goal 0 asks for the risk of one attempt on each item, not of a run up to a level.
  BuildRisk(middle, batch.Items(), /*goal=*/0);
  BuildStatus(middle);

  // Shared by both start buttons. They need a scroll, at least one chosen item and an open,
  // settled state in which no attempt or cancellation is pending.
  const bool enabled = Scrolls() >= 1 && batch.Settled() && !batch.Running() && store.Pending() != Pending::Attempt &&
                       store.Pending() != Pending::Cancel && store.IsOpen() && store.ScrollItemId() >= 1 &&
                       !store.Uncertain() && !batch.Items().empty();
  const Ref<Element> actions = ToolkitUI::Box(stage, "row commerce-actions item-enchant-actions");
  // The stop button takes the place and the name of the automatic one. The button for one attempt
  // stays visible, disabled by the condition above.
  if (batch.Running()) {
    SetSubject(slot.toolkit.Button(actions, L::T("Стоп"), [this] { batch.StopSoon(); },
                                   {.name = "item-enchant-auto", .classes = "item-enchant-stop"}),
               "stop");
  } else {
    slot.toolkit.Button(actions, L::T("Авто"), [this] { batch.Ask(true); },
                        {.name = "item-enchant-auto", .classes = "item-enchant-auto", .enabled = enabled});
  }
  // With a remembered answer, a repeated press would risk the result of the first, unseen. So the player has to pause
  // after each result.
  SetSubject(slot.toolkit.Button(actions, L::T("Заточить"), [this] { batch.Ask(false); },
                                 {.name = "item-enchant-confirm",
                                  .kind = ButtonKind::Primary,
                                  .classes = "item-enchant-go",
                                  .enabled = enabled}),
             Concat(Scrolls()));
  BuildTiles(side);
  // Both start buttons go through batch.Ask; the prompt is drawn while the batch reports that it
  // is asking.
  if (batch.Asks()) BuildPrompt(window);
}

void ItemEnchantWindow::BuildBatch(Parent stage) {
  const Ref<Element> target = ToolkitUI::Box(stage, "item-enchant-target");
  target->SetName("item-enchant-selected-target");
  const Ref<Element> row = ToolkitUI::Box(target, "row item-enchant-batch");
  // Draws a fixed number of places, so the row keeps its shape however many items are chosen.
  for (int i = 0; i < EnchantBatch::Limit; ++i) {
    const std::int32_t id = i < std::ssize(batch.Items()) ? batch.Items()[i] : 0;
    const InventoryItem* item = Bag().FindItem(id);
    // Covers unused places as well as a chosen item that has left the bag.
    if (!item) {
      const Ref<Element> empty =
          ToolkitUI::Box(row, "item-cell bench-tile item-enchant-batch-slot item-enchant-batch-empty");
      ToolkitUI::Text(empty, "+", "bench-plus item-enchant-batch-plus");
      continue;
    }
    const Ref<ui::Button> cell = slot.items.Tile(row, *item,
                                                 {.name = Concat("item-enchant-batch-", id),
                                                  .classes = "bench-tile item-enchant-batch-slot",
                                                  .enabled = !batch.Running(),
                                                  .tap = [this, id] { batch.Toggle(id); }});
    cell->ToggleClass("item-enchant-batch-focus", id == batch.Focus());
    // The active mark needs a run, because the batch's current item means nothing to the player
    // outside one.
    cell->ToggleClass("selected item-enchant-batch-active", batch.Running() && id == batch.Current());
    // Every outcome other than a success gets the failure style, whether the item was kept or
    // broken.
    if (const auto outcome = batch.Outcomes().find(id); outcome != batch.Outcomes().end())
      cell->AddClass(outcome->second.result.Success() ? "item-enchant-batch-success" : "item-enchant-batch-fail");
    // Tests whether a chance is known, not its value, so a known chance of zero still gets its
    // badge.
    if (const auto chance = batch.ChanceOf(id))
      ToolkitUI::Ignored(ToolkitUI::Text(cell, ChanceText(*chance), "badge count item-enchant-batch-chance"));
  }
  if (batch.Items().empty()) ToolkitUI::Text(target, L::T("Выберите до 5 предметов"), "dim item-enchant-target-name");
}

void ItemEnchantWindow::BuildStatus(Parent stage) const {
  const Ref<Element> status = ToolkitUI::Box(stage, "bench-line item-enchant-status");
  const auto [outcome, good] = OutcomeOf(store, batch);
  const Ref<Label> result = ToolkitUI::Text(status, outcome, "item-enchant-result");
  result->SetName("item-enchant-result");
  result->Show(!outcome.empty());
  // Toggled instead of added, so the class goes away when there is no outcome to tell.
  stage->ToggleClass("item-enchant-told", !outcome.empty());
  if (!outcome.empty())
    result->AddClass(good ? "gain item-enchant-result-success" : "commerce-short item-enchant-result-fail");
  const bool settled = batch.Settled();
  // The order decides which message wins: a run comes first, then the check of a target, then
  // waiting for an answer. The lack of scrolls is mentioned only when nothing is pending.
  if (batch.Running()) {
    ToolkitUI::Text(status, batch.Automatic() ? L::F("Автозаточка до +{0}…", batch.Goal()) : L::T("Заточка…"),
                    "dim item-enchant-progress")
        ->SetName("item-enchant-progress");
  } else if (store.Pending() == Pending::Target) {
    ToolkitUI::Text(status, L::T("Проверка…"), "dim item-enchant-chance")->SetName("item-enchant-chance");
  } else if (!settled || store.Pending() == Pending::Attempt) {
    ToolkitUI::Loading(status);
  } else if (Scrolls() < 1 && store.ScrollItemId() >= 1 && store.Pending() == Pending::None) {
    ToolkitUI::Text(status, L::T("Свитки закончились"), "commerce-short item-enchant-hint");
  }
}

void ItemEnchantWindow::BuildTiles(Parent side) {
  const Ref<Element> list = ToolkitUI::Scroll(side, "commerce-scroll item-enchant-list");
  list->SetName("item-enchant-scroll");
  const std::vector<InventoryItem> candidates = Candidates();
  if (candidates.empty()) {
    // An empty list has two reasons, and the text depends on whether a scroll is armed at all.
    ToolkitUI::EmptyState(
        list, store.ScrollItemId() >= 1 ? L::T("Нет подходящих предметов") : L::T("Сначала выберите свиток"), "bag");
    return;
  }
  // Taps are closed during a run and while the state is unsettled, since they would change the
  // list that is being worked on.
  const bool open = !batch.Running() && Scrolls() >= 1 && batch.Settled() && store.IsOpen() && !store.Uncertain();
  const Ref<Element> grid = ToolkitUI::Box(list, "row wrap item-enchant-grid");
  // The candidates are a local copy that is gone after this call, so the handler captures the
  // object id by value.
  for (const InventoryItem& item : candidates) {
    // The position in the batch gives the badge number, counted from one: the item at index 2
    // shows 3. When the batch is full, chosen tiles stay enabled so that they can still be tapped,
    // while the others are disabled.
    const auto place = std::ranges::find(batch.Items(), item.objectId);
    const bool chosen = place != batch.Items().end();
    const Ref<ui::Button> tile =
        slot.items.Tile(grid, item,
                        {.name = Concat("item-enchant-select-", item.objectId),
                         .classes = chosen ? "bench-tile item-enchant-tile selected item-enchant-tile-selected"
                                           : "bench-tile item-enchant-tile",
                         .enabled = open && (chosen || batch.Items().size() < EnchantBatch::Limit),
                         .tap = [this, id = item.objectId] { batch.Toggle(id); }});
    if (chosen)
      ToolkitUI::Ignored(
          ToolkitUI::Text(tile, Concat(place - batch.Items().begin() + 1), "badge count item-enchant-tile-order"));
  }
}

void ItemEnchantWindow::BuildPrompt(const ToolkitWindow& window) {
  // Fixed when the prompt is built and captured by the accept handler, so the tap starts the kind
  // of run that the prompt describes.
  const bool toGoal = batch.AsksAutomatic();
  const Ids& ids = batch.Items();
  const Ref<Element> prompt = orvessa::BuildPrompt(slot.toolkit, window,
                                                   {.name = "item-enchant-prompt",
                                                    .title = toGoal ? L::T("Автозаточка") : L::T("Заточка"),
                                                    .close = [this] { batch.CloseAsk(); }});
  // The risk does not scroll: on a phone it would be out of sight.
  BuildPromptRisk(prompt, ids, toGoal ? batch.Goal() : 0);
  const Ref<Element> content = ToolkitUI::Scroll(prompt, "window-prompt-content");
  BuildPromptItems(content, ids, EnchantBatch::Limit);
  // Null for several items, and also for a single one that is no longer in the bag; the uses below
  // allow for both.
  const InventoryItem* only = ids.size() == 1 ? Bag().FindItem(ids.front()) : nullptr;
  if (only) {
    // Relies on BuildPromptItems having created this row just before.
    content->Find(".item-enchant-prompt-items")->AddClass("item-enchant-prompt-named");
    ToolkitUI::RichText(content, slot.items.labels.ItemTitle(only->itemId, only->enchant), "item-enchant-prompt-item");
  }
  if (toGoal) {
    BuildGoal(content);
  } else {
    // One item at +4 is offered as +5. For several, the number of items is also the number of
    // scrolls, as each gets one attempt.
    ToolkitUI::Text(content,
                    ids.size() > 1 ? L::F("Предметов: {0} — по одной попытке на каждый. Свитков уйдёт: {0}", ids.size())
                                   : L::F("Заточить до +{0}?", only ? only->enchant + 1 : 1),
                    "window-prompt-text item-enchant-prompt-detail");
  }
  // An automatic run offers no remembered choice, so the reference stays empty and the handler
  // tests it before reading the value.
  const Ref<Toggle> remember =
      toGoal ? Ref<Toggle>() : PromptToggle(content, L::T("Запомнить выбор"), "item-enchant-remember");

  const Ref<Element> buttons = ToolkitUI::Box(prompt, "row commerce-actions item-enchant-prompt-buttons");
  slot.toolkit.Button(buttons, L::T("Отмена"), [this] { batch.CloseAsk(); }, {.name = "item-enchant-prompt-cancel"});
  // The risk is computed while the prompt is built, for one attempt on each item. What the player
  // agrees to is therefore the risk at that moment, not one that was learned later.
  const auto start = [this, toGoal, remember, risk = RiskOf(ids, 0)] {
    // The window may have been closed, or the character may have left the world, between building
    // the prompt and the tap.
    if (!Shown()) return;
    if (remember && remember->Value()) batch.agreed = risk;
    batch.Start(toGoal);
  };
  slot.toolkit.Button(buttons, toGoal ? L::T("Начать") : L::T("Заточить"), start,
                      {.name = "item-enchant-prompt-accept",
                       .kind = ButtonKind::Confirm,
                       .classes = "item-enchant-prompt-go",
                       .enabled = !ids.empty() && Scrolls() > 0});
}

void ItemEnchantWindow::BuildGoal(Parent prompt) {
  constexpr int Presets[] = {4, 6, 8, 10, 12, 16};
  // The lowest useful goal is one above the lowest item. With items at +3 and +7 it is 4, because
  // the first can still gain a level.
  const int goal = batch.Goal(), least = batch.LowestLevel() + 1;
  const Ref<Element> stepper = ToolkitUI::Box(prompt, "row item-enchant-stepper");
  ToolkitUI::Text(stepper, L::T("Точить до уровня:"), "grow item-enchant-prompt-detail");
  // Both steps start from the goal that is displayed, captured by value. The buttons are disabled
  // at the ends, so they stay between the lowest useful goal and HighestGoal.
  slot.toolkit.Button(stepper, "−", [this, goal] { batch.SetGoal(goal - 1); },
                      {.name = "item-enchant-target-down", .classes = "item-enchant-step", .enabled = least < goal});
  ToolkitUI::Text(stepper, Concat('+', goal), "commerce-total item-enchant-step-value")
      ->SetName("item-enchant-target-value");
  slot.toolkit.Button(
      stepper, "+", [this, goal] { batch.SetGoal(goal + 1); },
      {.name = "item-enchant-target-up", .classes = "item-enchant-step", .enabled = goal < HighestGoal});
  const Ref<Element> presets = ToolkitUI::Box(prompt, "row wrap item-enchant-presets");
  for (const int level : Presets) {
    // Presets that the lowest item has already reached are left out: if it is at +6, the first one
    // offered is 8.
    if (level < least) continue;
    slot.toolkit.Button(presets, Concat('+', level), [this, level] { batch.SetGoal(level); },
                        {.name = Concat("item-enchant-preset-", level),
                         .classes = level == goal ? "item-enchant-preset selected" : "item-enchant-preset"});
  }
  ToolkitUI::Text(prompt, L::F("Каждый круг — по свитку на предмет. Свитков: {0}", ServiceAmount(Scrolls())),
                  "dim window-prompt-text item-enchant-prompt-note");
}

}  // namespace orvessa
