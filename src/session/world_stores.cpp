#include "session/world_stores.h"

#include "state/combat/combat_skill_cooldowns.h"
#include "state/combat/combat_store.h"
#include "state/combat/player_effects.h"
#include "state/friends/social_store.h"
#include "state/inventory/automation.h"
#include "state/messages/chat.h"
#include "state/messages/message_opcodes.h"
#include "state/messages/overhead_chat.h"
#include "state/party/party_store.h"
#include "state/world/compass_zone.h"

namespace orvessa {
namespace {
constexpr int WeaponSlot = 7;
}

struct WorldStores::Held {
  Held(Clock& clock, const WorldState& world)
      : playerEffects(clock), partyEffects(clock), party(clock), overheadChat(world, party, social) {}

  CombatSkillCooldowns cooldowns;
  PlayerEffectsStore playerEffects;
  PlayerConditionsStore playerConditions;
  PartyEffectsStore partyEffects;
  CompassZoneStore compassZone;
  AutomationStore automation;
  ChatStore chat;
  PartyStore party;
  SocialStore social;
  OverheadChatStore overheadChat;
};

WorldStores::WorldStores(Clock& clock)
    : world(clock),
      held(std::make_unique<Held>(clock, world)),
      cooldowns(held->cooldowns),
      playerEffects(held->playerEffects),
      playerConditions(held->playerConditions),
      partyEffects(held->partyEffects),
      compassZone(held->compassZone),
      automation(held->automation),
      chat(held->chat),
      party(held->party),
      social(held->social),
      overheadChat(held->overheadChat),
      clock(clock) {}

WorldStores::~WorldStores() = default;

std::int32_t WorldStores::TargetId() const { return combat ? combat->target.ObjectId() : 0; }

void WorldStores::Join(PacketChain& chain) {
  using Packet = const WorldPacket&;
  chain.Set(PacketConsumer::Automation, [this](Packet packet) { return automation.Apply(packet.bytes); });

  chain.Set(PacketConsumer::PlayerEffects, [this](Packet packet) {
    return playerEffects.Apply(packet.bytes, packet.age) || playerConditions.Apply(packet.bytes) ||
           partyEffects.Apply(packet.bytes, packet.age) || compassZone.Apply(packet.bytes);
  });
  chain.Set(PacketConsumer::InventorySkills, [this](Packet packet) { return inventorySkills.Apply(packet.bytes); });
  chain.Set(PacketConsumer::Combat, [this](Packet packet) { return combat && combat->Apply(packet.bytes); });
  chain.Set(PacketConsumer::World, [this](Packet packet) { return world.Apply(packet.bytes, packet.ReceivedAt()); });
}

void WorldStores::JoinChat(PacketChain& chain) {
  chain.Set(PacketConsumer::Windows, [this](const WorldPacket& packet) {
    const int key = PacketKey(packet.bytes);
    return (key == MessageOpcode::Chat && chat.Apply(packet.bytes)) ||
           (key == MessageOpcode::SystemMessage && chat.ApplySystem(packet.bytes));
  });
}

void WorldStores::Reset(bool comesBack) {
  world = WorldState(clock);
  combat.reset();
  cooldowns.Reset();
  inventorySkills.Reset();
  playerEffects.Reset();
  playerConditions.Reset();
  partyEffects.Reset();
  compassZone.Reset();
  automation.Reset();
  if (!comesBack) chat.Reset();
  party.Reset();
  social.Reset();
  overheadChat.Reset();
  appearanceInventoryRevision = -1;
}

void WorldStores::FollowOwnEquipment() {
  WorldEntity* player = world.Player();
  if (!player || inventorySkills.EquipmentOwner() != world.PlayerId()) return;
  if (std::exchange(appearanceInventoryRevision, inventorySkills.Revision()) == inventorySkills.Revision()) return;

  EquipmentAppearance::Ids display{}, visual{};
  for (const auto& [index, slot] : *inventorySkills.Equipment()) {
    display.at(index) = slot.displayItemId;
    visual.at(index) = slot.visualItemId;
  }
  player->equipment = std::make_shared<const EquipmentAppearance>(display, visual);
  const EquippedSlot* weapon = inventorySkills.Equipment()->Find(WeaponSlot);
  player->weaponVariation1 = weapon ? weapon->augmentation1 : 0;
  player->weaponVariation2 = weapon ? weapon->augmentation2 : 0;
}

}  // namespace orvessa
