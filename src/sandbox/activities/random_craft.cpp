/*
 * Lets a player turn materials into charges, spend charges to fill slots with random offers, lock
 * some of them and finally receive one at random. Each step checks its conditions, takes payment
 * through Pay and only then changes the player's Workshop. An answer goes out whether or not the
 * step succeeded, with the current slots after a refresh, a lock or a making, so the client's
 * window keeps to the state held here.
 */
#include <algorithm>
#include <array>

#include "sample_game/sidebar.h"
#include "sandbox/inventory/bag.h"
#include "sandbox/packets/packet_fields.h"
#include "sandbox/world/world.h"
#include "state/sidebar/sidebar_requests.h"

namespace orvessa::sandbox {
namespace {

namespace craft = sample::craft;

// MadeRecordSize covers the fields H, D, Q and C in Make: 2 + 4 + 8 + 1, counting the size field
// itself but not the result flag before it.
constexpr int MadeRecordSize = 15, FirstCharges = 2;

class RandomCraft final : public Feature {
 public:
  explicit RandomCraft(World& world) : Feature(world) {
    world.On(SidebarRequest::CraftInfo, [this](Request r) {
      TellInfo(r.player);
      TellSlots(r.player);
    });
    world.On(SidebarRequest::CraftExtract, [this](Request r) { Extract(r); });
    world.On(SidebarRequest::CraftRefresh, [this](Request r) { Refresh(r.player); });
    world.On(SidebarRequest::CraftLock, [this](Request r) { Lock(r.player, r.fields.D()); });
    world.On(SidebarRequest::CraftMake, [this](Request r) { Make(r.player); });
  }

 private:
  // A null item is an empty slot. Otherwise it points into the reward table, which must therefore
  // outlive the offers. The lock is counted in refreshes, not in time.
  struct Offer {
    const sample::SidebarItem* item = nullptr;
    int lockLeft = 0;
  };
  struct Workshop {
    int charges = FirstCharges;
    std::int64_t points = 0;
    std::array<Offer, craft::Slots> offers{};
  };

  // Creates the workshop with its first charges when a player is seen for the first time.
  Workshop& Of(const Actor& player) { return workshops[player.Id()]; }

  void TellInfo(const Actor& player) {
    player.Tell(packets::Begin(SidebarOpcode::CraftInfo).D(Of(player).charges).D(int(Of(player).points)).C(0).Bytes());
  }

  void TellSlots(const Actor& player) {
    WireWriter w = packets::Begin(SidebarOpcode::CraftSlots);
    w.D(craft::Slots);
    for (const Offer& offer : Of(player).offers)
      w.C(offer.lockLeft > 0)
          .D(offer.lockLeft)
          .D(offer.item ? offer.item->id : 0)
          .Q(offer.item ? offer.item->count : 0);
    player.Tell(w.Bytes());
  }

  // The flag is inverted on the wire: 0 reports success and 1 failure.
  static void Answer(const Actor& player, int opcode, bool success) {
    player.Tell(packets::Begin(opcode).C(!success).Bytes());
  }

  bool Pay(Actor& player, const sample::SidebarItem& price) {
    return world.Get<Bag>().Take(player, price.id, price.count);
  }

