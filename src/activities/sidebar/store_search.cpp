/*
 * Shows store offers, past trades and trade statistics, and opens the store of a vendor in sight.
 * The search text and the filters for stores, items and collections travel to the server in the
 * request, while sorting and paging work on offers already received. A tab or filter changes its
 * field first and then asks anew through Question. Building the offers also records the vendors on
 * the page, and Key later checks whether they are in sight.
 */
#include "activities/sidebar/store_search.h"

#include <algorithm>

#include "runtime/numbers.h"
#include "windows/shared/amounts.h"

namespace orvessa {
namespace {

constexpr int AnySubType = 255;
// A value's position in these arrays is the position of its tab in BuildFilters, so values and
// titles must keep the same order.
constexpr int StoreTypes[] = {StoreSearchType::All, StoreSearchType::Selling, StoreSearchType::Buying};
constexpr int ItemTypes[] = {StoreItemType::All, StoreItemType::Equipment, StoreItemType::Enhancements,
                             StoreItemType::Supplies};

// Returns the index of the value, or the array's length if it is absent. storeType and
// storeItemType are set only to All or from these arrays, so their tab is always found: Selling
// gives 1.
int PlaceOf(const auto& values, int value) { return int(std::ranges::find(values, value) - std::begin(values)); }

std::string EachPrice(std::int64_t price) { return L::F("{0} остры за штуку", ServiceAmount(price)); }

}  // namespace

SidebarExchange StoreSearchWindow::Question() const {
  // The statistics have a request of their own. The other two tabs share one packet, for which
  // both offers and history are expected as answers.
  if (view.tab == Statistics)
    return {.packets = {SidebarRequests::StoreStatistics()}, .answers = {SidebarOpcode::StoreStatistics}};
  return {.packets = {SidebarRequests::StoreSearch(view.search, storeType, storeItemType, AnySubType, storeCollection)},
          .answers = {SidebarOpcode::StoreOffers, SidebarOpcode::StoreHistory}};
}

void StoreSearchWindow::Reset() {
  // The base resets only the view. Open does not touch the three fields below either, so these
  // filters survive closing and reopening the window until Reset runs.
  SidebarWindow::Reset();
  storeType = StoreSearchType::All;
  storeItemType = StoreItemType::All;
  storeCollection = false;
}

// The key includes the vendors' signs, because vendors come into sight and signs disappear.
void StoreSearchWindow::Key(ViewKey& key) const {
  SidebarWindow::Key(key);
  key.Add(vendors.pending());
  // The list was filled by an earlier build, so the key follows the vendors that were put on the
  // page and not every vendor in the offers.
  for (const std::int32_t vendor : shownVendors) key.Add(InSight(vendor));
}

void StoreSearchWindow::BuildContent(Parent list) {
  AskingTabs(list, "sidebar-stores-tab", {L::T("Предложения"), L::T("История сделок"), L::T("Статистика")}, view.tab,
             [this](int tab) { view.tab = tab; });
  if (view.tab == Statistics) return BuildStatistics(list);
  if (view.filters) BuildFilters(list);
  // BuildOffer appends to this list. Without clearing it, vendors of earlier pages would go on
  // changing the key. The history leaves it empty.
  shownVendors.clear();
  view.tab == History ? BuildHistory(list) : BuildOffers(list);
}

void StoreSearchWindow::BuildFilters(Parent list) {
  // The server does the searching here, so applying the text sends a new request instead of
  // filtering the rows.
  SidebarSearch(list, [this] { RefreshSidebar().Detach(); });
  const Ref<Element> row = ToolkitUI::Box(list, "row wrap sidebar-filters");
  AskingTabs(row, "sidebar-store-type", {L::T("Все лавки"), L::T("Продают"), L::T("Покупают")},
             PlaceOf(StoreTypes, storeType), [this](int place) { storeType = StoreTypes[place]; });
  AskingTabs(row, "sidebar-store-items", {L::T("Все предметы"), L::T("Снаряжение"), L::T("Усиления"), L::T("Припасы")},
             PlaceOf(ItemTypes, storeItemType), [this](int place) { storeItemType = ItemTypes[place]; });
  const auto toggle = [this] {
    Restart();
    storeCollection = !storeCollection;
    return RefreshSidebar();
  };
  slot.toolkit.Request(row, storeCollection ? L::T("✓ Только для коллекций") : L::T("Предметы для коллекций"), toggle,
                       {.name = "sidebar-store-collection",
                        .classes = storeCollection ? "selected" : "",
                        .enabled = !sidebar.Pending()});
  if (view.tab != Offers) return;
  // In this window view.selected holds the sorting, and its reset value 0 means Cheapest. The
  // titles follow the order of the Sorting enum. Another order needs no new data, hence
  // SidebarTabs and not AskingTabs.
  SidebarTabs(row, "sidebar-store-order", {L::T("Сначала дешевле"), L::T("Сначала дороже"), L::T("Ближе ко мне")},
              view.selected, [this](int sorting) { view.selected = sorting; });
}

void StoreSearchWindow::BuildOffers(Parent list) {
  // Sorting pointers leaves the store's own list in its order and copies no offers. They are valid
  // only while storeOffers is unchanged, so they must not outlive this build.
  std::vector<const SidebarStoreOffer*> offers;
  for (const SidebarStoreOffer& offer : sidebar.store.storeOffers) offers.push_back(&offer);
  // The sort is stable, so offers at the same price keep the order of the store's list. Without a
  // player DistanceTo gives 0 for each offer, and Nearest then leaves that order as it is.
  std::ranges::stable_sort(offers, [this](const SidebarStoreOffer* a, const SidebarStoreOffer* b) {
    if (view.selected == Nearest) return DistanceTo(*a) < DistanceTo(*b);
    return view.selected == Dearest ? a->price > b->price : a->price < b->price;
  });
  for (const SidebarStoreOffer* offer : SidebarPage(offers)) BuildOffer(list, *offer);
  if (offers.empty()) SidebarEmpty(list, sidebar.store.storesReceived, L::T("Лавки не найдены"));
  SidebarPager(list, int(offers.size()));
}

void StoreSearchWindow::BuildOffer(Parent list, const SidebarStoreOffer& offer) {
  const char* deed = offer.type == SidebarStoreOffer::Buys           ? L::N("{0} · покупает")
                     : offer.type == SidebarStoreOffer::SellsPackage ? L::N("{0} · продаёт комплект")
                                                                     : L::N("{0} · продаёт");
  const bool near = InSight(offer.vendorId);
  // Vendors out of sight are recorded too: when one of them comes into sight, the key must change
  // so that the button below can become enabled.
  shownVendors.push_back(offer.vendorId);
  const WorldPosition at = offer.position;
  const std::string place =
      L::F("Координаты: {0}, {1}, {2} · расстояние: {3}", at.x, at.y, at.z, RoundTo<std::int64_t>(DistanceTo(offer)));
  const Ref<Element> row = SidebarItemLine(list, {.itemId = offer.item.itemId,
                                                  .count = offer.item.count,
                                                  .detail = Concat(L::F(deed, offer.vendor), " · ", place),
                                                  .figure = EachPrice(offer.price),
                                                  .enchant = offer.item.enchant,
                                                  .name = Concat("sidebar-vendor-", offer.vendorId)});
  row->AddClass("sidebar-offer");
  if (!near)
    ToolkitUI::Text(row->Find(".commerce-item-text"), L::T("Подойдите к торговцу, чтобы открыть лавку."),
                    "commerce-item-count");
  // The press keeps only the vendor's id, because the offer itself may have been replaced by then.
  slot.toolkit.Button(
      row, L::T("Открыть лавку"), [this, id = offer.vendorId] { vendors.open(id); },
      {.name = Concat("sidebar-visit-", offer.vendorId), .enabled = near && !vendors.pending() && !sidebar.Pending()});
}

void StoreSearchWindow::BuildHistory(Parent list) {
  const std::vector<SidebarStoreHistory>& deals = sidebar.store.storeHistory;
  // Type 0 is shown as a sale and any other value as a purchase.
  for (const SidebarStoreHistory& deal : SidebarPage(deals))
    SidebarItemLine(list, {.itemId = deal.itemId,
                           .count = deal.count,
                           .detail = deal.type == 0 ? L::T("Продажа") : L::T("Покупка"),
                           .figure = EachPrice(deal.price),
                           .enchant = deal.enchant});
  if (deals.empty()) SidebarEmpty(list, sidebar.store.storeHistoryReceived, L::T("Сделок по этому запросу нет"));
  SidebarPager(list, int(deals.size()));
}

void StoreSearchWindow::BuildStatistics(Parent list) {
  const SidebarStore& store = sidebar.store;
  // Only when both lists are empty does the empty state appear. If one has rows, both headings are
  // shown.
  if (store.mostTraded.empty() && store.highestPrices.empty())
    return SidebarEmpty(list, store.storeStatisticsReceived, L::T("Статистика пока пуста"));
  ToolkitUI::Text(list, L::T("Чаще всего торгуют"), "section");
  for (const SidebarStoreStatistic& row : store.mostTraded)
    SidebarItemLine(list, {.itemId = row.item.itemId, .count = row.value, .detail = L::T("объём торгов")});
  ToolkitUI::Text(list, L::T("Самые дорогие сделки"), "section");
  // Here value is the price of the whole deal and the count comes from the item. In the list
  // above, value is the traded volume and is itself shown as the count.
  for (const SidebarStoreStatistic& row : store.highestPrices)
    SidebarItemLine(list, {.itemId = row.item.itemId,
                           .count = row.item.count,
                           .figure = L::F("{0} остры за сделку", ServiceAmount(row.value)),
                           .enchant = row.item.enchant});
}

double StoreSearchWindow::DistanceTo(const SidebarStoreOffer& offer) const {
  const WorldEntity* player = Stores().world.Player();
  // A result of 0 can also mean that the player's position is unknown.
  return player ? HorizontalDistance(player->position, offer.position) : 0;
}

bool StoreSearchWindow::InSight(std::int32_t vendorId) const {
  const WorldEntity* vendor = Stores().world.Find(vendorId);
  // The entity alone is not enough: a vendor who is still in the world but has no private store
  // counts as out of sight, and the store cannot be opened from here.
  return vendor && vendor->HasPrivateStore();
}

}  // namespace orvessa
