// The coin shop, its currencies, and the search of players' stores.
#include <algorithm>
#include <set>

#include "state/sidebar/sidebar_fields.h"
#include "state/sidebar/sidebar_store.h"

namespace orvessa {
namespace {

using namespace sidebar;

constexpr int MaximumRewards = 1000, MaximumProducts = 350, MaximumOffers = 1000, MaximumDeals = 2000,
              MaximumStatistics = 5, MaximumItemBytes = 4096, MaximumVendorName = 64;

SidebarShopProduct ReadProduct(WireReader& reader) {
  SidebarShopProduct product{.id = Positive(reader.D()), .itemId = Positive(reader.D())};
  // The costs are stored by column: the items of all costs, then their counts, then their enchant
  // values. Merging the three loops would misread the packet.
  for (SidebarReward& cost : product.costs) cost.itemId = reader.D();
  for (SidebarReward& cost : product.costs) cost.count = Nonnegative(reader.Q());
  for (SidebarReward& cost : product.costs) cost.enchant = reader.H();
  // The remaining amounts and seconds are taken as they come, so negative values are possible,
  // unlike in the counts above.
  product.remaining = reader.D();
  product.remainingSeconds = reader.D();
  product.serverRemaining = reader.D();
  product.circle = reader.H();
  for (std::int32_t& probability : product.probabilities) probability = Nonnegative(reader.D());
  return product;
}

SidebarReward ReadBought(WireReader& reader) {
  SidebarReward reward{.index = reader.C()};
  reward.itemId = Positive(reader.D());
  reward.count = Nonnegative(reader.D());
  return reward;
}

InventoryItem ReadStoreItem(WireReader& reader) {
  // The item is preceded by its length in bytes. A reader limited to that record keeps a malformed
  // item from running into the fields that follow.
  WireReader record(reader.View(reader.Count(MaximumItemBytes)));
  const InventoryItem item = InventoryItem::Read(record, /*product=*/true);
  // The item must fill its record exactly; leftover bytes are an error.
  record.End();
  return item;
}

SidebarStoreOffer ReadOffer(WireReader& reader) {
  // Designated initializers are evaluated in the order written, which here is the order of the
  // packet.
  return {.vendor = reader.SS(MaximumVendorName),
          .vendorId = Positive(reader.D()),
          .type = reader.C(),
          .price = Nonnegative(reader.Q()),
          .position = WorldPosition::Read(reader),
          .item = ReadStoreItem(reader)};
}

SidebarStoreHistory ReadDeal(WireReader& reader) {
  return {.itemId = Positive(reader.D()),
          .type = reader.C(),
          .enchant = reader.C(),
          .price = Nonnegative(reader.Q()),
          .count = Nonnegative(reader.Q())};
}

SidebarStoreStatistic ReadTraded(WireReader& reader) {
  // The value precedes the item in the packet but follows it in the result, so it is read first.
  // It is 32 bits wide here and 64 in ReadDearest.
  const std::int64_t value = Nonnegative(reader.D());
  return {ReadStoreItem(reader), value};
}

SidebarStoreStatistic ReadDearest(WireReader& reader) {
  const std::int64_t value = Nonnegative(reader.Q());
  return {ReadStoreItem(reader), value};
}

}  // namespace

// The revision is raised in each case, not once at the end, because a purchase or a single page
// may leave the visible products unchanged.
bool SidebarStore::ReadShop(int opcode, WireReader& reader) {
  switch (opcode) {
    case SidebarOpcode::PcCafePoints: {
      // The 14 bytes after the points are skipped, yet they must be present for the end check to
      // pass.
      constexpr int OtherFields = 4 + 1 + 4 + 1 + 4;
      const std::int32_t points = Nonnegative(reader.D());
      reader.Skip(OtherFields);
      reader.End();
      pcCafePoints = points;
      ++shopRevision;
      return true;
    }
    case SidebarOpcode::HonorCoins: {
      const std::int64_t coins = Nonnegative(reader.Q());
      reader.End();
      honorCoins = coins;
      ++shopRevision;
      return true;
    }
    case SidebarOpcode::PurchaseResult: ReadPurchase(reader); return true;
    case SidebarOpcode::ShopPage: ReadShopPage(reader); return true;
    default: return false;
  }
}

void SidebarStore::ReadPurchase(WireReader& reader) {
  // Zero means success here.
  const bool success = reader.C() == 0;
  const std::int32_t type = reader.C(), id = reader.D();
  std::vector<SidebarReward> bought = ReadList(reader, MaximumRewards, ReadBought);
  const std::int32_t remaining = Nonnegative(reader.D());
  reader.End();
  Answered(success, std::move(bought));
  lastId = id;
  // Product ids are looked up in the list on display, so a purchase from another shop type must
  // not touch it. The answer itself has already been recorded.
  if (!success || type != shopType) return;
  const auto product = std::ranges::find(products, id, &SidebarShopProduct::id);
  if (product != products.end()) product->remaining = remaining;
  ++shopRevision;
}

void SidebarStore::ReadShopPage(WireReader& reader) {
  const std::int32_t type = reader.C(), page = reader.C(), count = reader.C();
  std::vector<SidebarShopProduct> rows = ReadList(reader, MaximumProducts, ReadProduct);
  reader.End();
  // Page 1 may begin any shop type, while later pages must continue the type being loaded. After
  // page 1 of type 1, page 2 of type 2 is refused, so that two shops are never joined.
  Demand(page == 1 || type == loadingShopType, "Mixed shop pages");
  std::optional<std::vector<SidebarShopProduct>> all = shopPages.Add(page, count, std::move(rows));
  if (all) {
    // Checked on the joined list, since a duplicate may be split between two pages. ReadPurchase
    // relies on unique ids to find its product.
    std::set<std::int32_t> ids;
    for (const SidebarShopProduct& product : *all) Demand(ids.insert(product.id).second, "Duplicate shop product");
  }
  // Set even when the list is still incomplete, because the next page is compared with it. The
  // products on display stay until the new list is whole.
  loadingShopType = type;
  if (!all) return;
  products = std::move(*all);
  shopType = type;
  shopReceived = true;
  ++shopRevision;
}

bool SidebarStore::ReadStoreSearch(int opcode, WireReader& reader) {
  // Shared by the offers and the history, which differ in page buffer, row limit, row reader and
  // target. The visible list and storeRevision change when Add returns the joined rows, not with
  // each page.
  const auto readPage = [&](auto& pages, int maximum, auto element, auto& list, bool& received) {
    const int page = reader.C(), count = reader.C();
    auto rows = ReadList(reader, maximum, element);
    reader.End();
    if (auto all = pages.Add(page, count, std::move(rows))) {
      list = std::move(*all);
      received = true;
      ++storeRevision;
    }
  };
  switch (opcode) {
    case SidebarOpcode::StoreOffers:
      readPage(storePages, MaximumOffers, ReadOffer, storeOffers, storesReceived);
      return true;
    case SidebarOpcode::StoreHistory:
      readPage(historyPages, MaximumDeals, ReadDeal, storeHistory, storeHistoryReceived);
      return true;
    case SidebarOpcode::StoreStatistics: {
      // The declarators are evaluated in order, so the traded items are read before the dearest
      // ones, as the packet has them.
      std::vector<SidebarStoreStatistic> traded = ReadList(reader, MaximumStatistics, ReadTraded),
                                         dearest = ReadList(reader, MaximumStatistics, ReadDearest);
      reader.End();
      mostTraded = std::move(traded);
      highestPrices = std::move(dearest);
      storeStatisticsReceived = true;
      ++storeRevision;
      return true;
    }
    default: return false;
  }
}

}  // namespace orvessa
