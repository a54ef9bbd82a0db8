/*
 * Handles what players carry and wear. The items themselves are in player.items; the Bag adds only
 * the registered uses and the object ids of used-up stacks. Requests and commands end in Receive,
 * which adds, in TakeFrom, which removes, or in Change, which decides what is worn. Each of these
 * edits player.items first and then tells the owner, and Change also rebuilds the visible
 * equipment before it shows the player to the world. TakeFrom refuses worn items, so a caller must
 * take them off first.
 */
#include "sandbox/inventory/bag.h"

#include <algorithm>
#include <bit>

#include "runtime/text.h"
#include "sample_game/items.h"
#include "sample_game/messages.h"
#include "sandbox/inventory/outfits.h"
#include "sandbox/packets/actor_packets.h"
#include "sandbox/packets/inventory_packets.h"
#include "sandbox/world/world.h"
#include "state/inventory/inventory_opcodes.h"
#include "state/world/status_update_packet.h"

namespace orvessa::sandbox {
namespace {

// Returns all body parts that an item occupies. A two-handed weapon has a bit of its own, but also blocks either hand.
std::uint64_t Occupied(std::uint64_t bodyPart) {
  // 0x180 covers the bits 0x80 and 0x100. A weapon with 0x4000 thus occupies 0x4180 and collides
  // with an item in either hand, while an item on 0x100 occupies just that bit.
  constexpr std::uint64_t BothHands = 0x4000, EitherHand = 0x180;
  return bodyPart & BothHands ? bodyPart | EitherHand : bodyPart;
}

const sample::Item& Wearable(int itemId) {
  const sample::Item* item = sample::FindItem(itemId);
  if (!item || !item->IsWorn()) throw ArgumentError(Concat("Nobody wears item ", itemId));
  return *item;
}

void TellWealth(const Actor& player) {
  constexpr std::int64_t MaximumLoad = 69'000, HeaviestTold = 1'000'000'000;
  // The sum is a double, so that a huge count times a weight cannot overflow an integer. It is
  // capped at 1,000,000,000 before the conversion back. Items that FindItem does not know add
  // nothing.
  double load = 0;
  for (const InventoryItem& item : player.items) {
    if (const sample::Item* known = sample::FindItem(item.itemId)) load += double(item.count) * known->weight;
  }
  player.Tell(packets::Currency(Bag::Count(player, Bag::Money), static_cast<int>(player.items.size())));
  player.Tell(packets::StatusUpdate(player.Id(),
                                    {{StatusAttribute::CurrentLoad, std::int64_t(std::min<double>(load, HeaviestTold))},
                                     {StatusAttribute::MaximumLoad, MaximumLoad}}));
}

Bytes EquipmentPacket(const Actor& player) {
  std::vector<EquippedSlot> worn;
  for (const InventoryItem& item : player.items) {
    if (!item.equipped) continue;
    const sample::Item* known = sample::FindItem(item.itemId);
    // An item that is unknown or not worn by its data falls back to the position of its lowest
    // body part bit: 0x80 gives slot 7.
    const int slot = known && known->IsWorn() ? int(known->slot) : std::countr_zero(item.bodyPart);
    worn.push_back({.index = slot,
                    .objectId = item.objectId,
                    .displayItemId = item.itemId,
                    .augmentation1 = item.augmentation1,
                    .augmentation2 = item.augmentation2,
                    .augmentation3 = item.augmentation3,
                    .visualItemId = player.body.equipment->Visual(slot)});
  }
  return packets::Equipment(player.Id(), worn);
}

// Copies the enchantment and augmentation of the held weapon to the body, which makes it glow.
void ShowWeapon(Actor& player) {
  constexpr std::uint64_t RightHand = 0x80 | 0x4000;
  const auto held =
      std::ranges::find_if(player.items, [](auto& item) { return item.equipped && item.bodyPart & RightHand; });
  // With empty hands this is a default item, so its values overwrite those of a weapon that was
  // just taken off.
  const InventoryItem weapon = held == player.items.end() ? InventoryItem{} : *held;
  player.body.weaponEnchant = weapon.enchant;
  player.body.weaponVariation1 = weapon.augmentation1;
  player.body.weaponVariation2 = weapon.augmentation2;
}

void List(const Actor& player) {
  player.Tell(packets::ItemListStart(static_cast<int>(player.items.size())));
  player.Tell(packets::ItemList(player.items));
  player.Tell(EquipmentPacket(player));
  TellWealth(player);
}

}  // namespace

Bag::Bag(World& world) : Feature(world) {
  world.On(InventoryRequestOpcode::Inventory, [](Request r) { List(r.player); });
  world.OnCommand("give", [this](const Command& c) { Give(c.player, c.Number(0), c.Number(1, 1)); });
  world.On(InventoryRequestOpcode::UseItem, [this](Request r) { Use(r); });
  world.On(InventoryRequestOpcode::Unequip, [this](Request r) { TakeOff(r.player, std::uint32_t(r.fields.D())); });
  world.OnCommand("wear", [this](const Command& c) {
    // The items are put on in the order of the words, so a later one displaces an earlier one on
    // the same body part. An id that nobody wears throws, but the items before it stay on.
    for (std::size_t word = 0; word < c.words.size(); ++word) WearOneOf(c.player, c.Number(word));
  });
  // Without an item, takes off everything.
  world.OnCommand("takeoff", [this](const Command& c) {
    // With all bits set, the mask meets every occupied body part.
    TakeOff(c.player, c.words.empty() ? ~std::uint64_t{0} : Wearable(c.Number(0)).BodyPart());
  });
}

// Does not rebuild player.body.equipment, which EquipmentPacket reads for each worn item, so that
// must be set beforehand.
void Bag::Entered(Actor& player) {
  List(player);
  FitFigures(player);
  ShowWeapon(player);
  world.Show(player);
}

// Adds up all entries, worn ones included. With three equal swords, one of them worn, it returns
// 3, though only two can be taken.
std::int64_t Bag::Count(const Actor& player, std::int32_t itemId) {
  std::int64_t count = 0;
  for (const InventoryItem& item : player.items) count += item.itemId == itemId ? item.count : 0;
  return count;
}

// The pointer leads into player.items, so use it before items are added or removed.
const InventoryItem* Bag::Loose(const Actor& player, std::int32_t objectId) {
  const auto found = std::ranges::find(player.items, objectId, &InventoryItem::objectId);
  return found == player.items.end() || found->equipped ? nullptr : &*found;
}

// The object id 0 is a placeholder: Receive assigns a real one to a new entry, and ignores it when
// it joins a stack.
void Bag::Give(Actor& player, std::int32_t itemId, std::int64_t count) { Receive(player, Record(0, itemId, count)); }

void Bag::Receive(Actor& player, InventoryItem item) {
  const bool single = item.bodyPart != 0;
  if (single && item.count > 1) {
    // A count of 3 becomes three calls with a count of 1, which skip this branch, so the recursion
    // is one level deep. Each piece gets its own entry and object id.
    for (std::int64_t left = std::exchange(item.count, 1); left > 0; --left) Receive(player, item);
    return;
  }
  auto stack = single ? player.items.end() : std::ranges::find(player.items, item.itemId, &InventoryItem::itemId);
  const bool fresh = stack == player.items.end();
  if (fresh) {
    // extract also removes the remembered id, so it is given out just once. TakeFrom remembers
    // none for wearable items, which therefore get a new id.
    const auto before = usedUp.extract(std::pair(player.Id(), item.itemId));
    item.objectId = before ? before.mapped() : world.NewObjectId();
    item.equipped = false;
    // A fresh entry goes to the end. The iterator is replaced because the packet below reads the
    // entry through it.
    stack = player.items.insert(stack, item);
  } else {
    stack->count += item.count;
  }
  player.Tell(packets::InventoryUpdate({{fresh ? ItemChange::Added : ItemChange::Modified, *stack}}));
  TellWealth(player);
}

// Each part is rolled for on its own, so a box can give several parts or none. Amounts are added
// up by item before anything is given: 3 and 4 of the same item arrive as one gift of 7.
std::map<std::int32_t, std::int64_t> Bag::GiveContents(Actor& player, std::int32_t boxId) {
  constexpr int AlwaysChance = 10'000;
  std::map<std::int32_t, std::int64_t> given;
  for (const sample::ItemAmount& part : sample::ContentsOf(boxId)) {
    if (world.Roll(AlwaysChance) < part.chance)
      given[part.itemId] += part.least + world.Roll(part.most - part.least + 1);
  }
  for (const auto& [itemId, count] : given) Give(player, itemId, count);
  return given;
}

// One unworn entry must hold the whole count; smaller entries are not added together.
bool Bag::Take(Actor& player, std::int32_t itemId, std::int64_t count) {
  const auto stack = std::ranges::find_if(
      player.items, [&](auto& item) { return item.itemId == itemId && !item.equipped && item.count >= count; });
  return stack != player.items.end() && TakeFrom(player, stack->objectId, count);
}

std::optional<InventoryItem> Bag::TakeFrom(Actor& player, std::int32_t objectId, std::int64_t count) {
  const auto stack = std::ranges::find(player.items, objectId, &InventoryItem::objectId);
  if (stack == player.items.end() || stack->equipped || count < 0 || count > stack->count) return std::nullopt;
  InventoryItem taken = *stack;
  taken.count = count;
  stack->count -= count;
  // Must come before the erase, as it reads the entry. Taking 2 of 5 reports a modified stack of
  // 3, taking all 5 a removed one of 0.
  player.Tell(packets::InventoryUpdate({{stack->count == 0 ? ItemChange::Removed : ItemChange::Modified, *stack}}));
  if (stack->count == 0) {
    if (stack->bodyPart == 0) usedUp[{player.Id(), stack->itemId}] = stack->objectId;
    player.items.erase(stack);
  }
  TellWealth(player);
  return taken;
}

void Bag::Rework(Actor& player, std::int32_t objectId, const std::function<void(InventoryItem&)>& change) {
  const auto item = std::ranges::find(player.items, objectId, &InventoryItem::objectId);
  if (item == player.items.end()) return;
  // Works on the entry in place. The function must not add or remove items of this player, since
  // the entry is read again afterwards.
  change(*item);
  player.Tell(packets::InventoryUpdate({{ItemChange::Modified, *item}}));
  // A worn item also shows on the body, so the weapon's glow, the equipment and the player's looks
  // are sent again.
  if (!item->equipped) return;
  ShowWeapon(player);
  player.Tell(EquipmentPacket(player));
  world.Show(player);
}

void Bag::Destroy(Actor& player, std::int32_t objectId) {
  const auto item = std::ranges::find(player.items, objectId, &InventoryItem::objectId);
  if (item == player.items.end()) return;
  // TakeOff only changes flags and moves no entry, so the iterator still holds for the count
  // below.
  if (item->equipped) TakeOff(player, item->bodyPart);
  TakeFrom(player, objectId, item->count);
}

InventoryItem Bag::Record(std::int32_t objectId, std::int32_t itemId, std::int64_t count) {
  InventoryItem record{.objectId = objectId, .itemId = itemId, .count = count};
  // An unknown item id keeps the default type and body part.
  if (const sample::Item* item = sample::FindItem(itemId)) {
    record.type = item->WireType();
    record.bodyPart = item->BodyPart();
  }
  return record;
}

void Bag::Use(Request request) {
  Actor& player = request.player;
  const auto item = std::ranges::find(player.items, request.fields.D(), &InventoryItem::objectId);
  if (item == player.items.end() || player.body.dead) return request.Refuse();
  // Using a worn item takes it off. After that, a registered use goes before wearing, and wearing
  // before consuming.
  if (item->equipped) return TakeOff(player, item->bodyPart);
  if (const auto use = uses.find(item->itemId); use != uses.end()) return use->second(player);
  // Copied because consuming can erase the entry, and the message below still needs the id.
  const std::int32_t itemId = item->itemId;
  if (Wear(player, item->objectId) || (consume && consume(player, itemId))) return;
  if (const sample::Item* thing = sample::FindItem(itemId); thing && !thing->IsUsable())
    player.Tell(sample::message::OfNoUse, {{.type = SystemMessageArgument::Item, .id = itemId}});
  request.Refuse();
}

bool Bag::Wear(Actor& player, std::int32_t objectId) {
  const auto item = std::ranges::find(player.items, objectId, &InventoryItem::objectId);
  if (item == player.items.end() || item->bodyPart == 0) return false;
  Change(player, Occupied(item->bodyPart), objectId);
  return true;
}

void Bag::WearOneOf(Actor& player, std::int32_t itemId) {
  // Wearable throws before anything is given. Afterwards at least one entry exists, so the search
  // below finds it.
  if (Count(player, Wearable(itemId).id) == 0) Give(player, itemId);
  Wear(player, std::ranges::find(player.items, itemId, &InventoryItem::itemId)->objectId);
}

// Passes 0 for "put on nothing", which relies on no item having the object id 0.
void Bag::TakeOff(Actor& player, std::uint64_t bodyParts) { Change(player, bodyParts, 0); }

// Takes off everything on the body parts, and puts on the item with that id, if there is one.
void Bag::Change(Actor& player, std::uint64_t bodyParts, std::int32_t objectId) {
  std::vector<packets::ChangedItem> changes;
  std::vector<int> worn;
  for (InventoryItem& item : player.items) {
    // The chosen item ends up on, and other worn items stay on only if they share no body part
    // with it. Putting on a 0x100 item removes a 0x4000 weapon, because 0x4180 & 0x100 is not
    // zero.
    const bool on = item.objectId == objectId || (item.equipped && (Occupied(item.bodyPart) & bodyParts) == 0);
    // exchange stores the new state and returns the old one, so the copy in the update already
    // carries the new state.
    if (std::exchange(item.equipped, on) != on) changes.push_back({ItemChange::Modified, item});
    if (on) worn.push_back(item.itemId);
  }
  if (changes.empty()) return;
  // Comes first because EquipmentPacket reads the new equipment. The body must be complete before
  // world.Show.
  player.body.equipment = Wearing(worn);
  ShowWeapon(player);
  FitFigures(player);
  player.Tell(packets::InventoryUpdate(changes));
  player.Tell(EquipmentPacket(player));
  world.Show(player);
}

void AddBag(World& world) { world.Add<Bag>(); }

}  // namespace orvessa::sandbox
