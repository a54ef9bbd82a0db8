/*
 * Builds a window of three tabs: spending charges on a list of random items, turning bag items
 * into points, and browsing the possible results. The amounts picked for conversion live in
 * `materials`, keyed by object id, while the item being edited and its typed amount live in the
 * shared `view`. A bag row selects an item, the amount card puts it into `materials`, and the list
 * of chosen items totals them and leads to Extract. Since the bag can change between builds,
 * CleanMaterials has to run before code that totals or lists the materials.
 */
#include "activities/sidebar/random_craft.h"

#include <algorithm>

#include "runtime/numbers.h"
#include "windows/shared/amounts.h"

namespace orvessa {
namespace {

// The largest signed 64-bit number has 19 digits, so the field has room for the amounts that the
// parsed type can hold.
constexpr int AmountDigits = 19;

// A null result marks an item that can't be converted, so callers use this as a filter as well as
// for the values.
const SidebarMaterialDefinition* MaterialOf(const InventoryItem& item) {
  return SidebarDefinitions::Current().Material(item.itemId);
}

// A missing item, an equipped one and a stack that has shrunk below `amount` fail alike. A stack
// of 7 passes for 7 and fails for 8.
bool IsInBag(const InventorySkillsStore& bag, std::int32_t objectId, std::int64_t amount) {
  const InventoryItem* item = bag.FindItem(objectId);
  return item && !item->equipped && item->count >= amount;
}

}  // namespace

SidebarExchange RandomCraftWindow::Question() const {
  return {.packets = {SidebarRequests::CraftInfo()}, .answers = {SidebarOpcode::CraftInfo, SidebarOpcode::CraftSlots}};
}

void RandomCraftWindow::Key(ViewKey& key) const {
  SidebarWindow::Key(key);
  // Two views that differ just in the chosen materials or their amounts must not get the same key.
  for (const auto& [objectId, amount] : materials) key.Add(objectId, amount);
}

void RandomCraftWindow::Reset() {
  SidebarWindow::Reset();
  materials.clear();
}

std::string RandomCraftWindow::Price(std::int64_t count, std::int32_t itemId) const {
  return Concat(ServiceAmount(count), " × ", ItemName(itemId));
}

bool RandomCraftWindow::Holds(std::int64_t count, std::int32_t itemId) const {
  return ServiceItemCount(Bag(), itemId) >= count;
}

void RandomCraftWindow::BuildContent(Parent list) {
  const SidebarDefinitionData* data = SidebarDefinitions::Current().Data();
  // The tabs below read their prices and limits from this data, so nothing else is built without
  // it.
  if (!data) {
    slot.toolkit.Notice(list, L::T("Нет данных создания"),
                        L::T("Не удалось загрузить условия создания и пополнения очков."), ToolkitNoticeKind::Error);
    return;
  }
  const SidebarCraftDefinition& craft = data->craft;
  const Ref<Element> head = ToolkitUI::Box(list, "row sidebar-craft-head");
  ToolkitUI::Text(head, L::F("Заряды: {0} / {1}", sidebar.store.craftCharges, craft.maxCharges), "sidebar-heading")
      ->SetName("sidebar-craft-charges");
  ToolkitUI::Meter(head, L::T("До следующего заряда"), sidebar.store.craftPoints, craft.pointsPerCharge,
                   "grow sidebar-progress");
  SidebarTabs(list, "sidebar-craft-tab", {L::T("Создание"), L::T("Пополнить очки"), L::T("Возможные предметы")},
              view.tab, [this](int tab) {
                // The selection and the search belong to the tab being left. `materials` is not
                // touched here, so a list in progress survives a look at another tab.
                view.tab = tab;
                view.selected = 0;
                view.search.clear();
              });
  if (view.tab == Materials) return BuildSidebarMaterials(list, craft);
  view.tab == Possible ? BuildPossible(list, craft) : BuildMaking(list, craft);
}

bool RandomCraftWindow::ItemMatches(std::int32_t itemId, bool& loading) const {
  const GameLabel label = slot.items.labels.TryItem(itemId);
  const bool matches = SidebarMatches(label.name, itemId);
  // A mismatch counts as open only while the label may still change. The flag is set and never
  // cleared here, so one variable can gather the result over many items, and the caller must start
  // it at false.
  loading |= !matches && !label.isFinal;
  return matches;
}

// ---- Making

void RandomCraftWindow::BuildMaking(Parent list, const SidebarCraftDefinition& craft) {
  const std::vector<SidebarCraftSlot>& slots = sidebar.store.craftSlots;
  // There is no return here: the prices and buttons are still built, because refreshing needs the
  // craft info but not an earlier slot list.
  if (!sidebar.store.craftSlotsReceived)
    SidebarEmpty(list, sidebar.store.craftInfoReceived, L::T("Список ещё не сформирован"));
  ToolkitUI::Text(list,
                  L::F("Обновление: {0} заряд + {1}. Создание: {2}.", craft.refreshCharges,
                       Price(craft.refreshFee, craft.refreshItem), Price(craft.createFee, craft.createItem)),
                  "dim sidebar-craft-prices");
  const Ref<Element> cards = ToolkitUI::Box(list, "sidebar-craft-slots");
  // Counted once for the whole list, because the price of the next lock depends on how many slots
  // are locked already.
  const int locked = int(std::ranges::count(slots, true, &SidebarCraftSlot::locked));
  for (int i = 0; i < std::ssize(slots); ++i) BuildCraftSlot(cards, craft, i, locked);

  const Ref<Element> actions = ToolkitUI::Box(list, "row wrap sidebar-actions");
  const bool act = sidebar.CanAct(), asks = sidebar.confirmation.has_value();
  // The handler outlives this call and keeps a reference to `craft`, which belongs to the
  // definition data and not to this function. That data must stay in place as long as the button
  // does.
  const auto refresh = [this, &craft] {
    ConfirmSidebar(L::F("Сформировать новый список?\nБудет списано: {0} заряд и {1}. Закреплённые предметы сохранятся.",
                        craft.refreshCharges, Price(craft.refreshFee, craft.refreshItem)),
                   SidebarRequests::CraftRefresh(), {SidebarOpcode::CraftRefreshed, SidebarOpcode::CraftSlots});
  };
  slot.toolkit.Button(
      actions, L::T("Обновить варианты"), refresh,
      {.name = "sidebar-craft-refresh",
       .enabled = act && sidebar.store.craftInfoReceived && sidebar.store.craftCharges >= craft.refreshCharges &&
                  Holds(craft.refreshFee, craft.refreshItem)});
  const auto make = [this, &craft] {
    ConfirmSidebar(
        L::F("Получить один из пяти показанных предметов со случайным выбором?\nЦена: {0}. После создания список "
             "очищается.",
             Price(craft.createFee, craft.createItem)),
        SidebarRequests::CraftMake(), {SidebarOpcode::CraftMade, SidebarOpcode::CraftSlots});
  };
  // The size is tested too, because all_of is true for an empty list and would otherwise allow
  // crafting before any slots have arrived.
  const bool full = slots.size() == SidebarStore::CraftSlotCount &&
                    std::ranges::all_of(slots, [](const SidebarCraftSlot& each) { return each.itemId > 0; });
  slot.toolkit.Button(actions, L::T("Создать предмет"), make,
                      {.name = "sidebar-craft-make",
                       .kind = asks ? ButtonKind::Plain : ButtonKind::Primary,
                       .enabled = act && full && Holds(craft.createFee, craft.createItem)});
}

// Ends in one of three forms: an empty slot with a hint, a locked slot with its remaining
// refreshes, or an open slot with a lock button. `index` counts from zero in element names and in
// the request, and from one in the visible text. `locked` is the number of locked slots in the
// whole list, not a flag for this one.
void RandomCraftWindow::BuildCraftSlot(Parent list, const SidebarCraftDefinition& craft, int index, int locked) {
  const SidebarCraftSlot& offer = sidebar.store.craftSlots[index];
  const std::string state =
      offer.locked ? L::F("Ячейка {0} · закреплена", index + 1) : L::F("Ячейка {0} · шанс 20%", index + 1);
  const Ref<Element> card = ToolkitUI::Box(list, "sidebar-craft-slot");
  card->SetName(Concat("sidebar-craft-slot-", index));
  ToolkitUI::Text(card, state, "dim sidebar-craft-state");
  if (offer.itemId == 0) {
    ToolkitUI::Text(card, L::T("Обновите список, чтобы получить варианты."), "dim");
    return;
  }
  SidebarItemCell(card, offer.itemId, offer.count, 0, "");
  ToolkitUI::Text(card, ItemName(offer.itemId), "sidebar-craft-name");
  if (offer.locked) {
    ToolkitUI::Text(card, L::F("Осталось обновлений закрепления: {0}", offer.lockLeft), "dim sidebar-craft-state");
    return;
  }
  // The price is picked by the number of locks already held: with one slot locked, the next lock
  // costs lockPrices[1], the second entry. The bounds test matters because `locked` can equal the
  // size of the list.
  const std::int64_t fee = locked < std::ssize(craft.lockPrices) ? craft.lockPrices[locked] : 0;
  // The item id is copied because `offer` refers into the store, whose slots may have changed by
  // the time the button is pressed.
  const auto lock = [this, &craft, fee, index, itemId = offer.itemId] {
    ConfirmSidebar(
        L::F("Закрепить «{0}» на {1} обновлений списка?\nСтоимость: {2}. Закрепление нельзя отменить вручную.",
             ItemName(itemId), craft.lockRefreshes, Price(fee, craft.lockItem)),
        SidebarRequests::CraftLock(index), {SidebarOpcode::CraftLocked, SidebarOpcode::CraftSlots});
  };
  const Ref<ui::Button> button =
      slot.toolkit.Button(card, L::T("Закрепить"), lock,
                          {.name = Concat("sidebar-craft-lock-", index),
                           .enabled = sidebar.CanAct() && locked < craft.maxLocks && Holds(fee, craft.lockItem)});
  button->tooltip = Price(fee, craft.lockItem);
  ToolkitUI::Text(card, Price(fee, craft.lockItem), "dim sidebar-craft-state");
}

void RandomCraftWindow::BuildPossible(Parent list, const SidebarCraftDefinition& craft) {
  ToolkitUI::Text(list,
                  L::T("При обновлении сервер выбирает пять предметов. Каждый из пяти показанных предметов имеет шанс "
                       "20% при создании."),
                  "dim");
  SidebarSearch(list);
  // The pointers refer into the definition's own reward list, which isn't modified while the page
  // is built.
  std::vector<const SidebarItemDefinition*> kept;
  for (const SidebarItemDefinition& reward : craft.rewards) {
    if (SidebarMatches(ItemName(reward.id), reward.id)) kept.push_back(&reward);
  }
  for (const SidebarItemDefinition* reward : SidebarPage(kept))
    SidebarItemLine(list, {.itemId = reward->id, .count = reward->count});
  // The pager needs the size of the whole filtered list, not of the page drawn above.
  SidebarPager(list, int(kept.size()));
}

// ---- Materials

void RandomCraftWindow::CleanMaterials() {
  // IsInBag comes first because it proves that FindItem returns an item, which the second test
  // dereferences. An entry whose stack became too small is dropped whole, not reduced: 10 chosen
  // from a stack that now holds 7 disappears from the list.
  std::erase_if(materials, [this](const auto& entry) {
    return !IsInBag(Bag(), entry.first, entry.second) || !MaterialOf(*Bag().FindItem(entry.first));
  });
}

void RandomCraftWindow::BuildSidebarMaterials(Parent list, const SidebarCraftDefinition& craft) {
  // Must come first: BuildChosen and WorthOfMaterials dereference the bag item of each entry
  // without a test.
  CleanMaterials();
  // The selected item may have left the bag since it was picked, in which case the amount card is
  // left out.
  const InventoryItem* selected = Bag().FindItem(view.selected);
  if (selected && MaterialOf(*selected)) BuildAmount(list, *selected);
  if (!materials.empty()) BuildChosen(list, craft);
  BuildBag(list);
}

void RandomCraftWindow::BuildAmount(Parent list, const InventoryItem& item) {
  const Ref<Element> card = ToolkitUI::Box(list, "sidebar-card");
  ToolkitUI::Text(card, L::T("Количество для переработки"), "sidebar-heading");
  const Ref<Element> row = SidebarItemLine(card, {.itemId = item.itemId, .count = item.count, .enchant = item.enchant});
  // The text field's callback has to reach a button that is created after the field. The shared
  // holder starts empty and is filled below, so `allow` must not run before that.
  const auto button = std::make_shared<Ref<ui::Button>>();
  // Looks the item up by id at each call, so the upper limit follows the present stack and a
  // vanished item gives no amount.
  const auto amount = [this, id = item.objectId]() -> std::optional<std::int64_t> {
    const InventoryItem* held = Bag().FindItem(id);
    return held ? AmountRange{1, held->count}.Parse(view.quantity) : std::nullopt;
  };
  const auto allow = [this, button, amount] { (*button)->SetEnabled(!sidebar.Pending() && amount()); };
  const auto changed = [this, allow](const std::string& typed) {
    view.quantity = typed;
    // Typing makes an open confirmation outdated, since the user is changing the choice. The
    // window is invalidated only if there was one, so ordinary keystrokes don't ask for a rebuild.
    if (std::exchange(sidebar.confirmation, std::nullopt)) slot.toolkit.invalidate();
    allow();
  };
  ToolkitUI::NumericField(row, "", view.quantity, changed,
                          {.name = "sidebar-quantity",
                           .classes = "sidebar-quantity",
                           .maxLength = AmountDigits,
                           .placeholder = L::T("Количество")});
  const auto add = [this, amount, id = item.objectId] {
    if (const auto chosen = amount()) {
      // Assigning replaces an earlier amount instead of adding to it: changing 5 to 8 leaves 8,
      // not 13. Clearing the selection then removes this card from the next build.
      materials[id] = *chosen;
      view.selected = 0;
    }
  };
  *button = slot.toolkit.Button(row, L::T("Добавить в список"), add,
                                {.name = "sidebar-material-add", .kind = ButtonKind::Primary});
  slot.toolkit.Button(row, L::T("Отмена выбора"), [this] { view.selected = 0; }, {.name = "sidebar-material-cancel"});
  // Sets the button's first state from the text already in `view.quantity`; later changes come
  // through the field's callback.
  allow();
}

// Adds up points and fee as unit value times amount: 3 pieces worth 200 points with a fee of 50
// add 600 and 150. The try block spans the whole function, so an overflow in any product or sum
// discards the partial totals and returns an invalid result with zeros. Each object id must still
// be in the bag, so call CleanMaterials first.
RandomCraftWindow::Worth RandomCraftWindow::WorthOfMaterials() const try {
  Worth worth;
  for (const auto& [objectId, amount] : materials) {
    const SidebarMaterialDefinition* material = MaterialOf(*Bag().FindItem(objectId));
    worth.points = AddChecked(worth.points, MultiplyChecked(material->points, amount));
    worth.fee = AddChecked(worth.fee, MultiplyChecked(material->fee, amount));
  }
  return worth;
} catch (const OverflowError&) {
  return {.valid = false};
}

void RandomCraftWindow::BuildChosen(Parent list, const SidebarCraftDefinition& craft) {
  const Worth worth = WorthOfMaterials();
  const Ref<Element> card = ToolkitUI::Box(list, "sidebar-card");
  ToolkitUI::Text(card, L::T("Будет переработано"), "sidebar-heading");
  for (const auto& [objectId, amount] : materials) {
    const InventoryItem& item = *Bag().FindItem(objectId);
    const Ref<Element> row = SidebarItemLine(card, {.itemId = item.itemId, .count = amount, .enchant = item.enchant});
    // The id is copied because `objectId` refers to the key of the entry that is erased. A
    // confirmation opened earlier describes the old list, so it is withdrawn as well.
    const auto remove = [this, id = objectId] {
      materials.erase(id);
      sidebar.confirmation.reset();
    };
    slot.toolkit.Button(row, L::T("Убрать"), remove,
                        {.name = Concat("sidebar-material-remove-", objectId), .enabled = !sidebar.Pending()});
  }
  const Ref<Element> foot = ToolkitUI::Box(card, "row wrap sidebar-actions");
  ToolkitUI::Text(foot,
                  worth.valid
                      ? L::F("Очки: {0} · комиссия: {1} остры", ServiceAmount(worth.points), ServiceAmount(worth.fee))
                      : L::T("Слишком большое количество"),
                  "grow sidebar-heading");
  // Conversion needs a valid total above zero, enough ostra for the fee and fewer charges than the
  // maximum. While an item is selected, the amount card has the primary button, so this one turns
  // plain.
  slot.toolkit.Button(foot, L::T("Переработать"), [this, &craft] { Extract(craft); },
                      {.name = "sidebar-craft-extract",
                       .kind = sidebar.confirmation || view.selected > 0 ? ButtonKind::Plain : ButtonKind::Primary,
                       .enabled = worth.valid && sidebar.CanAct() && worth.points > 0 && Bag().Ostra() >= worth.fee &&
                                  sidebar.store.craftCharges < craft.maxCharges});
  // This warns without disabling the button: the surplus is lost, but the conversion can still be
  // made.
  if (worth.valid && worth.points > CapacityLeft(craft))
    ToolkitUI::Text(card,
                    L::T("Превышение максимума очков не сохраняется. Уменьшите количество, чтобы не терять очки."),
                    "commerce-short");
}

std::int64_t RandomCraftWindow::CapacityLeft(const SidebarCraftDefinition& craft) const {
  const SidebarStore& store = sidebar.store;
  // Points already gathered toward the next charge take up room. With 100 points per charge, 3 of
  // 5 charges and 40 points, 100 × 2 − 40 = 160 fit. The cast comes first so that the product is
  // computed in 64 bits.
  return std::int64_t(craft.pointsPerCharge) * (craft.maxCharges - store.craftCharges) - store.craftPoints;
}

void RandomCraftWindow::Extract(const SidebarCraftDefinition& craft) {
  // The bag may have changed since the button was built, so the list is cleaned and totalled again
  // before it is shown and put into the request.
  CleanMaterials();
  const Worth worth = WorthOfMaterials();
  if (materials.empty() || !worth.valid) return;
  std::string lines;
  for (const auto& [objectId, amount] : materials) {
    const InventoryItem& item = *Bag().FindItem(objectId);
    lines += Concat(lines.empty() ? "" : "\n", ItemName(item.itemId, item.enchant), " × ", ServiceAmount(amount));
  }
  // Keeps its own copy of the list, so the check concerns the amounts the user was shown, even if
  // `materials` changes later.
  const auto stillThere = [this, chosen = materials] {
    return std::ranges::all_of(chosen, [this](const auto& entry) { return IsInBag(Bag(), entry.first, entry.second); });
  };
  // A refused or unanswered conversion keeps the list. If the items did leave the bag,
  // CleanMaterials drops them at the next build.
  const auto settled = [this](bool extracted) {
    if (extracted) materials.clear();
  };
  // The text promises no more points than fit: a list worth 200 with room for 160 is announced as
  // 160, while the fee is still that of the full list.
  ConfirmSidebar(L::F("Уничтожить выбранные предметы?\n{0}\nПолучить {1} очков за {2} остры. Предметы вернуть нельзя.",
                      lines, ServiceAmount(std::min(worth.points, CapacityLeft(craft))), ServiceAmount(worth.fee)),
                 SidebarRequests::CraftExtract(materials), {SidebarOpcode::CraftExtracted}, stillThere, settled);
}

void RandomCraftWindow::BuildBag(Parent list) {
  SidebarSearch(list);
  std::vector<Snapshot<InventoryItem>> kept;
  bool loading = false;
  for (const auto& [objectId, item] : *Bag().Items()) {
    // ItemMatches stands last so that equipped or unusable items with unresolved names can't set
    // `loading`.
    if (!item->equipped && item->count > 0 && MaterialOf(*item) && ItemMatches(item->itemId, loading))
      kept.push_back(item);
  }
  // Stacks of the same item and enchantment keep the order in which the bag lists them.
  std::ranges::stable_sort(kept, {}, [](const auto& item) { return std::pair(item->itemId, item->enchant); });
  for (const Snapshot<InventoryItem>& item : SidebarPage(kept)) {
    const SidebarMaterialDefinition& material = *MaterialOf(*item);
    const bool chosen = materials.contains(item->objectId);
    const Ref<Element> row = SidebarItemLine(
        list,
        {.itemId = item->itemId,
         .count = item->count,
         .detail = L::F("{0} очков / {1} остры за штуку", ServiceAmount(material.points), ServiceAmount(material.fee)),
         .enchant = item->enchant});
    // Reopens an item with the amount already chosen for it, or with 1 for a new one. The amount
    // card is built above this list, so old scroll positions are dropped.
    const auto select = [this, id = item->objectId] {
      const auto known = materials.find(id);
      view.selected = id;
      view.quantity = known == materials.end() ? "1" : Concat(known->second);
      sidebar.confirmation.reset();
      ToolkitUI::ForgetScrollPositions();
    };
    // At the limit, items already chosen stay editable, because changing an amount adds no entry
    // to the request.
    slot.toolkit.Button(
        row, chosen ? L::T("Изменить количество") : L::T("Выбрать"), select,
        {.name = Concat("sidebar-material-", item->itemId),
         .enabled = !sidebar.Pending() && (chosen || materials.size() < SidebarRequests::MaximumMaterials)});
  }
  // An empty result is final only when no name is still loading; until then a match may yet
  // appear.
  if (kept.empty() && loading) ToolkitUI::Loading(list);
  if (kept.empty() && !loading)
    slot.toolkit.Notice(list, L::T("Нет материалов"), L::T("В сумке нет подходящих предметов по этому фильтру."),
                        ToolkitNoticeKind::Info);
  SidebarPager(list, int(kept.size()));
}

}  // namespace orvessa
