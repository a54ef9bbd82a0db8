#include <algorithm>

#include "runtime/text.h"
#include "sample_game/items.h"
#include "sample_game/sidebar.h"
#include "sandbox/community/companions.h"
#include "sandbox/inventory/bag.h"
#include "sandbox/packets/inventory_packets.h"
#include "sandbox/packets/packet_fields.h"
#include "state/sidebar/sidebar_records.h"
#include "state/sidebar/sidebar_requests.h"

namespace orvessa::sandbox {
namespace {

namespace item = sample::item;

struct Ware {
  int vendor;  // a companion
  int kind, itemId;
  std::int64_t count, price;
};
constexpr Ware Wares[] = {{0, SidebarStoreOffer::Sells, item::WolfPelt, 12, 90},
                          {0, SidebarStoreOffer::Sells, item::HarbourSword, 1, 2400},
                          {1, SidebarStoreOffer::Sells, item::HealingPotion, 150, 36},
                          {1, SidebarStoreOffer::Buys, item::WolfPelt, 40, 75},
                          {2, SidebarStoreOffer::Sells, item::IronOre, 300, 14},
                          {2, SidebarStoreOffer::SellsPackage, item::CrystalD, 20, 280},
                          {3, SidebarStoreOffer::Buys, item::Pearl, 5, 1900},
                          {3, SidebarStoreOffer::Sells, item::Spellbook, 1, 6500}};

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

void WriteItem(WireWriter& w, int itemId, std::int64_t count) {
  const Bytes record = packets::ItemRecords({Bag::Record(itemId, itemId, count)});
  w.D(int(record.size())).B(record);
}

class StoreSearch final : public Feature {
 public:
  explicit StoreSearch(World& world) : Feature(world) {
    world.On(SidebarRequest::StoreSearch, [this](Request r) { Search(r); });
    world.On(SidebarRequest::StoreStatistics, [](Request r) {
      WireWriter w = packets::Begin(SidebarOpcode::StoreStatistics);
      w.D(3);
      WriteItem(w.D(5400), item::Soulshot, 1);
      WriteItem(w.D(820), item::WolfPelt, 1);
      WriteItem(w.D(310), item::IronOre, 1);
      w.D(2);
      WriteItem(w.Q(48'000), item::TideBlade, 1);
      WriteItem(w.Q(21'500), item::LifeStone, 1);
      r.player.Tell(w.Bytes());
    });
  }

 private:
  void Search(Request r) {
    const std::string text = r.fields.SS(MainSidebarRequests::MaximumSearchLength);
    const int type = r.fields.C(), itemType = r.fields.C();
    r.fields.Skip(1);
    const bool collections = r.fields.C() == 1;
    std::vector<const Ware*> found;
    for (const Ware& ware : Wares) {
      const sample::Item& known = *sample::FindItem(ware.itemId);
      const bool buys = ware.kind == SidebarStoreOffer::Buys;
      if ((FindNoCase(known.name.ru, text) != text.npos || FindNoCase(known.name.en, text) != text.npos) &&
          (type == StoreSearchType::All || buys == (type == StoreSearchType::Buying)) &&
          IsOfType(ware.itemId, itemType) && (!collections || ServesCollection(ware.itemId)))
        found.push_back(&ware);
    }
    const std::vector<WorldEntity> vendors = Companions(world);
    WireWriter offers = packets::Begin(SidebarOpcode::StoreOffers), deals = packets::Begin(SidebarOpcode::StoreHistory);
    offers.C(1).C(1).D(int(found.size()));
    deals.C(1).C(1).D(int(found.size()));
    for (const Ware* ware : found) {
      const WorldEntity& vendor = vendors[ware->vendor];
      offers.SS(vendor.name).D(vendor.objectId).C(ware->kind).Q(ware->price).B(packets::At(vendor.position));
      WriteItem(offers, ware->itemId, ware->count);
      deals.D(ware->itemId).C(ware->kind).C(0).Q(ware->price - ware->price / 10).Q(ware->count);
    }
    r.player.Tell(offers.Bytes());
    r.player.Tell(deals.Bytes());
  }
};

}  // namespace

void AddStoreSearch(World& world) { world.Add<StoreSearch>(); }

}  // namespace orvessa::sandbox
