/*
 * Shows how wares would look when worn, for a fee. TellOffers lists each item that CanBeTried
 * accepts, and Show checks the client's choice by the same rule, adds up the fees and answers with
 * one item id for each slot. Nothing is put into the bag; the player pays for the view alone.
 */
#include <algorithm>

#include "sample_game/items.h"
#include "sandbox/inventory/bag.h"
#include "sandbox/packets/message_packets.h"
#include "sandbox/packets/packet_fields.h"
#include "sandbox/world/world.h"
#include "state/messages/message_ids.h"
#include "state/try_on/try_on_requests.h"

namespace orvessa::sandbox {
namespace {

constexpr int ListKind = 5056, ResultKind = 59, ListId = 31, FeeShare = 20;

// A twentieth of the price, but at least 10: a price of 1000 gives 50, while 150 gives 7 and is
// raised to 10.
std::int64_t FeeOf(const sample::Item& item) { return std::max<std::int64_t>(10, item.price / FeeShare); }

// The merchant's fitting room, for everything that can be worn.
class TryOn final : public Feature {
 public:
  explicit TryOn(World& world) : Feature(world) {
    world.OnBypass("try_on", [](const Command& c) { TellOffers(c.player); });
    world.On(TryOnRequest::Preview, [this](Request r) { Show(r); });
  }

 private:
  static bool CanBeTried(const sample::Item& item) {
    return item.IsWorn() && item.price > 0 && int(item.slot) <= int(MerchantPreviewSlot::Face);
  }

  static void TellOffers(const Actor& player) {
    std::vector<const sample::Item*> offers;
    for (const sample::Item& item : sample::Items()) {
      if (CanBeTried(item)) offers.push_back(&item);
    }
    WireWriter w = packets::Begin(TryOnOpcode::List);
    w.D(ListKind).Q(Bag::Count(player, Bag::Money)).D(ListId).H(int(offers.size()));
    for (const sample::Item* item : offers)
      w.D(item->id).H(item->WireType()).Q(std::int64_t(item->BodyPart())).Q(FeeOf(*item));
    player.Tell(w.Bytes());
  }

  void Show(Request r) {
    using enum MerchantPreviewSlot;
    r.fields.D();
    r.fields.D();
    // All slots start at 0, which stands for an empty one.
    std::array<std::int32_t, int(Last) + 1> slots{};
    std::int64_t fee = 0;
    for (int left = r.fields.Count(MerchantPreviewStore::MaximumSelection); left > 0; --left) {
      const sample::Item* item = sample::FindItem(r.fields.D());
      if (!item || !CanBeTried(*item)) return r.Refuse();
      std::int32_t& place = slots[int(item->slot)];
      // Two items for one slot end the request before any money is taken.
      if (place != 0) return r.player.Tell(packets::SystemMessage({MessageId::CannotWearTogether}));
      place = item->id;
      fee += FeeOf(*item);
    }
    // Copied after the loop, when the right hand is settled, so the weapon appears in both slots.
    slots[int(RightHandAlternate)] = slots[int(RightHand)];
    // The fee is taken once, after the whole choice has passed.
    if (!world.Get<Bag>().Take(r.player, Bag::Money, fee))
      return r.player.Tell(packets::SystemMessage({MessageId::NotEnoughMoney}));
    WireWriter w = packets::Begin(TryOnOpcode::Result).D(ResultKind);
    for (const std::int32_t item : slots) w.D(item);
    r.player.Tell(w.Bytes());
  }
};

}  // namespace

void AddTryOn(World& world) { world.Add<TryOn>(); }

}  // namespace orvessa::sandbox
