/*
 * Counts gains by comparing the stores with the values last seen. ObserveExitReport follows
 * experience on every packet, but currency and items just on the packets that carry them. The
 * tally holds both the counters and the values compared against, so clearing the former need not
 * lose the latter.
 */
#include "client/exit/session_report.h"

#include "runtime/numbers.h"
#include "state/inventory/inventory_opcodes.h"

namespace orvessa {
namespace {

constexpr std::int32_t OstraItemId = 57;

void AddGain(std::int64_t& counter, std::int64_t before, std::int64_t now) {
  if (now <= before) return;
  // Unsigned, because the signed difference could overflow: from INT64_MIN to INT64_MAX it is 2^64
  // - 1, which is then cut to INT64_MAX.
  const std::uint64_t gain = std::uint64_t(now) - std::uint64_t(before);
  counter = AddSaturating(counter, std::int64_t(std::min<std::uint64_t>(gain, INT64_MAX)));
}

void Follow(std::int64_t& counter, std::optional<std::int64_t>& last, std::optional<std::int64_t> now) {
  if (last && now) AddGain(counter, *last, *now);
  // Losses are stored too: 100, 40, 70 counts 30.
  last = now;
}

}  // namespace

void SessionReport::Begin() {
  const WorldEntity* player = client.stores.world.Player();
  tally.start = client.clock.Now();
  tally.lastExperience = player ? player->characterStats.experience : std::nullopt;
}

void SessionReport::ObserveExitReport(ByteSpan packet) {
  const WorldEntity* player = client.stores.world.Player();
  if (!player) return;
  if (!tally.start) Begin();
  Follow(tally.experience, tally.lastExperience, player->characterStats.experience);
  switch (const int key = PacketKey(packet)) {
    case InventoryOpcode::Currency: return Follow(tally.ostra, tally.lastOstra, client.stores.inventorySkills.Ostra());
    case InventoryOpcode::ItemList:
    case InventoryOpcode::QuestItemList:
    case InventoryOpcode::InventoryUpdate: return ObserveItems(key);
  }
}

// A list tells what the character has; only an update means that something was gained.
void SessionReport::ObserveItems(int packetKey) {
  const InventorySkillsStore& inventory = client.stores.inventorySkills;
  if (inventory.SnapshotPending() || (!tally.items && packetKey != InventoryOpcode::ItemList)) return;
  if (packetKey == InventoryOpcode::InventoryUpdate) {
    for (const auto& [objectId, item] : *inventory.Items()) {
      // An object that was not there before counts in full, and a known one by its increase.
      const Snapshot<InventoryItem>* known = tally.items->Find(objectId);
      if (item->itemId != OstraItemId) AddGain(tally.trophies, known ? (*known)->count : 0, item->count);
    }
  }
  tally.items = inventory.Items();
}

void SessionReport::ClearExitCounters() {
  tally.experience = tally.ostra = tally.trophies = 0;
  // Takes the present experience as the new starting point; the last currency and items stay
  // valid.
  Begin();
}

}  // namespace orvessa
