/*
 * Sends requests about a pet's items, name and commands. Each one hands the pet store, the owner
 * and the epoch to the builder together, so a caller has to keep these three matched. The stores
 * are const here, and sending does not update them.
 */
#pragma once

#include "session/game_session.h"
#include "state/pets/pet_requests.h"

namespace orvessa::senders {

inline Task<bool> UsePetItem(GameSession& session, const PetStore& store, std::int32_t owner, std::int64_t epoch,
                             std::int32_t item) {
  return session.SendWorld(PetRequests::Use(store, owner, epoch, item));
}

// Needs the player's inventory besides the pet store, while TakePetItem works with the pet store
// alone.
inline Task<bool> GivePetItem(GameSession& session, const PetStore& store, std::int32_t owner, std::int64_t epoch,
                              const InventorySkillsStore& inventory, std::int32_t item, std::int64_t count) {
  return session.SendWorld(PetRequests::Give(store, owner, epoch, inventory, item, count));
}

inline Task<bool> TakePetItem(GameSession& session, const PetStore& store, std::int32_t owner, std::int64_t epoch,
                              std::int32_t item, std::int64_t count) {
  return session.SendWorld(PetRequests::Take(store, owner, epoch, item, count));
}

inline Task<bool> NamePet(GameSession& session, const PetStore& store, std::int32_t owner, std::int64_t epoch,
                          std::string_view name) {
  return session.SendWorld(PetRequests::Name(store, owner, epoch, name));
}

// `actions` has the same type as the inventory in GivePetItem; here it goes to the builder along
// with the command.
inline Task<bool> CommandPet(GameSession& session, const PetStore& store, std::int32_t owner, std::int64_t epoch,
                             const InventorySkillsStore& actions, PetCommand command, bool control) {
  return session.SendWorld(PetRequests::Command(store, owner, epoch, actions, command, control));
}

}  // namespace orvessa::senders
