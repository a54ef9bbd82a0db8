#include "inventory/shortcuts/shortcuts.h"

#include <algorithm>

#include "session/senders/inventory_senders.h"

namespace orvessa {

// The store replaces its list with every packet that has one, and the times in it count from that packet.
void Shortcuts::Observe(const WorldPacket& packet) {
  if (cooldowns == slot.Bag().Cooldowns()) return;
  cooldowns = slot.Bag().Cooldowns();
  cooldownReceivedAt = std::max(0.0, packet.now - std::max(0.0, packet.age));
}

Shortcuts::Reuse Shortcuts::SkillReuseLeft(const KnownSkill& skill) const {
  const double now = slot.Now();
  const std::int32_t group = skill.reuseGroup >= 0 ? skill.reuseGroup : skill.id;
  Reuse longest;
  for (const SkillCooldown& told : *slot.Bag().Cooldowns()) {
    const double left = told.remainingSeconds - std::max(0.0, now - cooldownReceivedAt);
    if (told.reuseGroup == group && left > longest.left) longest = {left, double(std::max(told.reuseSeconds, told.remainingSeconds))};
  }
  const auto used = slot.windows.client.stores.cooldowns.Progress(skill.id, skill.reuseGroup, now);
  return used && used->left > longest.left ? Reuse{used->left, used->length} : longest;
}

Shortcuts::Reuse Shortcuts::ReuseLeft(const KnownShortcut& shortcut) const {
  if (shortcut.kind == ShortcutKind::Skill) {
    const KnownSkill* skill = slot.Bag().FindSkill(shortcut.id);
    return skill ? SkillReuseLeft(*skill) : Reuse();
  }
  const InventoryItem* item = shortcut.kind == ShortcutKind::Item ? slot.Bag().FindItem(shortcut.id) : nullptr;
  const auto running = item ? slot.itemCooldowns.Progress(item->itemId, shortcut.reuseGroup, slot.Now()) : std::nullopt;
  return running ? Reuse{running->left, running->length} : Reuse();
}

void Shortcuts::UseShortcut(const KnownShortcut& shortcut) {
  if (!shortcut.enabled) return;
  if (shortcut.kind == ShortcutKind::Skill) return UseSkill(shortcut.id);
  const InventoryItem* item = shortcut.kind == ShortcutKind::Item ? slot.Bag().FindItem(shortcut.id) : nullptr;
  if (!item || item->count <= 0 || ReuseLeft(shortcut).left > 0) return;
  slot.Run([id = shortcut.id](GameSession& session) { return senders::UseInventoryItem(session, id); }).Detach();
}

void Shortcuts::UseSkill(std::int32_t skillId) {
  CombatSkillCooldowns& gate = slot.windows.client.stores.cooldowns;
  const KnownSkill* skill = slot.Bag().FindSkill(skillId);
  if (!skill || !skill->IsUsable() || SkillReuseLeft(*skill).left > 0 || gate.CastBusy(skillId, slot.Now())) return;
  if ((GroundSkillAim && GroundSkillAim(*skill)) || (RecipeBookSkill && RecipeBookSkill(skillId))) return;
  const auto cast = [&gate, skillId, now = slot.Now(), forced = ForceAttack && ForceAttack()](GameSession& session) {
    gate.CastRequested(skillId, now);
    return senders::CastSkill(session, skillId, forced);
  };
  slot.Run(cast).Detach();
}

void Shortcuts::Remove(int index) {
  slot.windows.toolkit.HideTooltip();
  slot.Run([index](GameSession& session) { return senders::DeleteShortcut(session, index); },
           [&bag = slot.windows.client.stores.inventorySkills, index] { bag.ForgetShortcut(index); }).Detach();
}

}  // namespace orvessa
