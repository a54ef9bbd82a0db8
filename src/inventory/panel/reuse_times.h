#pragma once

#include <algorithm>
#include <cmath>

#include "session/client_state.h"
#include "state/inventory/item_cooldowns.h"

namespace orvessa {

struct Reuse {
  double left = 0, length = 0;  // seconds

  bool Running() const { return left > 0; }
  // From 1 down to 0.
  float Fraction() const { return left > 0 && length > 0 ? float(std::min(1.0, left / length)) : 0; }
  int WholeSeconds() const { return int(std::ceil(left)); }
};

// How long the own skills and items cannot be used again, as of now.
class ReuseTimes {
 public:
  explicit ReuseTimes(const ClientState& client) : client(client) {}

  // After every packet: the times that one brings count from its arrival.
  void Observe(const WorldPacket& packet);
  void Reset();

  Reuse SkillReuseLeft(const KnownSkill& skill) const;
  // In the reuse group of the item's shortcut, if it has one.
  Reuse ItemReuseLeft(const InventoryItem& item) const;
  Reuse ItemReuseLeft(std::int32_t itemId, std::optional<std::int32_t> reuseGroup) const;
  // When the last packet arrived, which may be long before it was applied.
  double PacketReceivedAt() const { return packetReceivedAt; }

 private:
  const ClientState& client;
  InventoryItemCooldowns itemCooldowns;
  std::int64_t receivedItemCooldownRevision = -1;
  Snapshot<std::vector<SkillCooldown>> previousCooldowns;
  double cooldownReceivedAt = 0, packetReceivedAt = 0;
};

}  // namespace orvessa
