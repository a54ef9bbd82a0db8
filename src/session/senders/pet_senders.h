#pragma once

#include "session/game_session.h"
#include "state/pets/pet_requests.h"

namespace orvessa::senders {

inline Task<bool> UsePetItem(GameSession& session, const PetStore& state, std::int32_t owner, std::int64_t epoch,
                             std::int32_t item) {
  return session.SendWorld(PetRequests::Use(state, owner, epoch, item));
}

inline Task<bool> GivePetItem(GameSession& session, const PetStore& state, std::int32_t owner, std::int64_t epoch,
                              const InventorySkillsStore& inventory, std::int32_t item, std::int64_t count) {
  return session.SendWorld(PetRequests::Give(state, owner, epoch, inventory, item, count));
}

inline Task<bool> TakePetItem(GameSession& session, const PetStore& state, std::int32_t owner, std::int64_t epoch,
                              std::int32_t item, std::int64_t count) {
  return session.SendWorld(PetRequests::Take(state, owner, epoch, item, count));
}

inline Task<bool> NamePet(GameSession& session, const PetStore& state, std::int32_t owner, std::int64_t epoch,
                          std::string_view name) {
  return session.SendWorld(PetRequests::Name(state, owner, epoch, name));
}

inline Task<bool> CommandPet(GameSession& session, const PetStore& state, std::int32_t owner, std::int64_t epoch,
                             const InventorySkillsStore& actions, PetCommand command, bool control) {
  return session.SendWorld(PetRequests::Command(state, owner, epoch, actions, command, control));
}

}  // namespace orvessa::senders
