/*
 * Keeps the player's current companion and its items up to date from server packets and from
 * observations made elsewhere. Apply picks a handler by opcode; the handler reads its packet and
 * then drops it if it does not concern this companion, so malformed data throws even when it would
 * have been ignored. Changes are made on a copy that replaces the old snapshot only after the
 * checks. The revision tells that something changed, while the epoch rises when earlier requests
 * must no longer count.
 */
#include "state/pets/pet_store.h"

#include <utility>

#include "state/packet_checks.h"
#include "state/pets/pet_opcodes.h"
#include "state/world/status_update_packet.h"

namespace orvessa {

namespace {

constexpr int MaximumChanges = 1394;  // as many as fit into a frame

void TakeEntry(const StatusEntry& entry, PetInfo& info) {
  using enum StatusAttribute;
  // For the fields that are 32 bits wide: 2147483648 throws instead of wrapping to a negative
  // number. Hp and mp are 64-bit and need no narrowing.
  const auto narrow = [&] {
    if (!std::in_range<std::int32_t>(entry.value)) throw OverflowError("Pet statistic out of range");
    return static_cast<std::int32_t>(entry.value);
  };
  // clang-format off
  switch (entry.type) {
    case Level: info.level = narrow(); break;
    case Hp: info.hp = entry.value; break;
    case MaxHp: info.maxHp = entry.value; break;
    case Mp: info.mp = entry.value; break;
    case MaxMp: info.maxMp = entry.value; break;
    case CurrentLoad: info.currentLoad = narrow(); break;
    case PhysicalAttack: info.physicalAttack = narrow(); break;
    case PhysicalAttackSpeed: info.physicalAttackSpeed = narrow(); break;
    case PhysicalDefense: info.physicalDefense = narrow(); break;
    case Evasion: info.evasion = narrow(); break;
    case Accuracy: info.accuracy = narrow(); break;
    case PhysicalCritical: info.physicalCritical = narrow(); break;
    case MagicAttack: info.magicAttack = narrow(); break;
    case MagicAttackSpeed: info.magicAttackSpeed = narrow(); break;
    case MagicDefense: info.magicDefense = narrow(); break;
    // Attributes that a companion does not keep are ignored, not refused.
    default: break;
  }
  // clang-format on
}

}  // namespace

bool PetStore::Apply(ByteSpan packet, std::int32_t authenticatedOwnerId) {
  Demand(!packet.empty() && packet.size() <= MaximumPacketSize, "Pet frame size");
  // The handlers dereference `info` once this holds, so it must be false without a companion.
  const bool ours = Active() && authenticatedOwnerId == ownerId;
  WireReader reader(packet);
  switch (reader.C()) {
    case PetOpcode::PetShow:
      if (NamesCompanion(reader, "Pet show id", ours)) {
        // The epoch is stored with the show, so that a show from before a later Clear can be told
        // apart.
        ++showRevision;
        showEpoch = epoch;
      }
      return true;
    case PetOpcode::PetRemoved:
      if (NamesCompanion(reader, "Pet delete id", ours)) Clear();
      return true;
    // Takes the owner id instead of `ours`, because this packet can introduce a companion when
    // there is none yet.
    case PetOpcode::PetInfo: ApplyInfo(reader, authenticatedOwnerId); return true;
    case PetOpcode::PetStatus: ApplyStatus(reader, ours); return true;
    case PetOpcode::SummonTime: ApplyTime(reader, ours); return true;
    case PetOpcode::PetItemList: ApplyItemList(reader, ours); return true;
    case PetOpcode::PetInventoryUpdate: ApplyItemChanges(reader, ours); return true;
    default: return false;
  }
}

// The packet is read to its end before `ours` is looked at, so its format is checked either way.
bool PetStore::NamesCompanion(WireReader& reader, const char* idRule, bool ours) const {
  const PetInfo named = PetInfo::ReadName(reader.D(), reader, idRule);
  reader.End();
  return ours && IsNamedBy(named);
}

void PetStore::ApplyInfo(WireReader& reader, std::int32_t authenticatedOwnerId) {
  PetInfo next = PetInfo::ReadInfo(reader);
  if (authenticatedOwnerId <= 0) return;
  // Must stay ahead of BindOwner, which may clear the store: a refused packet then changes
  // nothing.
  Demand(next.objectId != authenticatedOwnerId, "Pet cannot be local player");
  BindOwner(authenticatedOwnerId);
  // Another companion starts without the old one's items and with a new epoch. A repeated info for
  // the same one keeps both.
  if (!IsNamedBy(next)) Clear();
  Publish(std::move(next));
}

void PetStore::ApplyStatus(WireReader& reader, bool ours) {
  const PetInfo status = PetInfo::ReadStatus(reader);
  if (!ours || !IsNamedBy(status)) return;
  PetInfo next = *info;
  next.TakeStatus(status);
  Publish(std::move(next));
}

void PetStore::ApplyTime(WireReader& reader, bool ours) {
  const std::int32_t maximum = reader.D(), remaining = reader.D();
  reader.End();
  // Only the maximum is checked; the remaining time may be negative, as PetInfo::Validate also
  // allows for a summon.
  Demand(maximum >= 0, "Summon remaining time maximum");
  if (!ours || info->IsPet()) return;
  PetInfo next = *info;
  next.currentFed = remaining;
  next.maximumFed = maximum;
  Publish(std::move(next));
}

void PetStore::ApplyItemList(WireReader& reader, bool ours) {
  const int count = reader.H();
  // Checks that the packet can hold the claimed number of records before any is read. Records may
  // be longer than the smallest, hence no equality.
  Demand(count <= MaximumItems && reader.Remaining() >= count * InventoryItem::SmallestRecord, "Pet inventory length");
  ItemMap next = ReadItemMap(reader, count, "Pet duplicate item");
  reader.End();
  if (!ours || !info->IsPet()) return;
  items = std::make_shared<const ItemMap>(std::move(next));
  // Set for an empty list too, which tells an empty inventory from one not yet received.
  inventoryKnown = true;
  ++revision;
}

void PetStore::ApplyItemChanges(WireReader& reader, bool ours) {
  DemandSupported(reader.C() == 0 && reader.D() == 0, "Pet unsupported component");
  const int count = reader.Count(MaximumChanges);
  Demand(reader.Remaining() >= count * ItemChange::SmallestRecord, "Pet inventory update length");
  // `items` can be dereferenced even after Clear, which installs an empty map and not null.
  ItemMap next = ReadChangedItems(reader, count, *items, "Pet inventory change");
  reader.End();
  // Changes without a full list before them would give an incomplete inventory, so they are
  // dropped.
  if (!ours || !inventoryKnown) return;
  Demand(next.size() <= MaximumItems, "Pet inventory exceeds limit");
  items = std::make_shared<const ItemMap>(std::move(next));
  ++revision;
}

// Holders of the previous snapshot keep an unchanged value, since a new object is installed
// instead of editing the old one.
void PetStore::Publish(PetInfo next) {
  info = std::make_shared<const PetInfo>(std::move(next));
  ++revision;
}

// The owner stays bound. The counters rise even if there was nothing to clear.
void PetStore::Clear() {
  info = nullptr;
  items = std::make_shared<const ItemMap>();
  inventoryKnown = false;
  InvalidateActions();
}

void PetStore::InvalidateActions() {
  ++revision;
  ++epoch;
}

// An unchanged id returns early, so repeated info packets do not throw away the companion. Zero is
// accepted and means no owner.
void PetStore::BindOwner(std::int32_t id) {
  RequireArgument(id >= 0, "ownerId");
  if (id == ownerId) return;
  Clear();
  ownerId = id;
}

// Revision and epoch go on counting, so an epoch read before the reset does not match afterwards.
void PetStore::Reset() {
  Clear();
  ownerId = 0;
}

void PetStore::ObserveDeleted(std::int32_t objectId) {
  if (Is(objectId)) Clear();
}

void PetStore::ObserveDead(std::int32_t objectId, bool dead) {
  // An unchanged state publishes nothing and leaves the revision alone.
  if (!Is(objectId) || info->dead == dead) return;
  PetInfo next = *info;
  next.dead = dead;
  Publish(std::move(next));
}

void PetStore::ObserveStatus(const StatusUpdatePacket& update) {
  if (!Is(update.objectId)) return;
  PetInfo next = *info;
  for (const StatusEntry& entry : update.entries) TakeEntry(entry, next);
  // Overflow in TakeEntry or a negative value here throws before Publish, so none of the update's
  // entries take effect.
  next.Validate();
  Publish(std::move(next));
}

}  // namespace orvessa
