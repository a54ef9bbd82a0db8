/*
 * Builds the bytes of the player's requests to a companion, after checking them against the
 * stores. Each builder first confirms the owner and epoch through Owned or OwnedWithInventory,
 * then checks what its own request needs, and only then writes the packet. Nothing here changes a
 * store; a failed check throws before any bytes are returned.
 */
#include "state/pets/pet_requests.h"

#include "runtime/text.h"
#include "state/inventory/inventory_skills_store.h"
#include "state/pets/pet_opcodes.h"
#include "state/requests.h"
#include "state/world/world_requests.h"

namespace orvessa {

namespace {

void RequireState(bool holds, const char* message) {
  if (!holds) throw InvalidOperationError(message);
}

// PetStore::Clear leaves the companion null, so the check must come before the dereference. The
// reference points into the store's snapshot and should not be kept past the request.
const PetInfo& Owned(const PetStore& store, std::int32_t ownerId, std::int64_t epoch) {
  RequireState(store.IsCurrent(ownerId, epoch), "Pet owner or session changed");
  return *store.Info();
}

// A summon is refused here, and so is a pet whose item list has not arrived since the store was
// last cleared.
const PetInfo& OwnedWithInventory(const PetStore& store, std::int32_t ownerId, std::int64_t epoch) {
  const PetInfo& info = Owned(store, ownerId, epoch);
  RequireState(info.IsPet() && store.InventoryKnown(), "Pet inventory has not been received");
  return info;
}

void RequireAlive(const PetInfo& info) { RequireState(!info.dead, "Pet is dead"); }

// The bounds are inclusive: for a stack of 5, counts 1 to 5 pass, while 0 and 6 throw. An unknown
// object id throws the same error.
void RequireItem(const ItemMap& items, std::int32_t objectId, std::int64_t count) {
  const auto* item = items.Find(objectId);
  RequireState(item && Between(count, 1, (*item)->count), "Item or quantity is no longer available");
}

}  // namespace

Bytes PetRequests::Use(const PetStore& store, std::int32_t ownerId, std::int64_t epoch, std::int32_t objectId) {
  RequireAlive(OwnedWithInventory(store, ownerId, epoch));
  RequireItem(*store.Items(), objectId, 1);
  return BeginRequest(PetRequestOpcode::UsePetItem).D(objectId).Bytes();
}

Bytes PetRequests::Give(const PetStore& store, std::int32_t ownerId, std::int64_t epoch,
                        const InventorySkillsStore& inventory, std::int32_t objectId, std::int64_t count) {
  RequireAlive(OwnedWithInventory(store, ownerId, epoch));
  // Without this, the object id could be looked up among the items of another character.
  RequireState(inventory.EquipmentOwner() == ownerId, "Player inventory owner has not been confirmed");
  RequireItem(*inventory.Items(), objectId, count);
  return BeginRequest(PetRequestOpcode::GivePetItem).D(objectId).Q(count).Bytes();
}

Bytes PetRequests::Take(const PetStore& store, std::int32_t ownerId, std::int64_t epoch, std::int32_t objectId,
                        std::int64_t count) {
  // There is no RequireAlive here, so items can also be taken from a dead pet.
  OwnedWithInventory(store, ownerId, epoch);
  RequireItem(*store.Items(), objectId, count);
  return BeginRequest(PetRequestOpcode::TakePetItem).D(objectId).Q(count).D(0).Bytes();
}

Bytes PetRequests::Name(const PetStore& store, std::int32_t ownerId, std::int64_t epoch, std::string_view name) {
  const PetInfo& info = Owned(store, ownerId, epoch);
  // A summon, a pet that already has a name and an unusable text all end in the same
  // ArgumentError.
  if (!info.IsPet() || !info.name.empty() || !Between(Length16(name), 1, MaximumNameLength) ||
      name.find('\0') != std::string_view::npos) {
    throw ArgumentError("Only an unnamed pet can receive a name of 1..16 characters", "name");
  }
  return BeginRequest(PetRequestOpcode::NamePet).S(name).Bytes();
}

Bytes PetRequests::Command(const PetStore& store, std::int32_t ownerId, std::int64_t epoch,
                           const InventorySkillsStore& actions, PetCommand command, bool control) {
  const PetInfo& info = Owned(store, ownerId, epoch);
  RequireAlive(info);
  // The id comes first, because availability is looked up per action and the same command can have
  // different ids for a pet and a summon.
  const std::int32_t id = CommandId(info, command);
  RequireState(actions.IsBasicActionAvailable(id), "Pet action was not advertised by server");
  // `control` counts for Attack only; with any other command it is dropped.
  return ActionRequests::Use(id, control && command == PetCommand::Attack, false);
}

std::int32_t PetRequests::CommandId(const PetInfo& info, PetCommand command) {
  struct Actions {
    std::int32_t pet, summon;
  };
  // Rows follow the order of PetCommand. Attack is 1, so a pet uses 16 and a summon 22. The 0 in
  // the Mount row is never returned, since a summon fails the mountable check below.
  static constexpr Actions ByCommand[] = {{21, 21}, {16, 22}, {17, 23}, {19, 52}, {38, 0}};
  const auto index = static_cast<std::int32_t>(command);
  // An enum value can be cast from any integer, so the index is checked before it reaches the
  // table; five rows allow 0 to 4.
  RequireArgument(Between(index, 0, std::ssize(ByCommand) - 1), "command");
  if (command == PetCommand::Mount) RequireState(info.IsPet() && info.mountable, "Pet is not mountable");
  return info.IsPet() ? ByCommand[index].pet : ByCommand[index].summon;
}

}  // namespace orvessa
