#pragma once

#include <cstdint>
#include <memory>
#include <string>
#include <unordered_map>

#include "runtime/collections.h"
#include "state/world/private_store_message.h"
#include "state/world/world_entity.h"

namespace orvessa {

// In the order in which the server announced them. Whoever keeps an actor beyond its removal keeps a harmless stale
// one.
using EntityMap = OrderedMap<std::int32_t, std::shared_ptr<WorldEntity>>;

// The actors of the world by object id, with what waits for an actor and what outlasts it.
class ActorTable {
 public:
  static constexpr std::size_t MaximumEntities = 10000, MaximumPendingTitles = 10000, MaximumNpcTemplateNames = 8192;

  ActorTable() = default;
  ActorTable(ActorTable&&) = default;
  ActorTable& operator=(ActorTable&&) = default;

  const EntityMap& Entities() const { return entities; }
  WorldEntity* Find(std::int32_t id) const;
  // Adds the actor when it is not known. DataError when there is no room for it.
  WorldEntity& Entity(std::int32_t id);
  // Throws what Entity would, for a packet that changes something else first.
  void RequireRoom(std::int32_t id) const;
  void Remove(std::int32_t id);

  // A sign that comes before its owner waits until ApplyPendingTitle.
  void ObserveStoreTitle(MainPrivateStoreMessage message);
  void ApplyPendingTitle(WorldEntity& actor);
  const auto& PendingTitles() const { return pendingTitles; }

  // An empty name is not remembered.
  void RememberNpcName(std::int32_t templateId, const std::string& name);
  const auto& NpcNames() const { return npcNames; }

 private:
  EntityMap entities;
  std::unordered_map<std::int32_t, MainPrivateStoreMessage> pendingTitles;
  std::unordered_map<std::int32_t, std::string> npcNames;
};

}  // namespace orvessa
