#pragma once

#include <optional>

#include "session/drain/packet_chain.h"
#include "state/combat/combat_skill_cooldowns.h"
#include "state/combat/combat_state.h"
#include "state/combat/player_effects.h"
#include "state/friends/social_state.h"
#include "state/inventory/automation.h"
#include "state/inventory/inventory_skills_state.h"
#include "state/messages/chat.h"
#include "state/messages/overhead_chat.h"
#include "state/party/party_state.h"
#include "state/world/compass_zone.h"
#include "state/world/world_state.h"

namespace orvessa {

// All that the server has told one character about the world. Main thread.
struct WorldStores {
  explicit WorldStores(Clock& clock = Clock::System());
  WorldStores(const WorldStores&) = delete;

  // Gives each store its place in the chain, which must not be used after this object is gone.
  void Join(PacketChain& chain);
  // For a client without windows, which would feed the chat.
  void JoinChat(PacketChain& chain);
  // For the next character. Revisions go on counting.
  void Reset();
  // Once a frame: the own character wears what the inventory says.
  void FollowOwnEquipment();
  // Whom the server has confirmed as the own target; 0 for nobody.
  std::int32_t TargetId() const { return combat ? combat->target.ObjectId() : 0; }

  WorldState world;
  std::optional<CombatState> combat;  // from the moment at which the own character is known
  CombatSkillCooldowns cooldowns;
  InventorySkillsState inventorySkills;
  PlayerEffectsState playerEffects;
  PlayerConditionsState playerConditions;
  PartyEffectsState partyEffects;
  CompassZoneState compassZone;
  MainAutomationState automation;

  // The game's windows give these their packets.
  MainChatState chat;
  MainPartyState party;
  MainSocialState social;
  OverheadChatState overheadChat{world, party, social};

 private:
  Clock& clock;
  std::int64_t appearanceInventoryRevision = -1;
};

}  // namespace orvessa
