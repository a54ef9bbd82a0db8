/*
 * Packs each skill enchantment request and hands it to the session's SendWorld, whose bool is
 * passed on unchanged. The server's answer is not part of the task; SkillEnchantWindow::Apply
 * takes it from a packet.
 */
#pragma once

#include "session/game_session.h"
#include "state/skill_enchant/skill_enchant_requests.h"

namespace orvessa::senders {

inline Task<bool> RequestSkillEnchantInfo(GameSession& session, const KnownSkill& skill) {
  return session.SendWorld(SkillEnchantRequests::Info(skill));
}

inline Task<bool> RequestSkillEnchantDetail(GameSession& session, const SkillEnchantTarget& target, std::int32_t type) {
  return session.SendWorld(SkillEnchantRequests::Detail(target, type));
}

inline Task<bool> EnchantSkill(GameSession& session, const SkillEnchantDetails& details) {
  return session.SendWorld(SkillEnchantRequests::Enchant(details));
}

}  // namespace orvessa::senders
