/*
 * Answers two sidebar requests: a search through the goods on keepers' stalls, and a statistics
 * page with fixed figures. A search reads its filters from the request, takes all wares from
 * StallWares and erases those that fail a filter. One loop then fills two packets from what is
 * left, the offers and the deal history, so both list the same wares in the same order. No state
 * is kept between requests.
 */
#include <algorithm>

#include "runtime/text.h"
#include "sample_game/items.h"
#include "sample_game/sidebar.h"
#include "sandbox/inventory/bag.h"
#include "sandbox/packets/inventory_packets.h"
#include "sandbox/packets/packet_fields.h"
#include "sandbox/trade/keepers.h"
#include "state/sidebar/sidebar_records.h"
#include "state/sidebar/sidebar_requests.h"

namespace orvessa::sandbox {
namespace {

namespace item = sample::item;

int KindOf(const Actor& keeper) {
  switch (keeper.body.operationType) {
    case StoreOperation::Buy: return SidebarStoreOffer::Buys;
    case StoreOperation::PackageSell: return SidebarStoreOffer::SellsPackage;
    default: return SidebarStoreOffer::Sells;
  }
}

// The id must belong to a known item, since the lookup is dereferenced unchecked. Scrolls are told
// by id, not by kind, so a further enhancement has to be added here. An unlisted type lets every
// item pass.
bool IsOfType(int itemId, int type) {
  const sample::Item& known = *sample::FindItem(itemId);
  switch (type) {
    case StoreItemType::Equipment: return known.IsWorn();
    case StoreItemType::Enhancements: return itemId == item::WeaponScroll || itemId == item::ArmorScroll;
    case StoreItemType::Supplies: return known.kind == sample::ItemKind::Supply;
    default: return true;
  }
}

bool ServesCollection(int itemId) {
  for (const sample::Collection& collection : sample::Collections()) {
    for (const sample::CollectionSlot& slot : collection.slots) {
      if (std::ranges::count(slot.variants, itemId, &sample::SidebarItem::id) > 0) return true;
    }
  }
  return false;
}

// The length counts the record alone, without the length field itself.
void WriteItem(WireWriter& w, const InventoryItem& item) {
  const Bytes record = packets::ItemRecords({item});
  w.D(int(record.size())).B(record);
}

void WriteItem(WireWriter& w, int itemId) { WriteItem(w, Bag::Record(itemId, itemId, 1)); }

class StoreSearch final : public Feature {
 public:
  explicit StoreSearch(World& world) : Feature(world) {
    world.On(SidebarRequest::StoreSearch, [this](Request r) { Search(r); });
    world.On(SidebarRequest::StoreStatistics, [](Request r) {
      WireWriter w = packets::Begin(SidebarOpcode::StoreStatistics);
      w.D(3);
      // The figure is written while the argument is evaluated, so it precedes the item in the
      // packet.
      WriteItem(w.D(5400), item::Soulshot);
      WriteItem(w.D(820), item::WolfPelt);
      WriteItem(w.D(310), item::IronOre);
      w.D(2);
      WriteItem(w.Q(48'000), item::TideBlade);
      WriteItem(w.Q(21'500), item::LifeStone);
      r.player.Tell(w.Bytes());
    });
  }

 private:
  void Search(Request r) {
    // The reads follow the layout of the request, so their order must not change.
    const std::string text = r.fields.SS(SidebarRequests::MaximumSearchLength);
    const int type = r.fields.C(), itemType = r.fields.C();
    r.fields.Skip(1);
    const bool collections = r.fields.C() == 1;
    std::vector<StallWare> found = StallWares(world);
    // True means the ware is dropped. A name may match in either language. Any type other than All
    // and Buying keeps the keepers who sell, packages included.
    std::erase_if(found, [&](const StallWare& ware) {
      const sample::Item& known = *sample::FindItem(ware.item.itemId);
      const bool named = FindNoCase(known.name.ru, text) != text.npos || FindNoCase(known.name.en, text) != text.npos;
      const bool buys = KindOf(*ware.keeper) == SidebarStoreOffer::Buys;
      return !named || (type != StoreSearchType::All && buys != (type == StoreSearchType::Buying)) ||
             !IsOfType(ware.item.itemId, itemType) || (collections && !ServesCollection(ware.item.itemId));
    });
    WireWriter offers = packets::Begin(SidebarOpcode::StoreOffers), deals = packets::Begin(SidebarOpcode::StoreHistory);
    offers.C(1).C(1).D(int(found.size()));
    deals.C(1).C(1).D(int(found.size()));
    for (const auto& [keeper, ware, price] : found) {
      const int kind = KindOf(*keeper);
      offers.SS(keeper->body.name).D(keeper->Id()).C(kind).Q(price).B(packets::At(keeper->body.position));
      WriteItem(offers, ware);
      // The deal price is the offer less a tenth, in whole numbers: 1005 gives 1005 - 100 = 905,
      // and a price below 10 stays as it is.
      deals.D(ware.itemId).C(kind).C(ware.enchant).Q(price - price / 10).Q(ware.count);
    }
    r.player.Tell(offers.Bytes());
    r.player.Tell(deals.Bytes());
  }
};

}  // namespace

void AddStoreSearch(World& world) { world.Add<StoreSearch>(); }

}  // namespace orvessa::sandbox
