#pragma once

#include <cstdint>
#include <memory>
#include <string>
#include <unordered_map>

#include "runtime/collections.h"
#include "state/world/private_store_message.h"
#include "state/world/world_entity.h"

namespace orvessa {

// The actors in the order in which the server announced them. A removed actor is stale but harmless to its holders.
using EntityMap = OrderedMap<std::int32_t, std::shared_ptr<WorldEntity>>;

// The actors of the world by object id, the data that wait for an actor, and the data that outlast one.
class ActorTable {
 public:
  static constexpr std::size_t MaximumEntities = 10000, MaximumPendingTitles = 10000, MaximumNpcTemplateNames = 8192;

  ActorTable() = default;
  ActorTable(ActorTable&&) = default;
  ActorTable& operator=(ActorTable&&) = default;

  const EntityMap& Entities() const { return entities; }
  WorldEntity* Find(std::int32_t id) const;
  // Returns the actor, and adds it when it is not known. Throws DataError when there is no room for it.
  WorldEntity& Entity(std::int32_t id);
  // Throws if Entity(id) would. For packets that change something else first.
  void RequireRoom(std::int32_t id) const;
  void Remove(std::int32_t id);

  // A sign that arrives before its owner waits until ApplyPendingTitle.
  void ObserveStoreTitle(PrivateStoreMessage message);
  void ApplyPendingTitle(WorldEntity& actor);
  const auto& PendingTitles() const { return pendingTitles; }

  // Remembers the name unless it is empty.
  void RememberNpcName(std::int32_t templateId, const std::string& name);
  const auto& NpcNames() const { return npcNames; }

 private:
  EntityMap entities;
  std::unordered_map<std::int32_t, PrivateStoreMessage> pendingTitles;
  std::unordered_map<std::int32_t, std::string> npcNames;
};

}  // namespace orvessa
