#pragma once

#include <cstdint>
#include <memory>

#include "session/drain/packet_chain.h"
#include "state/inventory/inventory_skills_store.h"
#include "state/world/world_state.h"

namespace orvessa {

class CombatSkillCooldowns;
class CombatStore;
class CompassZoneStore;
class AutomationStore;
class ChatStore;
class PartyStore;
class SocialStore;
class OverheadChatStore;
class PartyEffectsStore;
class PlayerConditionsStore;
class PlayerEffectsStore;

// Everything that the server has reported to one character about the world. Main thread. Nearly every file includes
// this header, so it only declares the stores with few users, who include the store's own header.
struct WorldStores {
  explicit WorldStores(Clock& clock = Clock::System());
  ~WorldStores();
  WorldStores(const WorldStores&) = delete;

  // Adds each store to the chain, which must not be used after this object is destroyed.
  void Join(PacketChain& chain);
  // Adds the chat to the chain, for a client without windows. Otherwise a window does that.
  void JoinChat(PacketChain& chain);
  // Clears the stores for the next character. One who comes back keeps his chat. Revisions go on counting.
  void Reset(bool comesBack = false);
  // To be called once a frame: updates the own character's appearance from the inventory.
  void FollowOwnEquipment();
  // Returns the target that the server has confirmed for the own character; 0 for none.
  std::int32_t TargetId() const;

  WorldState world;
  InventorySkillsStore inventorySkills;
  std::unique_ptr<CombatStore> combat;  // set once the own character is known

 private:
  struct Held;
  std::unique_ptr<Held> held;

 public:
  CombatSkillCooldowns& cooldowns;
  PlayerEffectsStore& playerEffects;
  PlayerConditionsStore& playerConditions;
  PartyEffectsStore& partyEffects;
  CompassZoneStore& compassZone;
  AutomationStore& automation;

  // These receive their packets through the game's windows.
  ChatStore& chat;
  PartyStore& party;
  SocialStore& social;
  OverheadChatStore& overheadChat;

 private:
  Clock& clock;
  std::int64_t appearanceInventoryRevision = -1;
};

}  // namespace orvessa
