#pragma once

#include <cstdint>

#include "state/inventory/inventory_item.h"
#include "state/pets/pet_info.h"

namespace orvessa {

struct StatusUpdatePacket;

// The own companion, as reported by the server. A request is made for an owner and an epoch, and refused once either
// has changed.
class PetStore {
 public:
  static constexpr int MaximumItems = MaximumInventoryItems;

  // Returns whether it was a pet packet. Packets for another owner or companion are checked and ignored.
  bool Apply(ByteSpan packet, std::int32_t authenticatedOwnerId);
  void BindOwner(std::int32_t id);
  void Reset();
  // Invalidates all requests that were prepared before.
  void InvalidateActions();

  void ObserveDeleted(std::int32_t objectId);
  void ObserveDead(std::int32_t objectId, bool dead);
  void ObserveStatus(const StatusUpdatePacket& update);

  bool Active() const { return ownerId >= 1 && info; }
  bool IsCurrent(std::int32_t owner, std::int64_t atEpoch) const {
    return Active() && owner == ownerId && atEpoch == epoch;
  }
  std::int32_t OwnerId() const { return ownerId; }
  const Snapshot<PetInfo>& Info() const { return info; }    // null without a companion
  const Snapshot<ItemMap>& Items() const { return items; }  // never null
  bool InventoryKnown() const { return inventoryKnown; }
  std::int64_t Revision() const { return revision; }
  std::int64_t Epoch() const { return epoch; }
  // The number of the server's requests to show the pet window, and the epoch of the latest.
  std::int64_t ShowRevision() const { return showRevision; }
  std::int64_t ShowEpoch() const { return showEpoch; }

  bool operator==(const PetStore&) const = default;

 private:
  void Clear();
  void Publish(PetInfo next);
  bool Is(std::int32_t objectId) const { return info && info->objectId == objectId; }
  bool IsNamedBy(const PetInfo& other) const { return Is(other.objectId) && info->summonType == other.summonType; }

  // `ours`: the packet came for the owner to which this store is bound, and there is a companion.
  bool NamesCompanion(WireReader& reader, const char* idRule, bool ours) const;
  void ApplyInfo(WireReader& reader, std::int32_t authenticatedOwnerId);
  void ApplyStatus(WireReader& reader, bool ours);
  void ApplyTime(WireReader& reader, bool ours);
  void ApplyItemList(WireReader& reader, bool ours);
  void ApplyItemChanges(WireReader& reader, bool ours);

  std::int32_t ownerId = 0;
  Snapshot<PetInfo> info;
  Snapshot<ItemMap> items = std::make_shared<const ItemMap>();
  bool inventoryKnown = false;
  std::int64_t revision = 0, epoch = 0, showRevision = 0, showEpoch = -1;
};

}  // namespace orvessa
