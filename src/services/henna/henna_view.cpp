/*
 * Draws the henna window from the store, the bag and the current selection. Build makes a side
 * list with two tabs, dyes and drawn symbols, and a stage that shows the selected offer or,
 * without one, just the slots. Effects come from two sources: parsed out of the dye's name for
 * rows, and from the server's details for the full stat table. Presses go back to SelectHenna and
 * ApplyHenna, and buttons are disabled while the store has a request pending.
 */
#include "engine/ui/subject.h"
#include "runtime/numbers.h"
#include "services/henna/henna_label.h"
#include "services/henna/henna_window.h"
#include "windows/shared/amounts.h"
#include "windows/shared/item_views.h"

namespace orvessa {
namespace {

using Parent = ToolkitUI::Parent;

// Added to the symbol's id, gives the dye of a symbol that is not on offer.
constexpr std::int32_t HennaSymbolDyeOffset = 4444;

Ref<Element> HennaChips(Parent parent, const HennaLabel::Changes& changes) {
  const Ref<Element> row = ToolkitUI::Box(parent, "row wrap henna-chips");
  for (const auto& [name, value] : changes) {
    // The sign is written separately from the magnitude, so +1 reads "INT +1" and zero gets no
    // sign. The value is widened before std::abs because the lowest int has no positive
    // counterpart in int.
    ToolkitUI::Text(row,
                    Concat(name,
                           value > 0   ? " +"
                           : value < 0 ? " −"
                                       : " ",
                           std::abs(std::int64_t(value))),
                    "henna-chip")
        ->AddClass(value > 0   ? "gain"
                   : value < 0 ? "commerce-short"
                               : "dim");
  }
  return row;
}

void HennaAmount(ItemViews& items, Parent parent, std::int32_t itemId, std::string_view text, bool lacking = false) {
  const Ref<Element> row = ToolkitUI::Box(parent, "row henna-amount");
  items.Picture(row, itemId, "henna-inline-icon");
  ToolkitUI::Text(row, text, lacking ? "commerce-short" : "");
}

// Adds a dye's row: its name, and below it its effect.
Ref<Element> DyeRow(ItemViews& items, Parent list, ItemRow row) {
  // The label is split first, so the title shows the bare name and the bracketed effect goes into
  // chips under it.
  const HennaLabel label = HennaLabel::Parse(items.labels.Item(row.itemId));
  row.title = label.name;
  const Ref<Element> element = items.Row(list, std::move(row));
  HennaChips(element->Find(".commerce-item-text"), label.changes);
  return element;
}

void BuildStats(Parent pick, const HennaDetails& details) {
  const Ref<Element> grid = ToolkitUI::Box(pick, "row wrap henna-stats");
  grid->SetName("henna-stats");
  for (const HennaStat& stat : details.stats) {
    // These two stats are left out only when both values are zero; a symbol that raises one from 0
    // still shows it.
    if ((stat.name == "LUC" || stat.name == "CHA") && stat.current == 0 && stat.result == 0) continue;
    const Ref<Element> cell = ToolkitUI::Box(grid, "henna-stat");
    cell->SetName("henna-stat-" + ToLower(stat.name));
    ToolkitUI::Text(cell, stat.name, "dim henna-stat-name");
    // An unchanged stat shows one number, a changed one both, such as 20→21, coloured by the sign
    // of the difference.
    ToolkitUI::Text(cell, stat.Delta() == 0 ? Concat(stat.current) : Concat(stat.current, "→", stat.result),
                    stat.Delta() > 0   ? "gain"
                    : stat.Delta() < 0 ? "commerce-short"
                                       : "");
  }
}

}  // namespace

WindowFrame HennaWindow::Frame() const {
  return {.title = L::T("Татуировки"), .sheet = "MobileInterface/Henna", .name = "npc-henna-service"};
}

// The offer's own item id wins. Without an offer the id is computed: symbol 10 gives 10 + 4444 =
// 4454. The addition saturates, so an extreme id from the server cannot overflow.
std::int32_t HennaWindow::HennaDye(std::int32_t symbolId) const {
  const HennaOffer* offer = store.FindOffer(symbolId);
  return offer ? offer->itemId : AddSaturating(symbolId, HennaSymbolDyeOffset);
}

void HennaWindow::Build(const ToolkitWindow& window) {
  const Ref<Element> columns = ToolkitUI::Box(window.body, "commerce-trade-columns henna-layout");
  const Ref<Element> side = ToolkitUI::Box(columns, "commerce-available henna-side");
  const Ref<Element> stage = ToolkitUI::Box(columns, "commerce-offers henna-stage");
  const HennaOffer* offer = SelectedOffer();
  // Keeps the fallback choice, so a later build stays on this offer while it exists, even if
  // another one would then come first.
  if (offer) selected = offer->symbolId;

  const Ref<TabBar> tabs = slot.toolkit.Tabs(
      side,
      {Concat(L::T("Краски"), ' ', store.Offers().size()),
       Concat(L::T("Нанесённые"), ' ', store.Installed().size(), '/', HennaStore::SlotCount)},
      int(tab), [this](int index) { tab = Tab(index); }, "henna-tabs");
  tabs->Header(int(Tab::Dyes))->SetName("henna-tab-dyes");
  tabs->Header(int(Tab::Installed))->SetName("henna-tab-installed");
  const Ref<Element> list = ToolkitUI::Scroll(side, "commerce-scroll henna-list");
  if (tab == Tab::Installed) {
    BuildInstalled(list);
  } else if (store.Offers().empty()) {
    ToolkitUI::EmptyState(list, L::T("Нет подходящих красок"), "crest",
                          L::T("Подходят краски из инвентаря для вашего класса."));
  } else {
    // Compared by address, so no more than one row is marked as chosen. With no selected offer the
    // loop is not reached, because the list is empty.
    for (const HennaOffer& each : store.Offers()) BuildOffer(list, each, &each == offer);
  }
  const Ref<Element> foot = ToolkitUI::Box(side, "row henna-foot");
  ToolkitUI::Text(foot, L::T("В сумке:"), "commerce-summary-label");
  HennaAmount(slot.items, foot, OstraItemId, ServiceAmount(Bag().Ostra()));

  stage->SetName("henna-stage");
  // BuildPick draws the slots itself, so the lines below are only for a window without offers.
  if (offer) return BuildPick(stage, *offer);
  BuildSlots(stage);
  ToolkitUI::Text(stage, L::T("Выберите краску в списке"), "dim henna-pick-head");
}

void HennaWindow::BuildOffer(Parent list, const HennaOffer& offer, bool chosen) {
  // The tap keeps a copy of the id and not the offer, because it runs after this build and the
  // store's offers may have changed by then.
  const Ref<Element> row = DyeRow(slot.items, list,
                                  {.name = Concat("henna-offer-", offer.symbolId),
                                   .itemId = offer.itemId,
                                   .chosen = chosen,
                                   .tap = [this, id = offer.symbolId] { SelectHenna(id).Detach(); }});
  row->SetEnabled(!store.Pending());
  // An offer for another class is greyed but can still be selected; the stage then gives the
  // reason from Obstacle and disables the button.
  row->ToggleClass("henna-row-unusable", !offer.eligible);
  if (!offer.eligible) ToolkitUI::Text(row->Find(".henna-chips"), L::T("не для вашего класса"), "dim henna-chip");
  const std::int64_t held = ServiceItemCount(Bag(), offer.itemId);
  const Ref<Element> cost = ToolkitUI::Box(row, "henna-row-cost");
  // Shows held against needed: 7 dyes of 10 reads "7 / 10" and is marked as lacking. Holding
  // exactly the needed count is enough.
  HennaAmount(slot.items, cost, offer.itemId, Concat(ServiceAmount(held), " / ", ServiceAmount(offer.count)),
              held < offer.count);
  HennaAmount(slot.items, cost, OstraItemId, CompactAmount(offer.price), Bag().Ostra() < offer.price);
}

void HennaWindow::BuildInstalled(Parent list) const {
  // Not yet received and received but empty are different states: only the second may tell the
  // player that there are no tattoos.
  if (!store.InstalledKnown()) {
    ToolkitUI::EmptyState(list, L::T("Сведения о татуировках ещё не получены"), "crest");
  } else if (store.Installed().empty()) {
    ToolkitUI::EmptyState(list, L::T("Татуировок нет"), "crest", L::T("Выберите краску на вкладке «Краски»."));
  }
  for (const InstalledHenna& symbol : store.Installed()) {
    // Rows are named by their place in the list and not by symbol id, so a symbol drawn twice
    // still gets two distinct names.
    const Ref<Element> row = DyeRow(
        slot.items, list, {.name = Concat("henna-installed-", list->Count() + 1), .itemId = HennaDye(symbol.symbolId)});
    row->ToggleClass("henna-row-unusable", !symbol.active);
    ToolkitUI::Text(row, symbol.active ? L::T("Действует") : L::T("Не действует"),
                    symbol.active ? "henna-state gain" : "henna-state commerce-short");
  }
}

// Draws the fixed number of slots, filled from the left in the order of store.Installed(), and
// then the sum of bonuses. Both the empty stage and BuildPick use it.
void HennaWindow::BuildSlots(Parent stage) const {
  const Ref<Element> row = ToolkitUI::Box(stage, "row henna-slots");
  for (int i = 0; i < HennaStore::SlotCount; ++i) {
    const Ref<Element> cell = ToolkitUI::Box(row, "commerce-icon henna-slot");
    cell->SetName(Concat("henna-slot-", i + 1));
    // A slot without a symbol stays an empty cell. std::ssize keeps the comparison signed, like i.
    if (i >= std::ssize(store.Installed())) continue;
    const InstalledHenna symbol = store.Installed()[i];
    const std::int32_t dye = HennaDye(symbol.symbolId);
    slot.items.Picture(cell, dye, "commerce-icon-image");
    cell->ToggleClass("henna-slot-inactive", !symbol.active);
    // The tip's text is made later, when the loop's locals are gone, so dye and active are
    // captured by value; only the long-lived item views are held by reference.
    const auto tip = [&items = slot.items, dye, active = symbol.active] {
      return TooltipText{items.labels.ItemTitle(dye),
                         active ? L::T("Действует") : L::T("Не действует для текущего класса"), /*titleIsMarkup=*/true};
    };
    slot.toolkit.Tip(cell, tip, {.showOnTap = true});
  }
  HennaLabel::Changes totals;
  for (const HennaStat& bonus : store.Bonuses()) {
    // Zero bonuses are dropped, so an empty list below really means that there is nothing to show.
    if (bonus.result != 0) totals.emplace_back(bonus.name, bonus.result);
  }
  const Ref<Element> chips = HennaChips(row, totals);
  chips->AddClass("henna-totals");
  if (totals.empty())
    ToolkitUI::Text(chips, store.InstalledKnown() ? L::T("Бонусов нет") : L::T("Слоты ещё не получены"),
                    "dim henna-chip");
}

void HennaWindow::BuildPick(Parent stage, const HennaOffer& offer) {
  const HennaLabel label = HennaLabel::Parse(slot.items.labels.Item(offer.itemId));
  const Ref<Element> pick = ToolkitUI::Scroll(stage, "commerce-scroll henna-pick");
  BuildSlots(pick);
  const Ref<Element> head = ToolkitUI::Box(pick, "row henna-pick-head");
  slot.items.Icon(head, offer.itemId);
  ToolkitUI::Text(head, label.name, "commerce-heading henna-pick-name");
  // Details are read only after ShowsDrawDetailsOf has confirmed that they belong to this offer.
  // Until then a loading sign stands in for a running request, and otherwise the effect parsed
  // from the name.
  if (store.ShowsDrawDetailsOf(offer.symbolId)) {
    BuildStats(pick, *store.Details());
  } else if (store.Operation() == HennaOperation::Details) {
    ToolkitUI::Loading(pick);
  } else {
    HennaChips(pick, label.changes);
  }

  const std::string obstacle = Obstacle(offer);
  // While the symbol is being drawn the progress text takes precedence over any obstacle, so the
  // two never appear together.
  if (store.Operation() == HennaOperation::Draw) {
    ToolkitUI::Text(stage, L::T("Наносим татуировку…"), "dim henna-status");
  } else if (!obstacle.empty()) {
    ToolkitUI::Text(stage, obstacle, "commerce-short henna-status");
  }
  const Ref<Element> actions = ToolkitUI::Box(stage, "row commerce-actions henna-actions"),
                     cost = ToolkitUI::Box(actions, "henna-cost");
  cost->SetName("henna-cost");
  HennaAmount(slot.items, cost, OstraItemId, ServiceAmount(offer.price), Bag().Ostra() < offer.price);
  HennaAmount(slot.items, cost, offer.itemId, "× " + ServiceAmount(offer.count),
              ServiceItemCount(Bag(), offer.itemId) < offer.count);
  // The button works before any details have arrived: ApplyHenna then asks for them first and
  // draws once they come.
  SetSubject(slot.toolkit.Request(
                 actions, L::T("Нанести"), [this, id = offer.symbolId] { return ApplyHenna(id); },
                 {.name = "henna-go", .kind = ButtonKind::Confirm, .enabled = !store.Pending() && obstacle.empty()}),
             Concat(offer.symbolId));  // the next symbol takes the place of one whose dye has run out
}

}  // namespace orvessa
