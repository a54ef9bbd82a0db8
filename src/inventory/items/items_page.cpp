/*
 * Builds the inventory window: worn items beside a bag with tabs, and the purse and weight below.
 * Key names what forces a rebuild, while counts, meters and money are refreshed in place by timers
 * on their elements. A cell turns touches into Select, which opens the item's card, or into
 * UseItem. The chosen tab, the selected item and a tap that waits for its second are kept in the
 * page, so they survive a rebuild that replaces the cells. Choosing a tab clears the latter two.
 */
#include "inventory/items/items_page.h"

#include <algorithm>
#include <cmath>

#include "data/tables/recipe_definitions.h"
#include "inventory/items/item_card.h"
#include "measure/stall_stage_log.h"
#include "protocol/localization.h"
#include "runtime/text.h"
#include "settings/sound/game_audio_settings.h"
#include "state/henna/henna_store.h"
#include "ui/toolkit/character_stat_view.h"
#include "ui/toolkit/toolkit_glyph.h"
#include "windows/shared/amounts.h"
#include "windows/shared/item_views.h"

namespace orvessa {
namespace {

constexpr double CellRefreshSeconds = 0.15, WealthRefreshSeconds = 0.25;
constexpr double HoldSeconds = 0.42, DoubleTapSeconds = 0.26;
// The distance from the point of the press beyond which a touch counts as scrolling.
constexpr float TapSlack = 10;
constexpr int HennaDyeOffset = 4444, TessarItemId = 91663;

// A single tap or a hold calls `show`, a double tap calls `use`; a finger that moves only scrolls.
// `tapped` is the item whose tap waits for a second one. It outlives the cell, so that a rebuild does not lose a tap.
void ListenForTaps(const Ref<Element>& cell, std::int32_t id, std::int32_t& tapped, const std::function<void()>& show,
                   std::function<void()> use) {
  // Shared by the handlers of one cell. The running hold timer doubles as the sign that the touch
  // can still become a tap.
  struct Press {
    int pointer = 0;
    Vec2 origin{0, 0};
    Timer hold, tap;
  };
  const auto press = std::make_shared<Press>();
  // Postpones the single tap until a second one is ruled out. There is one `tapped` for the page,
  // so a tap on another item within the interval takes it over, and the timer of the first cell
  // then finds a foreign id and shows nothing.
  const auto awaitSecond = [=, &tapped] {
    tapped = id;
    press->tap = cell->After(DoubleTapSeconds, [=, &tapped] {
      if (tapped != id) return;
      tapped = 0;
      show();
    });
  };
  // This cell replaces one that was tapped just before a rebuild, so the wait starts again here
  // with the full interval.
  if (tapped == id) awaitSecond();
  cell->On<PointerDown>(
      [=](PointerDown& event) {
        // While one finger is being followed, another must not replace its pointer and origin.
        if (press->hold.IsRunning()) return;
        press->pointer = event.pointer;
        press->origin = event.position;
        press->hold = cell->After(HoldSeconds, show);
      },
      Phase::TrickleDown);
  cell->On<PointerMove>(
      [press](PointerMove& event) {
        // Pausing the hold also prevents the tap, because the release below requires a running
        // timer.
        if (event.pointer == press->pointer && glm::distance(event.position, press->origin) > TapSlack)
          press->hold.Pause();
      },
      Phase::TrickleDown);
  cell->On<PointerUp>(
      [=, &tapped, use = std::move(use)](PointerUp& event) {
        // The timer has stopped if the hold already opened the card, the finger moved too far or
        // the touch was cancelled; the release then means nothing more.
        if (event.pointer != press->pointer || !press->hold.IsRunning()) return;
        press->hold.Pause();
        // The second tap counts only while the wait of this very item is running; otherwise it is
        // a first tap.
        if (tapped != id || !press->tap.IsRunning()) return awaitSecond();
        // Without this the waiting single tap would still open the card after the item was used.
        press->tap.Pause();
        tapped = 0;
        use();
      },
      Phase::TrickleDown);
  cell->On<PointerCancel>([press] { press->hold.Pause(); });
}

Ref<Element> WealthGroup(ToolkitUI::Parent footer, std::string hint) {
  const Ref<Element> group = ToolkitUI::Box(footer, "inventory-wealth-group");
  group->tooltip = std::move(hint);
  return group;
}

// Returns nullopt until the server has sent both figures.
std::optional<int> LoadPercent(const WorldEntity* player) {
  if (!player) return std::nullopt;
  // The substitutes -1 and 0 stand for missing figures and are both rejected below, where a
  // maximum of 0 is ruled out as a divisor too.
  const int load = player->characterStats.currentLoad.value_or(-1),
            most = player->characterStats.maximumLoad.value_or(0);
  if (load < 0 || most < 1) return std::nullopt;
  // A load of 500 out of 2000 gives 25. The cap at 999 limits the text to three digits.
  return int(std::min(std::nearbyint(float(load) * 100 / float(most)), 999.f));
}

}  // namespace

// The page serves two panel tabs. Besides the title, they differ in the name and meters that Build
// adds for the character tab.
WindowFrame ItemsPage::Frame() const {
  return {.title = slot.Tab() == PanelTab::Character ? L::T("Экипировка") : L::T("Инвентарь"),
          .name = "panel-inventory",
          .classes = "inventory-window"};
}

// Counts and enchantments are not part of the key: the cells update them by themselves.
void ItemsPage::Key(ViewKey& key) const {
  const InventorySkillsStore& bag = slot.Bag();
  // The worn ids are collected again only when the store holds another snapshot, so an unchanged
  // bag is not scanned at each call.
  if (wornSource != bag.Items()) {
    wornSource = bag.Items();
    worn.clear();
    for (const auto& [id, item] : *wornSource) {
      if (item->equipped) worn.push_back(id);
    }
  }
  key.Add(itemCategory, equipmentPage, bag.ItemSetRevision(), bag.Equipment(), bag.OccupiedSlots(),
          bag.InventoryLimit(), bag.SnapshotPending(), CrystallizeLevel(bag), hennas.Revision());
  // Putting an item on or taking it off moves it between the two halves of the window, so the worn
  // ids must force a rebuild.
  for (const std::int32_t id : worn) key.Add(id);
}

void ItemsPage::Choose(BagTab tab) {
  itemCategory = tab;
  // Clearing the tapped item also disarms a waiting single tap, which would otherwise open the
  // card of an item from the previous tab.
  selectedItem = tappedItem = 0;
  grid.ResetScroll();
  toolkit.HideTooltip();
}

void ItemsPage::Build(const ToolkitWindow& window) {
  const auto stall = StallStageLog::Begin("ui.inventory.build", "sync", Concat("items=", slot.Bag().Items()->size()));
  BuildCounter(window);
  window.body->AddClass("inventory-body");
  BuildEquipment(ToolkitUI::Box(window.body, "equipment"));
  const Ref<Element> column = ToolkitUI::Box(window.body, "grow inventory-grid-column");
  if (slot.Tab() == PanelTab::Character && slot.Player()) BuildWearer(column);
  BuildBag(column);
  BuildWealthFooter(column);
}

void ItemsPage::BuildCounter(const ToolkitWindow& window) {
  const InventorySkillsStore& bag = slot.Bag();
  // Until the store reports occupied slots, the number of items stands in for them. A limit of 0
  // is left out, so the text is "45" and not "45 / 0".
  std::string text = Concat(bag.OccupiedSlots() > 0 ? bag.OccupiedSlots() : int(bag.Items()->size()));
  if (bag.InventoryLimit() > 0) text += Concat(" / ", bag.InventoryLimit());
  const Ref<Label> counter = ToolkitUI::Text(window.header, text, "inventory-counter");
  counter->tooltip = L::T("Занято ячеек / вместимость");
  window.PutBeforeCross(counter);
}

void ItemsPage::BuildEquipment(ToolkitUI::Parent parent) {
  toolkit.Tabs(
      parent, {L::T("Доспехи"), L::T("Бижутерия"), L::T("Особое")}, equipmentPage,
      [this](int page) { equipmentPage = page; }, "equipment-tabs");
  const Ref<Element> places = ToolkitUI::Box(ToolkitUI::Scroll(parent), "grid");
  const std::int32_t playerId = slot.windows.client.stores.world.PlayerId();
  for (const int index : EquipmentPosition::Page(equipmentPage)) {
    if (index == EquipmentPosition::Gap) {
      ToolkitUI::Box(places, "equipment-gap");
      continue;
    }
    const EquipmentPosition position = EquipmentPosition::At(index);
    // Skips talismans, agathions and stones that are empty and whose bracelet or brooch is not
    // worn.
    if (!position.Shown(slot.Bag(), playerId)) continue;
    const Ref<Element> place = ToolkitUI::Box(places, "equipment-cell");
    place->SetName(Concat("equipment-", index));
    if (const InventoryItem* item = position.Equipped(slot.Bag(), playerId)) {
      BuildCell(place, *item);
    } else {
      BuildEmptySlot(place, position.glyph, position.Label());
    }
    ToolkitUI::Text(place, position.Label(), "equipment-label");
  }
  // Tattoos share the grid of the first page and follow its last row.
  if (equipmentPage == 0) BuildHennaSlots(places);
}

void ItemsPage::BuildEmptySlot(ToolkitUI::Parent parent, std::string_view glyph, std::string title) {
  const Ref<Element> cell = ToolkitUI::Box(parent, "item-cell empty-slot");
  cell->Add<ToolkitGlyph>(glyph);
  toolkit.Tip(cell, [title] { return TooltipText{title, L::T("Ячейка свободна")}; }, {.showOnTap = true});
}

void ItemsPage::BuildHennaSlots(ToolkitUI::Parent places) {
  ToolkitUI::Box(places, "equipment-break");
  for (int index = 0; index < HennaStore::SlotCount; ++index) {
    const Ref<Element> place = ToolkitUI::Box(places, "equipment-cell");
    place->SetName(Concat("henna-slot-", index + 1));
    // Installed tattoos fill the places from the first on, and the remaining places are drawn
    // empty.
    if (index < std::ssize(hennas.Installed())) {
      const InstalledHenna henna = hennas.Installed()[index];
      const HennaOffer* offer = hennas.FindOffer(henna.symbolId);
      // The offer names the dye exactly. Without one the id is derived from the symbol, so symbol
      // 10 gives dye 4454; the unsigned sum avoids signed overflow for extreme ids.
      const int dye = offer ? offer->itemId : int(unsigned(henna.symbolId) + HennaDyeOffset);
      const Ref<Element> cell = ToolkitUI::Box(place, "item-cell henna-cell");
      cell->ToggleClass("henna-inactive", !henna.active);
      items.Picture(cell, dye, "item-image");
      const std::string text =
          henna.active ? L::T("Татуировка действует") : L::T("Татуировка неактивна для текущего класса");
      toolkit.Tip(cell, [this, dye, text] { return TooltipText{items.labels.Item(dye), text}; }, {.showOnTap = true});
    } else {
      BuildEmptySlot(place, "diamond", L::T("Татуировка"));
    }
    ToolkitUI::Text(place, Concat(L::T("Тату "), index + 1), "equipment-label");
  }
}

void ItemsPage::BuildWearer(ToolkitUI::Parent column) {
  const Ref<Label> name = ToolkitUI::Text(column, "", "title");
  const Ref<Element> row = ToolkitUI::Box(column, "character-meters");
  const Ref<Element> hp = ToolkitUI::Meter(row, "HP", 0, 0, "hp"), mp = ToolkitUI::Meter(row, "MP", 0, 0, "mp"),
                     cp = ToolkitUI::Meter(row, "CP", 0, 0, "cp");
  const auto refresh = [=, this] {
    const WorldEntity* player = slot.Player();
    // If the player is missing for a moment, the last figures stay on screen.
    if (!player) return;
    name->SetText(Concat(player->name, L::T(" · ур. "), player->level));
    ToolkitUI::SetMeter(hp, "HP", player->hp, player->maxHp);
    ToolkitUI::SetMeter(mp, "MP", player->mp, player->maxMp);
    ToolkitUI::SetMeter(cp, "CP", player->cp, player->maxCp);
  };
  refresh();
  row->Every(WealthRefreshSeconds, refresh);
}

void ItemsPage::BuildBag(ToolkitUI::Parent column) {
  // The titles must follow the order of BagTab, because a tab's index is cast to it. Crystallizing
  // is the last value, so it can be left out without shifting the others.
  std::vector titles{L::T("Все"), L::T("Снаряжение"), L::T("Припасы"), L::T("Ресурсы"), L::T("Прочее"), L::T("Квесты")};
  if (CrystallizeLevel(slot.Bag()) >= 1) titles.push_back(L::T("Кристаллизация"));
  // If the crystallizing tab was open and is no longer offered, the six remaining titles limit the
  // index to 5, the quests tab.
  itemCategory = std::min(itemCategory, BagTab(titles.size() - 1));
  toolkit.Tabs(column, std::move(titles), itemCategory, [this](int tab) { Choose(BagTab(tab)); }, "inventory-tabs");

  std::vector<Snapshot<InventoryItem>> matched = SortedItems(slot.Bag());
  std::erase_if(matched, [this](const auto& item) { return !InBagTab(*item, itemCategory); });
  if (const int count = int(matched.size())) {
    // The callback owns the filtered list, so the indexes that the grid asks for keep their
    // meaning until the next build, even if the bag changes. The count was read before the list is
    // moved away.
    grid.Build(
        column, "inventory-item-grid", count,
        [this, matched = std::move(matched)](ToolkitUI::Parent row, int index) { BuildCell(row, *matched[index]); });
    return;
  }
  const Ref<Element> empty = ToolkitUI::Box(column, "grow inventory-grid-empty");
  empty->SetName("inventory-empty-state");
  // An empty list may only mean that the items are still on their way, so it is not reported as an
  // empty bag yet.
  if (slot.Bag().SnapshotPending()) {
    ToolkitUI::Loading(empty);
  } else {
    ToolkitUI::EmptyState(empty,
                          itemCategory == BagAll           ? L::T("Предметов нет")
                          : itemCategory == BagCrystallize ? L::T("Нет предметов, которые можно кристаллизовать")
                                                           : L::T("В этой категории нет предметов"),
                          "bag");
  }
}

void ItemsPage::BuildCell(ToolkitUI::Parent parent, const InventoryItem& item) {
  const std::int32_t id = item.objectId;
  const Ref<ui::Button> cell = parent->Add<ui::Button>();
  cell->SetName(Concat("item-", id));
  cell->AddClass(Concat("item-cell inventory-grid-cell item-of-", item.itemId));
  cell->ToggleClass("equipped", item.equipped);
  cell->ToggleClass("selected", id == selectedItem);
  // After a rebuild the page must point to the new cell, or Select would remove the mark from the
  // old one and leave two cells marked.
  if (id == selectedItem) selectedCell = cell;
  if (const std::string grade = ToUpper(items.tooltips.Grade(item.itemId)); !grade.empty())
    cell->AddClass(ToolkitUI::GradeClass(grade));
  items.Picture(cell, item.itemId, "item-image");
  if (const RecipeDefinition* recipe = MobileRecipeDefinitions::Shared().ForRecipeItem(item.itemId))
    items.Picture(cell, recipe->productItemId, "inventory-recipe-product");

  const Ref<Label> enchant = ToolkitUI::Ignored(ToolkitUI::Text(cell, "", "badge"));
  const Ref<Label> count = ToolkitUI::Ignored(ToolkitUI::Text(cell, "", "badge count"));
  // The starting pair, no enchantment and a count of 1, matches the blank labels, so a plain
  // single item writes no text. The closure is copied into the timer after the first call and
  // takes the updated pair with it.
  auto refresh = [this, id, enchant, count, shown = std::pair<int, std::int64_t>(0, 1)]() mutable {
    const InventoryItem* now = slot.Bag().FindItem(id);
    // An item that has gone leaves its labels as they are; the change of the item set rebuilds the
    // page.
    if (!now || shown == std::pair<int, std::int64_t>(now->enchant, now->count)) return;
    shown = {now->enchant, now->count};
    enchant->SetText(now->enchant > 0 ? Concat('+', now->enchant) : "");
    count->SetText(now->count > 1 ? ShortCount(now->count) : "");
  };
  refresh();
  cell->Every(CellRefreshSeconds, refresh);
  ListenForTaps(
      cell, id, tappedItem, [this, cell, id] { Select(cell, id); },
      [this, id] {
        // A double tap does nothing while the crystallizing tab is open, also on worn items.
        // Elsewhere the click sounds only if the use was really requested.
        if (itemCategory != BagCrystallize && UseItem(slot, id)) GameAudioSettings::Click();
      });
}

void ItemsPage::Select(const Ref<Element>& cell, std::int32_t objectId) {
  if (selectedCell) selectedCell->RemoveClass("selected");
  selectedCell = cell;
  selectedItem = objectId;
  cell->AddClass("selected");
  // Worn items stay visible beside the crystallizing tab, but they open the usual card, because
  // they cannot be broken while worn.
  const bool breaks = itemCategory == BagCrystallize && !cell->HasClass("equipped");
  ShowItemCard(slot, cell, objectId, breaks ? ItemCommands::Crystallize : ItemCommands::Usual);
}

void ItemsPage::BuildWealthFooter(ToolkitUI::Parent column) {
  const Ref<Element> footer = ToolkitUI::Box(column, "inventory-wealth");
  footer->SetName("inventory-wealth");
  const auto purse = [&](int itemId, std::string hint) {
    const Ref<Element> group = WealthGroup(footer, std::move(hint));
    items.Picture(group, itemId, "inventory-wealth-icon");
    return ToolkitUI::Text(group, "", "inventory-wealth-value");
  };
  const Ref<Label> coins = purse(TessarItemId, "Tessar"), money = purse(OstraItemId, L::T("Остра"));
  const Ref<Element> weight = WealthGroup(footer, "");
  weight->Add<ToolkitGlyph>("weight")->SetName("inventory-weight-icon");
  const Ref<Element> bar = ToolkitUI::Box(weight, "inventory-weight"),
                     fill = ToolkitUI::Box(bar, "inventory-weight-fill");
  const Ref<Label> load = ToolkitUI::Text(bar, "", "inventory-weight-value");

  auto refresh = [=, this, key = ViewKey(), shown = std::int64_t(0)]() mutable {
    const WorldEntity* player = slot.Player();
    // The key covers the bag's contents and the character's figures; -1 stands for an absent
    // player, so that the arrival of one is noticed.
    key.Add(slot.Bag().ContentRevision(), player ? player->characterStats.revision : -1);
    // Stores the new key and compares the previous one in a single step, so an unchanged purse and
    // weight cost no text updates.
    if (const std::int64_t now = key.Finish(); std::exchange(shown, now) == now) return;
    coins->SetText(CharacterStatView::Number(ServiceItemCount(slot.Bag(), TessarItemId)));
    money->SetText(CharacterStatView::Number(slot.Bag().Ostra()));
    const std::optional<int> percent = LoadPercent(player);
    load->SetText(percent ? Concat(*percent, '%') : "—");
    // The bar stops at its full width while the text goes on: a load of 130 percent reads "130%"
    // over a full bar.
    fill->Set(style::Width, Percent(float(std::min(percent.value_or(0), 100))));
    weight->tooltip = L::T("Вес");
    // A percentage exists only if the player and both figures do, so the dereferences below need
    // no tests of their own.
    if (percent) {
      weight->tooltip += Concat(": ", CharacterStatView::Number(*player->characterStats.currentLoad), " / ",
                                CharacterStatView::Number(*player->characterStats.maximumLoad));
    }
  };
  refresh();
  footer->Every(WealthRefreshSeconds, refresh);
}

}  // namespace orvessa