  void Extract(Request r) {
    std::map<std::int32_t, std::int64_t> wanted;
    for (int left = r.fields.Count(SidebarRequests::MaximumMaterials); left > 0; --left) {
      const std::int32_t objectId = r.fields.D();
      // An object listed twice keeps only its last amount, so the same stack is not counted
      // double. The id is read in a statement of its own because it precedes the amount in the
      // packet.
      wanted[objectId] = r.fields.Q();
    }
    std::int64_t points = 0, fee = 0;
    // Nothing is taken while the list is checked. One unfit entry rejects the whole request, and
    // the sums gathered up to then go unused.
    const bool known = std::ranges::all_of(wanted, [&](const auto& entry) {
      const auto item = std::ranges::find(r.player.items, entry.first, &InventoryItem::objectId);
      if (item == r.player.items.end() || item->equipped || item->count < entry.second) return false;
      const auto materials = craft::Materials();
      const auto material = std::ranges::find(materials, item->itemId, &sample::CraftMaterial::itemId);
      if (material == materials.end()) return false;
      points += material->points * entry.second;
      fee += material->fee * entry.second;
      return true;
    });
    const bool paid = known && Pay(r.player, {Bag::Money, fee});
    if (paid) {
      for (const auto& [objectId, amount] : wanted) world.Get<Bag>().TakeFrom(r.player, objectId, amount);
      Workshop& own = Of(r.player);
      own.points += points;
      // Whole charges are split off and the rest is kept. If a charge cost 1000 points, 700 stored
      // and 1500 new would give 2 charges and leave 200.
      own.charges =
          int(std::min<std::int64_t>(craft::MaximumCharges, own.charges + own.points / craft::PointsPerCharge));
      // Uses the charges just updated: at the maximum the leftover points are dropped instead of
      // being saved up.
      own.points = own.charges == craft::MaximumCharges ? 0 : own.points % craft::PointsPerCharge;
      TellInfo(r.player);
    }
    Answer(r.player, SidebarOpcode::CraftExtracted, paid);
  }

  void Refresh(Actor& player) {
    Workshop& own = Of(player);
    // The charges are tested before Pay, so a player short of them loses nothing.
    const bool paid = own.charges >= craft::RefreshCharges && Pay(player, craft::RefreshPrice);
    if (paid) {
      own.charges -= craft::RefreshCharges;
      for (Offer& offer : own.offers) {
        // A locked offer stays and its lock runs down by one. When it reaches 0 the item survives
        // this refresh and is replaced by the next.
        if (offer.lockLeft > 0) {
          --offer.lockLeft;
        } else {
          offer.item = &craft::Rewards()[world.Roll(int(craft::Rewards().size()))];
        }
      }
      TellInfo(player);
    }
    Answer(player, SidebarOpcode::CraftRefreshed, paid);
    TellSlots(player);
  }

  void Lock(Actor& player, int slot) {
    Workshop& own = Of(player);
    const auto locked = std::ranges::count_if(own.offers, [](const Offer& offer) { return offer.lockLeft > 0; });
    // The bounds come first, as the slot number is the client's and is used as an index right
    // after.
    const bool free = slot >= 0 && slot < craft::Slots && own.offers[slot].item && own.offers[slot].lockLeft == 0;
    // The price depends on the locks already held: with one slot locked it is LockPrices[1].
    // Testing the maximum first keeps that index within the table.
    const bool paid =
        free && locked < craft::MaximumLocks && Pay(player, {craft::LockItem.id, craft::LockPrices[locked]});
    if (paid) own.offers[slot].lockLeft = craft::LockRefreshes;
    Answer(player, SidebarOpcode::CraftLocked, paid);
    TellSlots(player);
  }

  void Make(Actor& player) {
    Workshop& own = Of(player);
    // Each slot must be filled before the price is taken, so the roll below cannot hit an empty
    // one.
    const bool whole = std::ranges::all_of(own.offers, [](const Offer& offer) { return offer.item != nullptr; });
    const sample::SidebarItem* made =
        whole && Pay(player, craft::MakingPrice) ? own.offers[world.Roll(craft::Slots)].item : nullptr;
    if (made) {
      world.Get<Bag>().Give(player, made->id, made->count);
      // Clears items and locks alike, so the next making needs a new refresh. The made pointer
      // stays good because it refers to the reward table, not to the slots.
      own.offers = {};
    }
    // A failure sends the same layout with zeros, so the record size holds in both cases.
    player.Tell(packets::Begin(SidebarOpcode::CraftMade)
                    .C(!made)
                    .H(MadeRecordSize)
                    .D(made ? made->id : 0)
                    .Q(made ? made->count : 0)
                    .C(0)
                    .Bytes());
    TellSlots(player);
  }

  std::map<std::int32_t, Workshop> workshops;  // by player
};

}  // namespace

void AddRandomCraft(World& world) { world.Add<RandomCraft>(); }

}  // namespace orvessa::sandbox
