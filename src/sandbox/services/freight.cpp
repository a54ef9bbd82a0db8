/*
 * Sends items between the characters of one account. The keeper lists the recipients, then the
 * items on offer, and a sent item moves from the sender's bag into a parcel kept under the
 * recipient's id. The parcel waits there until that character enters the world and receives it.
 */
#include <algorithm>

#include "sandbox/packets/inventory_packets.h"
#include "sandbox/packets/packet_fields.h"
#include "sandbox/trade/counter.h"
#include "sandbox/world/world.h"
#include "state/freight/freight_requests.h"

namespace orvessa::sandbox {
namespace {

constexpr std::int64_t Fee = 100;
constexpr int HeaderPart = 1, ItemsPart = 2;

// The warehouse keeper sends items to the other characters of the account. The sender gets no notice of their arrival.
class Freight final : public Feature {
 public:
  explicit Freight(World& world) : Feature(world) {
    world.OnBypass("freight", [](const Command& c) {
      WireWriter w = packets::Begin(FreightOpcode::Recipients).D(int(c.player.siblings.size()));
      for (const auto& [id, name] : c.player.siblings) w.D(id).S(name);
      c.player.Tell(w.Bytes());
    });
    world.On(FreightRequest::Items, &Freight::List);
    world.On(FreightRequest::Send, [this](Request r) { Send(r); });
  }

 private:
  // Filters the list on offer: worn items, quest items and money are left out.
  static bool CanBeSent(const InventoryItem& item) {
    return !item.equipped && !item.IsQuestItem() && item.itemId != Bag::Money;
  }

  // Answers in two packets, first the header with the recipient and the sender's money, then the
  // items.
  static void List(Request r) {
    const std::int32_t recipient = r.fields.D();
    std::vector<InventoryItem> items;
    std::ranges::copy_if(r.player.items, std::back_inserter(items), CanBeSent);
    r.player.Tell(packets::Begin(FreightOpcode::Items)
                      .C(HeaderPart)
                      .D(recipient)
                      .Q(Bag::Count(r.player, Bag::Money))
                      .D(int(items.size()))
                      .Bytes());
    WireWriter w = packets::Begin(FreightOpcode::Items).C(ItemsPart).D(int(items.size())).D(int(items.size()));
    for (const InventoryItem& item : items) w.B(packets::ItemRecords({item})).D(item.objectId);
    r.player.Tell(w.Bytes());
  }

  void Entered(Actor& player) override {
    // The exchange empties the parcel before delivery, so entering again does not deliver the same
    // items twice.
    for (const InventoryItem& item : std::exchange(parcels[player.Id()], {})) world.Get<Bag>().Receive(player, item);
  }

  void Send(Request r) {
    auto& parcel = parcels[r.fields.D()];
    Bag& bag = world.Get<Bag>();
    if (Bag::Count(r.player, Bag::Money) < Fee) return r.Refuse();
    // The parcel may still hold earlier shipments, so success shows in its growth, not in its
    // being nonempty: from 2 items to 3, for example.
    const std::size_t before = parcel.size();
    for (int left = r.fields.D(); left > 0; --left) {
      const std::int32_t objectId = r.fields.D();
      const std::int64_t count = r.fields.Q();
      // An item that cannot be taken is skipped, and the rest still go.
      if (const auto taken = bag.TakeFrom(r.player, objectId, count)) parcel.push_back(*taken);
    }
    if (parcel.size() == before) return r.Refuse();
    // The fee is taken last, so a request that moved nothing costs nothing.
    bag.Take(r.player, Bag::Money, Fee);
  }

  std::map<std::int32_t, std::vector<InventoryItem>> parcels;  // by recipient
};

}  // namespace

void AddFreight(World& world) { world.Add<Freight>(); }

}  // namespace orvessa::sandbox
