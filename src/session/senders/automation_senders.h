/*
 * Configures automatic play, shortcuts, shots and potions on the server. Skills and actions share
 * the same register requests and differ in the shortcut kind; skills are also checked for use
 * before a request is built. Each sender returns the task of SendWorld and stores nothing locally.
 */
#pragma once

#include "runtime/errors.h"
#include "session/game_session.h"
#include "state/inventory/automation.h"
#include "state/inventory/inventory_requests.h"

namespace orvessa::senders {

// Called before the request is built, so an unusable skill sends nothing. The senders are not
// coroutines, so the error leaves the call itself and does not arrive through the task.
inline void RequireActiveSkill(const KnownSkill& skill) {
  if (!skill.IsUsable()) throw ArgumentError("An available active skill is required", "skill");
}

inline Task<bool> SetAutoPlay(GameSession& session, const AutoPlaySettings& settings) {
  return session.SendWorld(AutomationRequests::AutoPlay(settings));
}

inline Task<bool> SetShortcutAutoUse(GameSession& session, std::int32_t position, bool active) {
  return session.SendWorld(AutomationRequests::ShortcutAutoUse(position, active));
}

inline Task<bool> RegisterAutoHuntSkill(GameSession& session, std::int32_t slot, const KnownSkill& skill,
                                        bool autoUse) {
  RequireActiveSkill(skill);
  return session.SendWorld(AutomationRequests::RegisterHuntShortcut(slot, ShortcutKind::Skill, skill.id, skill.level,
                                                                    skill.subLevel, autoUse));
}

// An action has no level or sub-level, so both are sent as zero. No usability check is made here,
// as there is no KnownSkill to ask.
inline Task<bool> RegisterAutoHuntAction(GameSession& session, std::int32_t slot, std::int32_t actionId, bool autoUse) {
  return session.SendWorld(
      AutomationRequests::RegisterHuntShortcut(slot, ShortcutKind::Action, actionId, 0, 0, autoUse));
}

inline Task<bool> DeleteAutoHuntShortcut(GameSession& session, std::int32_t slot) {
  return session.SendWorld(AutomationRequests::DeleteHuntShortcut(slot));
}

// Makes the same skill check as RegisterAutoHuntSkill but fills a different request, addressed by
// `position` instead of a hunt slot.
inline Task<bool> RegisterAutoUseSkill(GameSession& session, std::int32_t position, const KnownSkill& skill,
                                       bool autoUse) {
  RequireActiveSkill(skill);
  return session.SendWorld(AutomationRequests::RegisterAutoUseShortcut(position, ShortcutKind::Skill, skill.id,
                                                                       skill.level, skill.subLevel, autoUse));
}

inline Task<bool> RegisterAutoUseAction(GameSession& session, std::int32_t position, std::int32_t actionId,
                                        bool autoUse) {
  return session.SendWorld(
      AutomationRequests::RegisterAutoUseShortcut(position, ShortcutKind::Action, actionId, 0, 0, autoUse));
}

// The same request switches the shot on and off, so the item and group are needed in both cases.
inline Task<bool> SetAutomaticShot(GameSession& session, std::int32_t itemId, std::int32_t group, bool enabled) {
  return session.SendWorld(SupplyRequests::Shot(itemId, group, enabled));
}

inline Task<bool> RegisterHpPotion(GameSession& session, std::int32_t objectId) {
  return session.SendWorld(SupplyRequests::HpPotion(objectId));
}

// Both potions travel in one request. To change only the CP part, pass the current MP values
// again, and the other way round.
inline Task<bool> SetResourcePotions(GameSession& session, std::int32_t cpId, std::int32_t cpPercent, bool cpOn,
                                     std::int32_t mpId, std::int32_t mpPercent, bool mpOn) {
  return session.SendWorld(SupplyRequests::ResourceSettings(cpId, cpPercent, cpOn, mpId, mpPercent, mpOn));
}

}  // namespace orvessa::senders
