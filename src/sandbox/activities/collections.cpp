/*
 * Lets a player hand in items to fill the slots of collections, and pays out a reward for a
 * complete one. Register takes the item from the bag and notes it in owners; IsWhole counts those
 * notes, and Reward and the bonuses that expire depend on its answer. TellCategory reads the same
 * owners to show a category with its filled slots, favourites and rewarded collections. An open
 * request is answered with all categories first and the confirmation last.
 */
#include <algorithm>
#include <set>

#include "sample_game/sidebar.h"
#include "sandbox/inventory/bag.h"
#include "sandbox/packets/packet_fields.h"
#include "sandbox/world/world.h"
#include "state/sidebar/sidebar_requests.h"

namespace orvessa::sandbox {
namespace {

constexpr int CategoryCount = 7, ItemRecordSize = 12;

class Collections final : public Feature {
 public:
  explicit Collections(World& world) : Feature(world) {
    world.On(SidebarRequest::CollectionOpen, [this](Request r) {
      for (int category = 1; category <= CategoryCount; ++category) TellCategory(r.player, category);
      r.player.Tell(packets::Begin(SidebarOpcode::CollectionOpened).C(0).Bytes());
    });
    world.On(SidebarRequest::CollectionClose,
             [](Request r) { r.player.Tell(packets::Begin(SidebarOpcode::CollectionClosed).C(0).Bytes()); });
    world.On(SidebarRequest::CollectionList, [this](Request r) { TellCategory(r.player, r.fields.C()); });
    world.On(SidebarRequest::CollectionSummary, [this](Request r) { TellPeriods(r.player); });
    world.On(SidebarRequest::CollectionFavorite, [this](Request r) {
      const int favorite = r.fields.C(), id = r.fields.H();
      std::set<int>& favorites = owners[r.player.Id()].favorites;
      // Both branches are cast to void because insert and erase return different types. Repeating
      // a request leaves the set as it was.
      favorite ? void(favorites.insert(id)) : void(favorites.erase(id));
      r.player.Tell(packets::Begin(SidebarOpcode::CollectionFavorite).C(favorite).H(id).Bytes());
    });
    world.On(SidebarRequest::CollectionRegister, [this](Request r) { Register(r); });
    world.On(SidebarRequest::CollectionReward, [this](Request r) { Reward(r); });
  }

 private:
  struct Entry {
    int itemId, enchant;
    std::int64_t count;
  };
  struct Owner {
    std::map<int, std::map<int, Entry>> registered;  // by collection and slot
    std::set<int> favorites, rewarded;
  };

  static const sample::Collection* Find(int id) {
    const auto all = sample::Collections();
    const auto found = std::ranges::find(all, id, &sample::Collection::id);
    // Null stands for an unknown id; Register and Reward test for it before they read the
    // collection.
    return found == all.end() ? nullptr : &*found;
  }

  static void Write(WireWriter& w, int slot, const Entry& entry) {
    w.C(slot).D(entry.itemId).C(entry.enchant).C(0).C(0).D(int(entry.count));
  }

  void TellCategory(const Actor& player, int category) {
    Owner& owner = owners[player.Id()];
    std::vector<const sample::Collection*> listed;
    for (const sample::Collection& each : sample::Collections()) {
      if (each.category == category) listed.push_back(&each);
    }
    // The two sets of an owner cover all categories, so the ids are first filtered by the listed
    // collections. They are gathered before writing because their number goes ahead of them.
    const auto writeIds = [&listed](WireWriter& w, const std::set<int>& ids) {
      std::vector<int> own;
      for (const sample::Collection* each : listed) {
        if (ids.contains(each->id)) own.push_back(each->id);
      }
      w.D(int(own.size()));
      for (const int id : own) w.H(id);
    };
    WireWriter w = packets::Begin(SidebarOpcode::CollectionCategory);
    w.D(int(listed.size()));
    for (const sample::Collection* each : listed) {
      const auto& items = owner.registered[each->id];
      w.D(int(items.size()));
      for (const auto& [slot, entry] : items) Write(w, slot, entry);
      w.H(each->id);
    }
    writeIds(w, owner.favorites);
    writeIds(w, owner.rewarded);
    player.Tell(w.C(category).H(int(listed.size())).Bytes());
  }

  bool IsWhole(const Actor& player, const sample::Collection& collection) {
    // Comparing the numbers is enough, because Register accepts a slot only within the range and
    // only once: with three slots, three entries can only be 0, 1 and 2.
    return owners[player.Id()].registered[collection.id].size() == collection.slots.size();
  }

  // Sends the bonuses that expire. Their time starts when the collection is complete.
  void TellPeriods(const Actor& player) {
    std::vector<const sample::Collection*> running;
    for (const sample::Collection& each : sample::Collections()) {
      if (each.seconds > 0 && IsWhole(player, each)) running.push_back(&each);
    }
    WireWriter w = packets::Begin(SidebarOpcode::AllPeriods);
    w.D(int(running.size()));
    for (const sample::Collection* each : running) w.H(each->id).D(each->seconds);
    player.Tell(w.Bytes());
  }

  void Register(Request r) {
    const int id = r.fields.H(), slot = r.fields.D(), objectId = r.fields.D();
    const sample::Collection* collection = Find(id);
    const auto item = std::ranges::find(r.player.items, objectId, &InventoryItem::objectId);
    auto& registered = owners[r.player.Id()].registered[id];
    Entry entry{0, 0, 0};
    if (collection && slot >= 0 && slot < std::ssize(collection->slots) && item != r.player.items.end() &&
        !registered.contains(slot)) {
      for (const sample::SidebarItem& variant : collection->slots[slot].variants) {
        // The count is the one the variant asks for, not the size of the player's stack. An entry
        // left at itemId 0 means that nothing was accepted for the slot.
        if (variant.id == item->itemId) entry = {item->itemId, item->enchant, variant.count};
      }
    }
    // The slot is filled only after the bag has given up the items, and the bag is not asked when
    // no variant matched.
    const bool taken = entry.itemId > 0 && world.Get<Bag>().TakeFrom(r.player, objectId, entry.count);
    if (taken) registered[slot] = entry;
    WireWriter w = packets::Begin(SidebarOpcode::CollectionRegistered);
    w.H(id).C(taken).C(0).H(ItemRecordSize);
    Write(w, slot, entry);
    r.player.Tell(w.Bytes());
    // A slot was added just now, so the collection can be whole here only through its last one,
    // and the period is announced at that moment alone.
    if (taken && collection->seconds > 0 && IsWhole(r.player, *collection))
      r.player.Tell(packets::Begin(SidebarOpcode::CollectionPeriod).H(id).D(collection->seconds).Bytes());
  }

  void Reward(Request r) {
    const int id = r.fields.H();
    const sample::Collection* collection = Find(id);
    // insert comes last and so marks only a complete collection that has a reward. Its second is
    // false when the id was there already, so a repeated request gives nothing.
    const bool given = collection && !collection->rewards.empty() && IsWhole(r.player, *collection) &&
                       owners[r.player.Id()].rewarded.insert(id).second;
    if (given) {
      for (const sample::SidebarItem& reward : collection->rewards)
        world.Get<Bag>().Give(r.player, reward.id, reward.count);
    }
    r.player.Tell(packets::Begin(SidebarOpcode::CollectionRewarded).H(id).C(given).Bytes());
  }

  std::map<std::int32_t, Owner> owners;  // by player
};

}  // namespace

void AddCollections(World& world) { world.Add<Collections>(); }

}  // namespace orvessa::sandbox
