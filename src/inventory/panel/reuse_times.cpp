/*
 * Works out how long skills and items stay blocked. Observe notes when the server's times arrived,
 * and the queries subtract the time passed since then, so nothing has to be counted down each
 * frame.
 */
#include "inventory/panel/reuse_times.h"

#include "state/combat/combat_skill_cooldowns.h"

namespace orvessa {

void ReuseTimes::Observe(const WorldPacket& packet) {
  const InventorySkillsStore& bag = client.stores.inventorySkills;
  // A negative, infinite or NaN age counts as 0. With now = 100 and age = 2, the packet arrived at
  // 98.
  const double age = std::isfinite(packet.age) ? std::max(0.0, packet.age) : 0;
  packetReceivedAt = std::max(0.0, packet.now - age);
  // The arrival time moves only when the list changes; otherwise each unrelated packet would start
  // the countdown again.
  if (previousCooldowns != bag.Cooldowns()) {
    previousCooldowns = bag.Cooldowns();
    cooldownReceivedAt = packetReceivedAt;
  }
  // The store keeps only the last message, so each one is taken over before the next packet can replace it.
  const std::int64_t revision = bag.ItemCooldownRevision();
  if (std::exchange(receivedItemCooldownRevision, revision) != revision && bag.LastItemCooldown())
    itemCooldowns.Observe(*bag.LastItemCooldown(), packet.now, age);
}

void ReuseTimes::Reset() {
  itemCooldowns.Reset();
  receivedItemCooldownRevision = -1;
}

Reuse ReuseTimes::SkillReuseLeft(const KnownSkill& skill) const {
  const double now = client.clock.Now();
  // A skill with a negative group is matched by its own id.
  const std::int32_t group = skill.reuseGroup >= 0 ? skill.reuseGroup : skill.id;
  Reuse longest;
  for (const SkillCooldown& told : *client.stores.inventorySkills.Cooldowns()) {
    // Ten seconds told four seconds ago leave 6. Expired entries fall to 0 or below and never beat
    // the initial 0.
    const double left = told.remainingSeconds - std::max(0.0, now - cooldownReceivedAt);
    if (told.reuseGroup == group && left > longest.left)
      longest = {left, double(std::max(told.reuseSeconds, told.remainingSeconds))};
  }
  const auto used = client.stores.cooldowns.Progress(skill.id, skill.reuseGroup, now);
  return used && used->left > longest.left ? Reuse{used->left, used->length} : longest;
}

Reuse ReuseTimes::ItemReuseLeft(const InventoryItem& item) const {
  for (const auto& [index, shortcut] : *client.stores.inventorySkills.Shortcuts()) {
    // The shortcut must hold this very object, not just an item of the same kind.
    if (shortcut.kind == ShortcutKind::Item && shortcut.id == item.objectId)
      return ItemReuseLeft(item.itemId, shortcut.reuseGroup);
  }
  return ItemReuseLeft(item.itemId, std::nullopt);
}

Reuse ReuseTimes::ItemReuseLeft(std::int32_t itemId, std::optional<std::int32_t> reuseGroup) const {
  const auto running = itemCooldowns.Progress(itemId, reuseGroup, client.clock.Now());
  return running ? Reuse{running->left, running->length} : Reuse();
}

}  // namespace orvessa
