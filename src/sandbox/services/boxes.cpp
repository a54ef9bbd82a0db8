/*
 * Answers the client's automatic opening of boxes, one box for each request. An object counts as a
 * box if its item has listed contents. The client keeps the progress: its numbers arrive with the
 * request and go back updated, so nothing is remembered between two openings.
 */
#include <algorithm>

#include "sample_game/items.h"
#include "sandbox/inventory/bag.h"
#include "sandbox/packets/packet_fields.h"
#include "sandbox/services/luck.h"
#include "sandbox/world/world.h"
#include "state/auto_peel/auto_peel_store.h"

namespace orvessa::sandbox {
namespace {

// Opens boxes one after another, as fast as the client asks.
class Boxes final : public Feature {
 public:
  explicit Boxes(World& world) : Feature(world), bag(world.Get<Bag>()) {
    world.On(AutoPeelRequest::Ready, [](Request r) {
      const std::int32_t objectId = r.fields.D();
      r.player.Tell(packets::Begin(AutoPeelOpcode::Ready).C(BoxAt(r.player, objectId) != 0).D(objectId).Bytes());
    });
    world.On(AutoPeelRequest::Peel, [this](Request r) { Open(r); });
    world.On(AutoPeelRequest::Stop,
             [](Request r) { r.player.Tell(packets::Begin(AutoPeelOpcode::Stopped).C(0).Bytes()); });
  }

 private:
  // Returns the item id of the box, or 0 when the object is not a box.
  static std::int32_t BoxAt(const Actor& player, std::int32_t objectId) {
    const auto stack = std::ranges::find(player.items, objectId, &InventoryItem::objectId);
    return stack == player.items.end() || sample::ContentsOf(stack->itemId).empty() ? 0 : stack->itemId;
  }

  void Open(Request r) {
    const std::int32_t objectId = r.fields.D(), box = BoxAt(r.player, objectId);
    const std::int64_t total = r.fields.Q(), remaining = r.fields.Q();
    // The order matters: a fixed result of Luck is spent only on a real box, and the box is taken
    // only after luck has agreed, so bad luck leaves it in the bag.
    const bool opens = box != 0 && world.Get<Luck>().Smiles(Luck::Certain) && bag.TakeFrom(r.player, objectId, 1);
    const auto given = opens ? bag.GiveContents(r.player, box) : std::map<std::int32_t, std::int64_t>();
    WireWriter w = packets::Begin(AutoPeelOpcode::Result);
    // opens counts as 1 or 0 here: of 10 remaining boxes, 9 are left after a success and still 10
    // after a failure.
    w.C(opens).Q(total).Q(remaining - opens).D(int(given.size()));
    for (const auto& [itemId, count] : given) w.D(itemId).Q(count).D(0).C(0).C(0);
    r.player.Tell(w.Bytes());
  }

  Bag& bag;
};

}  // namespace

void AddBoxes(World& world) { world.Add<Boxes>(); }

}  // namespace orvessa::sandbox
