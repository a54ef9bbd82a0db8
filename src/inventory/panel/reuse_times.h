#pragma once

#include <algorithm>
#include <cmath>

#include "session/client_state.h"
#include "state/inventory/item_cooldowns.h"

namespace orvessa {

struct Reuse {
  double left = 0, length = 0;  // seconds

  bool Running() const { return left > 0; }
  // Returns the remaining share, from 1 to 0.
  float Fraction() const { return left > 0 && length > 0 ? float(std::min(1.0, left / length)) : 0; }
  int WholeSeconds() const { return int(std::ceil(left)); }
};

// Tells how long the player's skills and items cannot be used again.
class ReuseTimes {
 public:
  explicit ReuseTimes(const ClientState& client) : client(client) {}

  // Call after every packet: the times in a packet count from its arrival.
  void Observe(const WorldPacket& packet);
  void Reset();

  Reuse SkillReuseLeft(const KnownSkill& skill) const;
  // Uses the reuse group of the item's shortcut, if it has one.
  Reuse ItemReuseLeft(const InventoryItem& item) const;
  Reuse ItemReuseLeft(std::int32_t itemId, std::optional<std::int32_t> reuseGroup) const;
  // Returns when the last packet arrived, which may be long before it was processed.
  double PacketReceivedAt() const { return packetReceivedAt; }

 private:
  const ClientState& client;
  InventoryItemCooldowns itemCooldowns;
  std::int64_t receivedItemCooldownRevision = -1;
  Snapshot<std::vector<SkillCooldown>> previousCooldowns;
  double cooldownReceivedAt = 0, packetReceivedAt = 0;
};

}  // namespace orvessa
