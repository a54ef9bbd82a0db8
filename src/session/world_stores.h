#pragma once

#include <cstdint>
#include <memory>

#include "session/drain/packet_chain.h"
#include "state/inventory/inventory_skills_state.h"
#include "state/world/world_state.h"

namespace orvessa {

class CombatSkillCooldowns;
class CombatState;
class CompassZoneState;
class MainAutomationState;
class MainChatState;
class MainPartyState;
class MainSocialState;
class OverheadChatState;
class PartyEffectsState;
class PlayerConditionsState;
class PlayerEffectsState;

// All that the server has told one character about the world. Main thread.
// Nearly everything includes this, so it only names the stores that few read: those include the header of theirs.
struct WorldStores {
  explicit WorldStores(Clock& clock = Clock::System());
  ~WorldStores();
  WorldStores(const WorldStores&) = delete;

  // Gives each store its place in the chain, which must not be used after this object is gone.
  void Join(PacketChain& chain);
  // For a client without windows, which would feed the chat.
  void JoinChat(PacketChain& chain);
  // For the next character, or for the same one who comes back: he keeps what was said. Revisions go on counting.
  void Reset(bool comesBack = false);
  // Once a frame: the own character wears what the inventory says.
  void FollowOwnEquipment();
  // Whom the server has confirmed as the own target; 0 for nobody.
  std::int32_t TargetId() const;

  WorldState world;
  InventorySkillsState inventorySkills;
  std::unique_ptr<CombatState> combat;  // from the moment at which the own character is known

 private:
  struct Held;
  std::unique_ptr<Held> held;

 public:
  CombatSkillCooldowns& cooldowns;
  PlayerEffectsState& playerEffects;
  PlayerConditionsState& playerConditions;
  PartyEffectsState& partyEffects;
  CompassZoneState& compassZone;
  MainAutomationState& automation;

  // The game's windows give these their packets.
  MainChatState& chat;
  MainPartyState& party;
  MainSocialState& social;
  OverheadChatState& overheadChat;

 private:
  Clock& clock;
  std::int64_t appearanceInventoryRevision = -1;
};

}  // namespace orvessa
