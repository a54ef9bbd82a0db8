#pragma once

#include <cstdint>
#include <string_view>

#include "state/pets/pet_store.h"

namespace orvessa {

class InventorySkillsStore;

enum class PetCommand : std::int32_t { Follow, Attack, Stop, Return, Mount };

// `ownerId` and `epoch` are what the caller read from the store when it showed the companion. A request that no longer
// fits the store throws InvalidOperationError.
struct PetRequests {
  static constexpr int MaximumNameLength = 16;

  static Bytes Use(const PetStore& store, std::int32_t ownerId, std::int64_t epoch, std::int32_t objectId);
  static Bytes Give(const PetStore& store, std::int32_t ownerId, std::int64_t epoch,
                    const InventorySkillsStore& inventory, std::int32_t objectId, std::int64_t count);
  static Bytes Take(const PetStore& store, std::int32_t ownerId, std::int64_t epoch, std::int32_t objectId,
                    std::int64_t count);
  static Bytes Name(const PetStore& store, std::int32_t ownerId, std::int64_t epoch, std::string_view name);
  static Bytes Command(const PetStore& store, std::int32_t ownerId, std::int64_t epoch,
                       const InventorySkillsStore& actions, PetCommand command, bool control);

  // The basic action that gives this command to this companion.
  static std::int32_t CommandId(const PetInfo& info, PetCommand command);
};

}  // namespace orvessa
