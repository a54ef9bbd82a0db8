#include "sandbox/inventory/bag.h"

#include <algorithm>
#include <bit>

#include "sandbox/packets/inventory_packets.h"
#include "sandbox/world/world.h"
#include "state/opcodes.h"

namespace orvessa::sandbox {
namespace {

Bytes CurrencyPacket(const Actor& player) {
  return packets::Currency(Bag::Count(player, Bag::Money), static_cast<int>(player.items.size()));
}

Bytes EquipmentPacket(const Actor& player) {
  std::vector<EquippedSlot> worn;
  for (const InventoryItem& item : player.items) {
    if (!item.equipped) continue;
    const int slot = std::countr_zero(item.bodyPart);
    worn.push_back({.index = slot,
                    .objectId = item.objectId,
                    .displayItemId = item.itemId,
                    .visualItemId = player.body.equipment->Visual(slot)});
  }
  return packets::Equipment(player.Id(), worn);
}

void List(const Actor& player) {
  player.Tell(packets::ItemListStart(static_cast<int>(player.items.size())));
  player.Tell(packets::ItemList(player.items));
  player.Tell(EquipmentPacket(player));
  player.Tell(CurrencyPacket(player));
}

}  // namespace

Bag::Bag(World& world) : Feature(world) {
  world.On(ClientOpcode::Inventory, [](Request r) { List(r.player); });
  world.On(ClientOpcode::Skills, [](Request r) { r.player.Tell(packets::SkillList({})); });
  world.OnCommand("give", [this](const Command& c) { Give(c.player, c.Number(0), c.Number(1, 1)); });
}

void Bag::Entered(Actor& player) { List(player); }

std::int64_t Bag::Count(const Actor& player, std::int32_t itemId) {
  std::int64_t count = 0;
  for (const InventoryItem& item : player.items) count += item.itemId == itemId ? item.count : 0;
  return count;
}

void Bag::Give(Actor& player, std::int32_t itemId, std::int64_t count) {
  auto stack = std::ranges::find_if(player.items, [&](auto& item) { return item.itemId == itemId && !item.equipped; });
  const bool fresh = stack == player.items.end();
  if (fresh) stack = player.items.insert(stack, {.objectId = world.NewObjectId(), .itemId = itemId});
  stack->count += count;
  player.Tell(packets::InventoryUpdate({{fresh ? ItemChange::Added : ItemChange::Modified, *stack}}));
  player.Tell(CurrencyPacket(player));
}

bool Bag::Take(Actor& player, std::int32_t itemId, std::int64_t count) {
  const auto stack = std::ranges::find_if(
      player.items, [&](auto& item) { return item.itemId == itemId && !item.equipped && item.count >= count; });
  if (stack == player.items.end()) return false;
  stack->count -= count;
  player.Tell(packets::InventoryUpdate({{stack->count == 0 ? ItemChange::Removed : ItemChange::Modified, *stack}}));
  if (stack->count == 0) player.items.erase(stack);
  player.Tell(CurrencyPacket(player));
  return true;
}

void AddBag(World& world) { world.Add<Bag>(); }

}  // namespace orvessa::sandbox
