/*
 * Holds the actors by object id, together with store signs whose owner is not known yet. A sign
 * for a known actor is applied at once, after one that still waited, while a sign for an unknown
 * actor stays here until ApplyPendingTitle. Too many actors or waiting signs throw, but a full
 * name cache is emptied instead.
 */
#include "state/world/actor_table.h"

#include "state/packet_checks.h"

namespace orvessa {

WorldEntity* ActorTable::Find(std::int32_t id) const {
  const auto* found = entities.Find(id);
  return found ? found->get() : nullptr;
}

WorldEntity& ActorTable::Entity(std::int32_t id) {
  if (WorldEntity* known = Find(id)) return *known;
  RequireRoom(id);
  const auto actor = std::make_shared<WorldEntity>(id);
  entities.Set(id, actor);
  return *actor;
}

void ActorTable::RequireRoom(std::int32_t id) const {
  Demand(entities.size() < MaximumEntities || entities.Contains(id), "World entity limit");
}

void ActorTable::Remove(std::int32_t id) {
  entities.Remove(id);
  pendingTitles.erase(id);
}

void ActorTable::ObserveStoreTitle(PrivateStoreMessage message) {
  const std::int32_t ownerId = message.ownerId;
  if (WorldEntity* owner = Find(ownerId)) {
    // An actor can exist before its info has arrived. A sign that still waits for the info is older than this one.
    ApplyPendingTitle(*owner);
    return message.Apply(*owner);
  }
  Demand(pendingTitles.size() < MaximumPendingTitles || pendingTitles.contains(ownerId), "World store title limit");
  // A newer sign replaces the one that waits for the same owner, so this works even when the table
  // is full.
  pendingTitles[ownerId] = std::move(message);
}

void ActorTable::ApplyPendingTitle(WorldEntity& actor) {
  // Extracting takes the sign out of the table, so it is applied once.
  if (const auto waiting = pendingTitles.extract(actor.objectId)) waiting.mapped().Apply(actor);
}

void ActorTable::RememberNpcName(std::int32_t templateId, const std::string& name) {
  if (name.empty()) return;
  if (npcNames.size() >= MaximumNpcTemplateNames && !npcNames.contains(templateId)) npcNames.clear();
  npcNames[templateId] = name;
}

}  // namespace orvessa
