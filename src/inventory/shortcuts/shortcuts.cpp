/*
 * Uses and removes the contents of the bar's cells. A press goes from the cell index to the
 * shortcut and from there to the handler for its kind. Skills and items are checked here for
 * remaining reuse time, while actions and macros are passed on to their own classes. Requests run
 * as detached tasks, so the callers do not wait for an answer.
 */
#include "inventory/shortcuts/shortcuts.h"

#include "data/tables/skill_tables.h"
#include "inventory/actions/panel_actions.h"
#include "inventory/macros/macro_runner.h"
#include "session/senders/inventory_senders.h"
#include "state/combat/combat_skill_cooldowns.h"

namespace orvessa {

// Only skills and items have a reuse time. Other kinds, and objects no longer in the bag, get an
// empty Reuse.
Reuse Shortcuts::ReuseLeft(const KnownShortcut& shortcut) const {
  const KnownSkill* skill = shortcut.kind == ShortcutKind::Skill ? slot.Bag().FindSkill(shortcut.id) : nullptr;
  const InventoryItem* item = shortcut.kind == ShortcutKind::Item ? slot.Bag().FindItem(shortcut.id) : nullptr;
  return skill  ? slot.reuse.SkillReuseLeft(*skill)
         : item ? slot.reuse.ItemReuseLeft(item->itemId, shortcut.reuseGroup)
                : Reuse();
}

int Shortcuts::HudShortcutCooldown(int index) const {
  const KnownShortcut* shortcut = slot.Bag().FindShortcut(index);
  return shortcut ? ReuseLeft(*shortcut).WholeSeconds() : 0;
}

void Shortcuts::UseHudShortcut(int index) {
  if (const KnownShortcut* shortcut = slot.Bag().FindShortcut(index)) UseShortcut(*shortcut);
}

void Shortcuts::UseShortcut(const KnownShortcut& shortcut) {
  if (!shortcut.enabled) return;
  if (shortcut.kind == ShortcutKind::Skill) return UseSkill(shortcut.id);
  if (shortcut.kind == ShortcutKind::Action) return actions.UsePanelAction(shortcut.id).Detach();
  if (shortcut.kind == ShortcutKind::Macro) return macros.RunMacro(shortcut.id).Detach();
  // For the remaining kinds item stays null, so the press does nothing.
  const InventoryItem* item = shortcut.kind == ShortcutKind::Item ? slot.Bag().FindItem(shortcut.id) : nullptr;
  if (item && item->count > 0 && !ReuseLeft(shortcut).Running()) slot.SendUse(shortcut.id);
}

void Shortcuts::UseSkill(std::int32_t skillId) {
  CombatSkillCooldowns& gate = slot.windows.client.stores.cooldowns;
  const KnownSkill* skill = slot.Bag().FindSkill(skillId);
  // The reuse time and the gate are separate checks: the gate also holds back a skill for which
  // CastBusy reports a cast.
  if (!skill || !skill->IsUsable() || slot.reuse.SkillReuseLeft(*skill).Running() || gate.CastBusy(skillId, slot.Now()))
    return;
  // Aiming comes first and the recipe book second. Either one ends the method by returning true,
  // so no cast is requested here.
  if (groundSkillAim && GroundSkillCatalog::Contains(skillId) && groundSkillAim(*skill)) return;
  if (recipeBookSkill && recipeBookSkill(skillId)) return;
  // The time and the forced flag are those of the press, even if the task runs later.
  const auto cast = [&gate, skillId, now = slot.Now(), forced = slot.Forced()](GameSession& session) {
    gate.CastRequested(skillId, now);
    return senders::CastSkill(session, skillId, forced);
  };
  slot.Run(cast).Detach();
}

void Shortcuts::Remove(int index) {
  slot.windows.toolkit.HideTooltip();
  slot.Run([index](GameSession& session) { return senders::DeleteShortcut(session, index); },
           [&bag = slot.windows.client.stores.inventorySkills, index] { bag.ForgetShortcut(index); })
      .Detach();
}

}  // namespace orvessa
