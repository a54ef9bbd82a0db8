/*
 * Shows the account's item collections: the categories, a page of matching collections, and the
 * chosen collection with its slots. Local definitions tell what a slot accepts, and the server's
 * store tells what is registered. Build first calls IndexCollections, which prepares lookups over
 * the store and the bag; the methods that count, filter and find candidates read these. A chosen
 * slot offers fitting items from the bag, and Register asks for confirmation before its request,
 * because the items are spent. A change of category, filter or collection drops the chosen slot,
 * as its index has a meaning only within one collection.
 */
#include "activities/sidebar/collections.h"

#include <algorithm>

#include "activities/shared/list_row.h"
#include "engine/engine.h"
#include "engine/ui/panels.h"
#include "runtime/numbers.h"
#include "session/senders/prebuilt_senders.h"
#include "ui/toolkit/toolkit_glyph.h"
#include "windows/shared/amounts.h"

namespace orvessa {
namespace {

constexpr std::size_t ShownCandidates = 12;

// Category numbers start at 1, so number n takes entry n - 1. The order must follow the numbers
// used by the definitions, with the favourites at the end.
const L::Strings CategoryNames{"Оружие", "Доспехи",   "Аксессуары", "Доп. снаряжение",
                               "Особое", "Всемирное", "Ивент",      "Избранное"};

bool Accepts(const SidebarItemDefinition& variant, const InventoryItem& item) {
  // The enchantment is a minimum: a variant at +5 accepts an item at +7 but not at +4. The count
  // is tested for one stack, so two stacks of 3 do not satisfy a variant of 5.
  return variant.id == item.itemId && item.count >= variant.count && item.enchant >= variant.enchant;
}

}  // namespace

SidebarExchange CollectionsWindow::Question() const {
  return {.packets = {SidebarRequests::CollectionOpen(), SidebarRequests::CollectionSummary()},
          .answers = {SidebarOpcode::CollectionOpened, SidebarOpcode::AllPeriods}};
}

WindowFrame CollectionsWindow::Frame() const {
  WindowFrame frame = FrameOf(L::T("Коллекция"));
  frame.maxWidth = 1180;
  return frame;
}

std::string CollectionsWindow::Notice() const {
  // An uncertain registration outranks the usual notice, as the registered items shown may then
  // differ from the server's.
  return sidebar.collectionUncertain
             ? L::T("Подтверждение коллекции потеряно. Перезайдите на персонажа для сверки с сервером.")
             : SidebarWindow::Notice();
}

void CollectionsWindow::Key(ViewKey& key) const {
  SidebarWindow::Key(key);
  // The category and the slot are fields of this class, so they are added here beside what the
  // base class contributes.
  key.Add(category, collectionSlot);
}

void CollectionsWindow::Left() {
  SidebarWindow::Left();
  // The next visit starts without a chosen slot but in the same category. Reset is what returns to
  // the first category.
  collectionSlot = NoSlot;
  CloseCollectionSession();
}

// Ends the server's session, which exists while the collections are shown. The answer is not awaited.
void CollectionsWindow::CloseCollectionSession() {
  // Without a connection nothing is sent.
  if (Online()) senders::SendSidebar(Session(), SidebarRequests::CollectionClose()).Ignore();
}

void CollectionsWindow::Reset() {
  SidebarWindow::Reset();
  category = 1;
  collectionSlot = NoSlot;
}

// ---- The window

void CollectionsWindow::Build(const ToolkitWindow& window) {
  window.body->AddClass("collections-body");
  window.body->AddSheet(Engine::Current().panels.LoadSheet("MobileInterface/Collections"));
  const SidebarDefinitionData* data = SidebarDefinitions::Current().Data();
  if (!data) {
    slot.toolkit.Notice(window.body, L::T("Нет справочника коллекций"),
                        L::T("Не удалось загрузить описания коллекций."), ToolkitNoticeKind::Error);
    return;
  }
  // After a page turn the old choice would still be found in `listed`, and the details would stay
  // on a collection of another page. Clearing it lets the first row of the new page be chosen.
  if (PageTurned()) view.selected = 0;
  // The page size must be known before SidebarPage cuts the list.
  view.paging.size = CollectionPageSize;
  // Must come before Listed and the counters, which rely on up-to-date lookups of registered items
  // and of the bag.
  IndexCollections();
  std::vector<const Definition*> listed;
  for (const Definition& each : *data->collections) {
    if (Listed(each)) listed.push_back(&each);
  }
  const auto page = SidebarPage(listed);
  // The choice is searched for in the whole filtered list. If a filter or search has removed it,
  // the first row of the page takes over, and an empty page leaves nothing selected.
  const auto chosen = std::ranges::find(listed, view.selected, &Definition::id);
  const Definition* selected = chosen != listed.end() ? *chosen : page.empty() ? nullptr : page.front();
  // Choose clears the slot and the confirmation, so it is called only when the selection really
  // changes. A plain rebuild has to keep both.
  if (selected && selected->id != view.selected) Choose(selected->id);

  BuildTop(window.body, *data->collections);
  const Ref<Element> columns = ToolkitUI::Box(window.body, "collections-columns");
  BuildCategories(columns, *data->collections);
  const Ref<Element> middle = ToolkitUI::Box(columns, "collections-list");
  BuildList(middle, page, selected);
  SidebarPager(middle, int(listed.size()));
  const Ref<Element> detail = ToolkitUI::Box(columns, "collections-detail");
  if (selected) return CollectionDetail(detail, *selected);
  ToolkitUI::EmptyState(detail, L::T("Выберите коллекцию"), "book");
}

void CollectionsWindow::BuildTop(Parent parent, const std::vector<Definition>& all) {
  // The totals cover the whole table, whatever the category, filter or search: first the finished
  // collections, then the registered slots.
  int complete = 0, filled = 0, slots = 0;
  for (const Definition& each : all) {
    complete += CollectionComplete(each);
    filled += CollectionFilled(each);
    slots += int(each.slots.size());
  }
  const Ref<Element> top = ToolkitUI::Box(parent, "row collections-top");
  CollectionTotal(top, L::T("Завершение"), complete, std::ssize(all));
  CollectionTotal(top, L::T("Регистрация"), filled, slots);
  // The order of the entries must match the values of view.tab that Listed tests.
  const Ref<DropDown> filter = top->Add<DropDown>(
      std::vector<std::string>{L::T("Все"), L::T("В процессе"), L::T("Завершённые"), L::T("Можно пополнить")});
  filter->SetName("collections-filter");
  filter->AddClass("collections-filter");
  ToolkitUI::FitDropdown(filter);
  // Restores the current filter after a rebuild without running the handler, which would reset the
  // page and the choice.
  filter->SetSilently(view.tab);
  filter->OnChange([this](int now, int) {
    // A negative index is no filter, so the view stays as it is.
    if (now < 0) return;
    Restart();
    view.tab = now;
    view.selected = 0;
    collectionSlot = NoSlot;
    slot.toolkit.invalidate();
  });
  SidebarSearch(top, [this] { view.selected = 0; }, L::T("Название или эффект"));
  SidebarRefreshIcon(top);
}

void CollectionsWindow::CollectionTotal(Parent parent, std::string_view title, std::int64_t value,
                                        std::int64_t total) const {
  const Ref<Element> box = ToolkitUI::Box(parent, "collections-total");
  ToolkitUI::Text(box, title, "dim collections-total-title");
  // Whole percents, rounded down: 2 of 3 gives 66, so 100 appears only when nothing is missing. A
  // total of zero skips the division.
  ToolkitUI::Text(box, Concat(total < 1 ? 0 : value * 100 / total, "% · ", value, " / ", total),
                  "collections-total-value");
}

void CollectionsWindow::BuildCategories(Parent parent, const std::vector<Definition>& all) {
  const Ref<Element> list = ToolkitUI::Scroll(parent, "collections-categories");
  for (int number = 1; number <= CollectionFavoritesCategory; ++number) {
    const auto choose = [this, number] {
      // A press on the open category returns early, so that the page, the choice and the slot
      // survive.
      if (category == number) return;
      Restart();
      category = number;
      view.selected = 0;
      collectionSlot = NoSlot;
    };
    const bool favorites = number == CollectionFavoritesCategory;
    const Ref<Element> button = slot.toolkit.Button(list, "", choose,
                                                    {.name = Concat("collections-category-", number),
                                                     .classes = "row collections-category",
                                                     .glyph = favorites ? "star-filled" : ""});
    button->ToggleClass("selected", category == number);
    ToolkitUI::Ignored(ToolkitUI::Text(button, CategoryNames[number - 1], "grow collections-category-name"));
    // Counts by the category of the definition and ignores the filter and the search, so a waiting
    // reward is noticed even while its collection is not listed.
    const auto ready = std::ranges::count_if(
        all, [&](const Definition& each) { return each.category == number && CollectionRewardReady(each); });
    if (ready > 0) ToolkitUI::Ignored(ToolkitUI::Text(button, Concat(ready), "missions-tab-badge"));
  }
}

bool CollectionsWindow::Listed(const Definition& collection) const {
  // Favourites cut across the categories: the store's mark decides there, not the category in the
  // definition.
  const bool here = category == CollectionFavoritesCategory ? sidebar.store.CollectionFavorite(collection.id)
                                                            : collection.category == category;
  // The search text may match either the name or the effect.
  if (!here || !(SidebarMatches(collection.name) || SidebarMatches(collection.bonus))) return false;
  const int filled = CollectionFilled(collection), slots = int(collection.slots.size());
  // A collection with 4 slots is Started with 1 to 3 of them filled, and Whole with 4. Fillable
  // depends on the bag as well, so its result changes when items come and go.
  switch (view.tab) {
    case Started: return filled > 0 && filled < slots;
    case Whole: return filled >= slots;
    case Fillable: return CollectionCanFill(collection);
    default: return true;
  }
}

void CollectionsWindow::BuildList(Parent parent, std::span<const Definition* const> listed,
                                  const Definition* selected) {
  const Ref<Element> list = ToolkitUI::Scroll(parent, "collections-scroll");
  // The name holds the category, the filter and the page, so a list with other contents does not
  // pass for the same element.
  list->SetName(Concat("collections-list-", category, '-', view.tab, '-', view.paging.page));
  for (const Definition* each : listed) CollectionRow(list, *each, each == selected);
  if (!listed.empty()) return;
  const bool favorites = category == CollectionFavoritesCategory;
  // While a request is pending an empty list may still fill, so the loading sign comes before the
  // messages that nothing was found.
  if (sidebar.Pending()) {
    ToolkitUI::Loading(list);
  } else if (favorites) {
    // To say that there are no favourites is right only without a filter and a search; otherwise
    // they may merely be hidden.
    ToolkitUI::EmptyState(
        list, view.tab == All && view.search.empty() ? L::T("Избранных коллекций нет") : L::T("Коллекции не найдены"),
        "star", L::T("Отметьте коллекцию звездой, чтобы она появилась здесь."));
  } else {
    ToolkitUI::EmptyState(list, L::T("Коллекции не найдены"), "search", L::T("Измените фильтр или поиск."));
  }
}

void CollectionsWindow::Choose(std::int32_t id) {
  view.selected = id;
  // Both belong to the collection left behind: the same index would mean a different slot here,
  // and the question on screen would name the earlier collection.
  collectionSlot = NoSlot;
  sidebar.confirmation.reset();
}

void CollectionsWindow::CollectionRow(Parent list, const Definition& collection, bool chosen) {
  const int filled = CollectionFilled(collection), slots = int(collection.slots.size());
  const Ref<Element> row = slot.toolkit.Button(list, "", [this, id = collection.id] { Choose(id); },
                                               {.name = Concat("sidebar-collection-", collection.id)});
  row->RemoveClass("dialog-action");
  row->AddClass("commerce-item-row collections-row");
  row->ToggleClass("commerce-chosen", chosen);
  // Another press would run Choose again, which would drop the chosen slot and an open
  // confirmation.
  if (chosen) IgnorePresses(row);
  // The first condition keeps a collection without slots from being marked, as 0 == 0 would pass.
  row->ToggleClass("collections-complete", filled > 0 && filled == slots);
  const Ref<Element> title = ToolkitUI::Ignored(ToolkitUI::Box(row, "row"));
  ToolkitUI::Ignored(ToolkitUI::Text(title, collection.name, "grow collections-name"));
  if (collection.period > 0) ToolkitUI::Ignored(ToolkitUI::Text(title, L::T("Срок"), "dim collections-flag"));
  if (CollectionRewardReady(collection)) {
    const Ref<Element> sign = ToolkitUI::Ignored(title->Add<ToolkitGlyph>("bookmark"));
    sign->AddClass("collections-ready");
    sign->tooltip = L::T("Доступна награда");
  }
  ToolkitUI::Ignored(ToolkitUI::Text(title, Concat(filled, '/', slots), "collections-count"));
  const Ref<Element> cells = ToolkitUI::Ignored(ToolkitUI::Box(row, "row collections-minis"));
  // These small cells only picture the slots, so none of them is passed as chosen.
  for (const Slot& each : collection.slots) CollectionSlotCell(cells, collection, each, false, NoSlot);
  ToolkitUI::Ignored(ToolkitUI::Text(cells, collection.bonus, "dim grow collections-bonus"));
}

Ref<Element> CollectionsWindow::CollectionSlotCell(Parent parent, const Definition& collection, const Slot& place,
                                                   bool interactive, int chosen) {
  const SidebarCollectionItem* registered = RegisteredSlot(collection.id, place.index);
  // An empty slot is pictured by its first accepted variant. A registered item replaces it, so
  // that its real enchantment and count are shown. A slot without variants keeps the default
  // value, and a picture is drawn only for a positive id.
  SidebarItemDefinition shown = place.items.empty() ? SidebarItemDefinition{} : place.items.front();
  if (registered) {
    shown.id = registered->itemId;
    shown.enchant = registered->enchant;
    shown.count = registered->count;
  }
  // The bag is searched only for the interactive cells of the detail pane. A small cell therefore
  // shows an unregistered slot as empty, even if a fitting item is held.
  const bool ready = !registered && interactive && FitsFromBag(place);
  const char* state = registered ? "collections-slot-done"
                      : ready    ? "collections-slot-ready"
                                 : "collections-slot-empty";
  const std::string name = Concat("collections-slot-", collection.id, '-', place.index);
  if (!interactive) {
    const Ref<Element> mini = ToolkitUI::Ignored(ToolkitUI::Box(parent, Concat("collections-mini ", state)));
    if (shown.id > 0) slot.items.Picture(mini, shown.id, "collections-mini-image");
    return mini;
  }
  // Another slot makes an open confirmation outdated, so it is dropped first. A press on the
  // chosen cell clears the choice; ChosenSlot then falls back to the first slot that can be
  // filled, which may be the same one.
  const auto choose = [this, chosen, index = place.index] {
    sidebar.confirmation.reset();
    collectionSlot = chosen == index ? NoSlot : index;
  };
  const Ref<Element> cell =
      slot.toolkit.Button(parent, "", choose, {.name = name, .classes = Concat("item-cell collections-slot ", state)});
  cell->ToggleClass("selected", place.index == chosen);
  if (shown.id > 0) {
    slot.items.Picture(cell, shown.id, "item-image");
    // `shown` is copied, as this local is gone by the time the tip is asked for. The count is
    // raised to at least 1.
    slot.toolkit.Tip(cell, [&items = slot.items, shown] {
      return items.tooltips.CatalogItem(shown.id, std::max<std::int64_t>(1, shown.count), shown.enchant);
    });
  }
  if (shown.count > 1) ToolkitUI::Ignored(ToolkitUI::Text(cell, SidebarCountBadge(shown.count), "badge count"));
  if (shown.enchant > 0) ToolkitUI::Ignored(ToolkitUI::Text(cell, Concat('+', shown.enchant), "badge"));
  if (registered) ToolkitUI::Ignored(ToolkitUI::Text(cell, "✓", "collections-slot-check"));
  return cell;
}

// ---- One collection

const SidebarCollectionSlotDefinition* CollectionsWindow::ChosenSlot(const Definition& collection) const {
  // A pressed slot wins, even if it is already filled. Otherwise the first unregistered slot with
  // a fitting item in the bag is taken, so a collection opens on something that can be done. Null
  // means that neither exists.
  const auto tapped = std::ranges::find(collection.slots, collectionSlot, &Slot::index);
  if (tapped != collection.slots.end()) return &*tapped;
  const auto fillable = std::ranges::find_if(collection.slots, [&](const Slot& each) {
    return !CollectionSlotDone(collection.id, each.index) && FitsFromBag(each);
  });
  return fillable == collection.slots.end() ? nullptr : &*fillable;
}

void CollectionsWindow::CollectionDetail(Parent pane, const Definition& collection) {
  const bool complete = CollectionComplete(collection), favorite = sidebar.store.CollectionFavorite(collection.id);
  const Ref<Element> head = ToolkitUI::Box(pane, "row collections-head"), title = ToolkitUI::Box(head, "grow");
  ToolkitUI::Text(title, collection.name, "collections-title");
  // Turns the category into an index of CategoryNames: category 3 gives index 2. A number out of
  // range takes the nearest ordinary category, so the favourites' name is not used for a
  // collection.
  const int place = Clamp(collection.category, 1, CollectionFavoritesCategory - 1) - 1;
  ToolkitUI::Text(title,
                  Concat(CategoryNames[place], " · ",
                         complete ? L::T("Завершено")
                                  : L::F("Собрано {0} из {1}", CollectionFilled(collection), collection.slots.size())),
                  complete ? "gain" : "dim");
  slot.toolkit.Request(head, "", [this, id = collection.id] { return ToggleFavorite(id); },
                       {.name = "collections-favorite",
                        .classes = "sidebar-icon-button",
                        .enabled = sidebar.CanAct(),
                        .glyph = favorite ? "star-filled" : "star",
                        .hint = favorite ? L::T("Убрать из избранного") : L::T("В избранное")});

  const Ref<Element> body = ToolkitUI::Scroll(pane, "collections-detail-scroll");
  body->SetName("collections-detail");
  // The marked cell and the panel below use this one result, so they agree even when the slot was
  // picked without a press.
  const Slot* chosen = ChosenSlot(collection);
  const Ref<Element> cells = ToolkitUI::Box(body, "row wrap collections-slots");
  for (const Slot& each : collection.slots)
    CollectionSlotCell(cells, collection, each, true, chosen ? chosen->index : NoSlot);
  if (chosen) {
    CollectionSlotPanel(body, collection, *chosen);
  } else {
    ToolkitUI::Text(body,
                    complete ? L::T("Все предметы зарегистрированы.")
                             : L::T("Нажмите на ячейку, чтобы увидеть подходящие предметы."),
                    "dim");
  }
  ToolkitUI::Text(body, L::T("Эффект коллекции"), "section");
  ToolkitUI::Text(body, collection.bonus, complete ? "gain" : "collections-effect");
  if (collection.period > 0) {
    // While the effect runs, the remaining time is shown. Without an entry in the store, or with
    // none of it left, the full length from the definition is shown instead.
    const auto left = sidebar.store.CollectionPeriods().find(collection.id);
    const bool runs = left != sidebar.store.CollectionPeriods().end() && left->second > 0;
    ToolkitUI::Text(body,
                    runs ? L::F("Действует ещё {0}", SidebarTime(left->second))
                         : L::F("Срок действия: {0}", SidebarTime(collection.period)),
                    "dim");
  }
  if (!collection.start.empty() || !collection.end.empty())
    ToolkitUI::Text(body, L::F("Период события: {0} — {1}", collection.start, collection.end), "dim");
  if (!collection.rewards.empty()) BuildReward(body, collection);
  ToolkitUI::Text(body, L::T("Коллекция общая для аккаунта. Зарегистрированные предметы расходуются."),
                  "dim collections-note");
  // Added to the pane and not to the scrolled body, so the question does not scroll away with the
  // details.
  BuildSidebarConfirmation(pane);
}

void CollectionsWindow::BuildReward(Parent parent, const Definition& collection) {
  // The caption depends on the claim alone, while the button works only for a reward that
  // CollectionRewardReady allows. An unfinished collection thus shows its reward with a disabled
  // button.
  const bool claimed = sidebar.store.CollectionClaimed(collection.id);
  ToolkitUI::Text(parent, L::T("Доп. награда"), "section");
  const Ref<Element> row = ToolkitUI::Box(parent, "row wrap");
  for (const SidebarItemDefinition& reward : collection.rewards)
    SidebarItemCell(row, reward.id, reward.count, reward.enchant, "collections-reward-cell");
  slot.toolkit.Request(row, claimed ? L::T("Получено") : L::T("Получить"),
                       [this, id = collection.id] { return TakeReward(id); },
                       {.name = "collections-reward-claim",
                        .kind = CollectionRewardReady(collection) ? ButtonKind::Primary : ButtonKind::Plain,
                        .enabled = sidebar.CanAct() && CollectionRewardReady(collection)});
}

void CollectionsWindow::CollectionSlotPanel(Parent parent, const Definition& collection, const Slot& place) {
  const Ref<Element> panel = ToolkitUI::Box(parent, "collections-slot-panel");
  panel->SetName("collections-slot-panel");
  // A filled slot shows what was registered and offers nothing from the bag.
  if (const SidebarCollectionItem* registered = RegisteredSlot(collection.id, place.index)) {
    ToolkitUI::Text(panel, L::F("Ячейка {0} · зарегистрировано", place.index + 1), "section");
    return CollectionItemLine(panel, registered->itemId, registered->count, registered->enchant, registered->blessed);
  }
  ToolkitUI::Text(panel,
                  place.items.size() > 1 ? L::F("Ячейка {0} · подойдёт любой вариант", place.index + 1)
                                         : L::F("Ячейка {0}", place.index + 1),
                  "section");
  // Any one of these variants fills the slot; they are alternatives, not a list of things to
  // gather.
  for (const SidebarItemDefinition& variant : place.items)
    CollectionItemLine(panel, variant.id, variant.count, variant.enchant, variant.blessed != 0);
  std::vector<Snapshot<InventoryItem>> candidates = CollectionCandidates(place);
  if (candidates.empty()) {
    ToolkitUI::Text(panel, L::T("В сумке нет подходящих предметов."), "dim");
    return;
  }
  // The candidates are sorted, so the cut keeps the ones to be offered first. The minimum stops
  // resize from adding empty entries to a shorter list.
  candidates.resize(std::min(candidates.size(), ShownCandidates));
  ToolkitUI::Text(panel, L::T("Можно зарегистрировать из сумки:"), "section");
  for (const Snapshot<InventoryItem>& item : candidates) {
    // Always found, because CollectionCandidates took the item by the same test. Register also
    // uses the first match, so both name the same amount: for a stack of 10 and a variant of 3,
    // the line says 3 and the badge 10.
    const auto variant = std::ranges::find_if(place.items, [&](const auto& each) { return Accepts(each, *item); });
    const Ref<Element> row =
        SidebarItemLine(panel, {.itemId = item->itemId,
                                .detail = L::F("Будет израсходовано: {0}", ServiceAmount(variant->count)),
                                .enchant = item->enchant});
    if (item->count > 1)
      ToolkitUI::Ignored(ToolkitUI::Text(row->Find(".commerce-icon"), SidebarCountBadge(item->count), "badge count"));
    // The references lead to the loaded definitions and not to locals of Build, while the closure
    // holds its own snapshot of the item. Only the first candidate can have the primary button,
    // and it loses it while a confirmation is open. The button is disabled until the store knows
    // the collection's category.
    slot.toolkit.Button(
        row, L::T("Внести"), [this, &collection, &place, item] { Register(collection, place, *item); },
        {.name = Concat("collections-register-", item->objectId),
         .kind = sidebar.confirmation || item != candidates.front() ? ButtonKind::Plain : ButtonKind::Primary,
         .classes = "collections-register",
         .enabled = sidebar.CanAct() && sidebar.store.CollectionCategories().contains(collection.category)});
  }
}

void CollectionsWindow::CollectionItemLine(Parent parent, std::int32_t itemId, std::int64_t count, int enchant,
                                           bool blessed) const {
  // Joins only the parts that say something: an enchantment of 3 and a count of 5 give "+3 · × 5"
  // with its wording, while a plain single item gets no detail.
  std::string detail;
  const auto add = [&detail](const std::string& part) { detail += Concat(detail.empty() ? "" : " · ", part); };
  if (enchant > 0) add(L::F("заточка от +{0}", enchant));
  if (count > 1) add(Concat("× ", ServiceAmount(count)));
  if (blessed) add(L::T("благословлённый"));
  SidebarItemLine(parent, {.itemId = itemId, .detail = detail});
}

// ---- Registered items and the bag

void CollectionsWindow::IndexCollections() {
  const SidebarStore& store = sidebar.store;
  // std::exchange stores the new revision and returns the old one, so the index is rebuilt once
  // after a change. It holds pointers obtained from the store, which is why it must be renewed
  // before RegisteredSlot reads it.
  if (std::exchange(collectionIndexRevision, store.collectionRevision) != store.collectionRevision) {
    collectionIndex.clear();
    for (const auto& [number, all] : store.CollectionCategories()) {
      for (const SidebarCollection& each : all.collections) collectionIndex[each.id] = store.Collection(each.id);
    }
  }
  // The bag has a revision of its own, so a change of items does not rebuild the collections, and
  // the reverse.
  if (std::exchange(collectionBagRevision, Bag().ContentRevision()) == Bag().ContentRevision()) return;
  collectionBag.clear();
  for (const auto& [objectId, item] : *Bag().Items()) {
    // Worn items are left out and so cannot be offered. One item id can have several entries, for
    // instance with different enchantments.
    if (!item->equipped) collectionBag[item->itemId].push_back(item);
  }
}

const SidebarCollectionItem* CollectionsWindow::RegisteredSlot(std::int32_t id, std::int32_t place) const {
  const auto known = collectionIndex.find(id);
  // A collection that is not in the index is looked up in the store directly, so a missing entry
  // costs time but gives no wrong answer.
  const SidebarCollection* collection = known == collectionIndex.end() ? sidebar.store.Collection(id) : known->second;
  if (!collection) return nullptr;
  // Null has two causes that callers treat alike: the store does not know the collection, or
  // nothing is registered in this slot.
  const auto item = std::ranges::find(collection->items, place, &SidebarCollectionItem::slot);
  return item == collection->items.end() ? nullptr : &*item;
}

int CollectionsWindow::CollectionFilled(const Definition& collection) const {
  return int(std::ranges::count_if(collection.slots,
                                   [&](const Slot& each) { return CollectionSlotDone(collection.id, each.index); }));
}

bool CollectionsWindow::CollectionComplete(const Definition& collection) const {
  // A collection without slots does not count as complete. Otherwise 0 == 0 would make its reward
  // ready at once.
  return !collection.slots.empty() && CollectionFilled(collection) == std::ssize(collection.slots);
}

bool CollectionsWindow::CollectionRewardReady(const Definition& collection) const {
  // The quick tests come first; counting the slots is left for collections that have an unclaimed
  // reward.
  return !collection.rewards.empty() && !sidebar.store.CollectionClaimed(collection.id) &&
         CollectionComplete(collection);
}

// Within both the plain and the augmented group the lowest enchantment comes first, so the least
// improved item is offered first. The object id breaks ties, which keeps the order the same
// between rebuilds. Plain items at +0 and +4 thus come before an augmented one at +0.
std::vector<Snapshot<InventoryItem>> CollectionsWindow::CollectionCandidates(const Slot& place) const {
  std::vector<Snapshot<InventoryItem>> found;
  for (const SidebarItemDefinition& variant : place.items) {
    const auto held = collectionBag.find(variant.id);
    if (held == collectionBag.end()) continue;
    for (const Snapshot<InventoryItem>& item : held->second) {
      // One item can satisfy two variants: with variants at +0 and +3 of the same id, an item at
      // +5 fits both. The count test keeps it from being listed twice.
      if (Accepts(variant, *item) && std::ranges::count(found, item) == 0) found.push_back(item);
    }
  }
  // Augmented items last: their rows look like the others, and the first row is offered.
  std::ranges::sort(
      found, {}, [](const auto& item) { return std::tuple(item->augmentation1 != 0, item->enchant, item->objectId); });
  return found;
}

// Gives the same answer as asking whether CollectionCandidates is empty, but stops at the first
// match and builds no list. This matters because the Fillable filter asks it for many slots.
bool CollectionsWindow::FitsFromBag(const Slot& place) const {
  return std::ranges::any_of(place.items, [this](const SidebarItemDefinition& variant) {
    const auto held = collectionBag.find(variant.id);
    return held != collectionBag.end() &&
           std::ranges::any_of(held->second, [&](const auto& item) { return Accepts(variant, *item); });
  });
}

bool CollectionsWindow::CollectionCanFill(const Definition& collection) const {
  // One open slot with a fitting item is enough; the collection need not become complete.
  return std::ranges::any_of(collection.slots, [&](const Slot& each) {
    return !CollectionSlotDone(collection.id, each.index) && FitsFromBag(each);
  });
}

// ---- Requests

Task<> CollectionsWindow::ToggleFavorite(std::int32_t id) {
  // Sends the opposite of the mark in the store at the moment of the press. The star changes with
  // the store, not with the press itself.
  return sidebar.Request({.packets = {SidebarRequests::CollectionFavorite(id, !sidebar.store.CollectionFavorite(id))},
                          .answers = {SidebarOpcode::CollectionFavorite}});
}

Task<> CollectionsWindow::TakeReward(std::int32_t id) {
  return sidebar.Request({.packets = {SidebarRequests::CollectionReward(id)},
                          .answers = {SidebarOpcode::CollectionRewarded},
                          .write = true});
}

void CollectionsWindow::Register(const Definition& collection, const Slot& place, const InventoryItem& item) {
  // The item must be one that the slot accepts, as the variant is used below without a check. The
  // buttons of CollectionSlotPanel pass only such items.
  const auto variant = std::ranges::find_if(place.items, [&](const auto& each) { return Accepts(each, item); });
  // Tests again whether the question still holds, as the bag and the store may change while it is
  // open. The lookups are renewed first, since otherwise old contents would be tested. The slot
  // must still be open, and the same object must still be a candidate: unworn, with enough count
  // and enchantment. Its id is kept because the reference to the item does not outlast this call.
  const auto stillFits = [this, &collection, &place, objectId = item.objectId] {
    IndexCollections();
    return !CollectionSlotDone(collection.id, place.index) &&
           std::ranges::any_of(CollectionCandidates(place),
                               [objectId](const auto& each) { return each->objectId == objectId; });
  };
  // Slot index 0 is shown to the player as 1, while the request carries the index itself. The
  // request names the object and not the item id, so the very stack that was offered is
  // registered.
  ConfirmSidebar(
      L::F("Внести в «{0}», ячейка {1}:\n{2} × {3}.\nПредметы будут израсходованы без возврата.", collection.name,
           place.index + 1, ItemName(item.itemId, item.enchant), ServiceAmount(variant->count)),
      SidebarRequests::CollectionRegister(collection.id, place.index, item.objectId),
      {SidebarOpcode::CollectionRegistered}, stillFits);
}

}  // namespace orvessa
