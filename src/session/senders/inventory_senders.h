/*
 * Sends requests about the inventory, skills, shortcuts and macros. The functions hold no state: a
 * builder makes the packet, and the task of SendWorld is returned to the caller.
 */
#pragma once

#include "session/game_session.h"
#include "state/inventory/inventory_requests.h"
#include "state/inventory/macro.h"

namespace orvessa::senders {

inline Task<bool> RequestInventory(GameSession& session) {
  return session.SendWorld(InventorySkillRequests::Inventory());
}

inline Task<bool> RequestSkills(GameSession& session) { return session.SendWorld(InventorySkillRequests::Skills()); }

// The control flag is fixed to false, so a use with control held needs another sender.
inline Task<bool> UseInventoryItem(GameSession& session, std::int32_t objectId) {
  return session.SendWorld(InventorySkillRequests::UseItem(objectId, /*control=*/false));
}

// Only control can be chosen; shift is fixed to false. CastSkillAtGround lets the caller set both.
inline Task<bool> CastSkill(GameSession& session, std::int32_t skillId, bool control) {
  return session.SendWorld(InventorySkillRequests::Cast(skillId, control, /*shift=*/false));
}

inline Task<bool> CastSkillAtGround(GameSession& session, std::int32_t skillId, WorldPosition point, bool control,
                                    bool shift) {
  return session.SendWorld(InventorySkillRequests::GroundSkill(point, skillId, control, shift));
}

// Level and sub-level are 16 bits wide. A larger integer is cut down at the call, so 65537 would
// arrive as 1.
inline Task<bool> RegisterShortcut(GameSession& session, ShortcutKind kind, std::int32_t index, std::int32_t id,
                                   std::uint16_t level, std::uint16_t sublevel) {
  return session.SendWorld(InventorySkillRequests::RegisterShortcut(kind, index, id, level, sublevel));
}

inline Task<bool> DeleteShortcut(GameSession& session, std::int32_t index) {
  return session.SendWorld(InventorySkillRequests::DeleteShortcut(index));
}

// Takes the whole item and not just its id, as destroying and crystallizing do, and also needs the
// player's position. The count is 64 bits wide, so do not pass it through an int on the way.
inline Task<bool> DropInventoryItem(GameSession& session, const InventoryItem& item, std::int64_t count,
                                    WorldPosition playerPosition) {
  return session.SendWorld(InventoryItemActions::Drop(item, count, playerPosition));
}

inline Task<bool> DestroyInventoryItem(GameSession& session, const InventoryItem& item, std::int64_t count) {
  return session.SendWorld(InventoryItemActions::Destroy(item, count));
}

inline Task<bool> CrystallizeInventoryItem(GameSession& session, const InventoryItem& item, std::int64_t count) {
  return session.SendWorld(InventoryItemActions::Crystallize(item, count));
}

inline Task<bool> MakeMacro(GameSession& session, const GameMacro& macro) {
  return session.SendWorld(MacroRequests::Make(macro));
}

inline Task<bool> DeleteMacro(GameSession& session, std::int32_t id) {
  return session.SendWorld(MacroRequests::Delete(id));
}

}  // namespace orvessa::senders
