#pragma once

#include <cstdint>

#include "runtime/collections.h"
#include "state/messages/system_message.h"

namespace orvessa {

struct GroundItem {
  std::int32_t objectId = 0, itemId = 0;
  std::int32_t sourceId = 0;  // the actor that dropped it; 0 when unknown
  std::int32_t enchant = 0;
  std::int64_t count = 0;
  bool stackable = false, augmented = false;
  WorldPosition position{};

  bool operator==(const GroundItem&) const = default;
};

struct DeathOptions {
  std::int32_t objectId = 0;
  std::int64_t flags = 0;  // bits for the places at which the server offers a restart
  bool sweepable = false, hideAnimation = false;

  bool Allows(std::int32_t restartType) const;
  bool operator==(const DeathOptions&) const = default;
};

// A question of the server, to be answered with yes or no.
struct ServerConfirmation {
  SystemMessage message;
  std::int32_t milliseconds = 0;  // how long the question stays open
  std::int32_t requesterId = 0;
  std::int64_t revision = 0;  // revision of the store when the question arrived
};

// Deaths, items on the ground, teleports and the server's open question. Nothing in this store expires.
class WorldLifecycle {
 public:
  static constexpr std::size_t MaximumDrops = 10000, MaximumDeaths = 10000;

  bool Apply(ByteSpan packet);
  // Closes this question; a newer one stays open.
  void DismissConfirmation(const Snapshot<ServerConfirmation>& value);

  const OrderedMap<std::int32_t, GroundItem>& Drops() const { return drops; }
  const OrderedMap<std::int32_t, DeathOptions>& Deaths() const { return deaths; }
  const Snapshot<ServerConfirmation>& Confirmation() const { return confirmation; }
  std::int64_t Revision() const { return revision; }

  // The subjects of the latest packets.
  std::int32_t LastObjectId() const { return lastObjectId; }
  std::int32_t LastPickerId() const { return lastPickerId; }
  WorldPosition TeleportPosition() const { return teleportPosition; }
  std::int32_t TeleportHeading() const { return teleportHeading; }

  bool operator==(const WorldLifecycle&) const = default;

 private:
  void Die(WireReader& reader);
  void Revive(WireReader& reader);
  void Delete(WireReader& reader);
  void Drop(const GroundItem& item);
  void PickUp(WireReader& reader);
  void Teleport(WireReader& reader);
  void Ask(WireReader& reader);

  OrderedMap<std::int32_t, GroundItem> drops;
  OrderedMap<std::int32_t, DeathOptions> deaths;
  Snapshot<ServerConfirmation> confirmation;
  std::int32_t lastObjectId = 0, lastPickerId = 0, teleportHeading = 0;
  WorldPosition teleportPosition;
  std::int64_t revision = 0;
};

}  // namespace orvessa
