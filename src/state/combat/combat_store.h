#pragma once

#include <cstdint>
#include <memory>
#include <optional>

#include "state/combat/combat_events.h"

namespace orvessa {

class WorldState;

// The latest skill event of each kind. A changed revision means a new event.
class SkillEvents {
 public:
  bool Apply(ByteSpan packet);

  const std::optional<ServerSkillUse>& LastUse() const { return lastUse; }
  const std::optional<ServerSkillLaunch>& LastLaunch() const { return lastLaunch; }
  std::int32_t LastCancelledCaster() const { return lastCancelledCaster; }
  std::int64_t UseRevision() const { return useRevision; }
  std::int64_t LaunchRevision() const { return launchRevision; }
  std::int64_t CancelRevision() const { return cancelRevision; }

  bool operator==(const SkillEvents&) const = default;

 private:
  std::optional<ServerSkillUse> lastUse;
  std::optional<ServerSkillLaunch> lastLaunch;
  std::int32_t lastCancelledCaster = 0;
  std::int64_t useRevision = 0, launchRevision = 0, cancelRevision = 0;
};

// The target that the server has confirmed for the own character.
class ConfirmedTarget {
 public:
  explicit ConfirmedTarget(std::int32_t localPlayerId);

  bool Apply(ByteSpan packet);
  void Clear() { Set(0, 0, false); }
  void Removed(std::int32_t id);
  bool CanAttack(const WorldState& world) const;

  std::int32_t LocalPlayerId() const { return localPlayerId; }
  std::int32_t ObjectId() const { return objectId; }  // 0: none
  std::uint16_t Color() const { return color; }
  // The own level minus the target's.
  std::int16_t LevelDifference() const { return static_cast<std::int16_t>(color); }
  bool Dead() const { return dead; }
  std::int64_t Revision() const { return revision; }
  // The server's last refusal of an action.
  std::int32_t LastFailureCastingBar() const { return lastFailureCastingBar; }
  std::int64_t FailureRevision() const { return failureRevision; }

  bool operator==(const ConfirmedTarget&) const = default;

 private:
  void Set(std::int32_t id, std::uint16_t newColor, bool isDead);
  void ApplyFailure(WireReader& reader);
  void ApplySelection(WireReader& reader);
  void ApplyRemoval(WireReader& reader);
  void ApplyConfirmation(WireReader& reader);

  std::int32_t localPlayerId, objectId = 0;
  std::uint16_t color = 0;
  bool dead = false;
  std::int32_t lastFailureCastingBar = 0;
  std::int64_t failureRevision = 0, revision = 0;
};

// The latest events of the fights around one own character. Main thread only.
class CombatStore {
 public:
  explicit CombatStore(std::int32_t playerId) : target(playerId) {}

  // Returns whether the packet was meant for this store. A DataError leaves the store unchanged.
  bool Apply(ByteSpan packet);
  // Drops a target that has left the world.
  void Observe(const WorldState& world);

  const std::optional<ServerAttack>& LastAttack() const { return lastAttack; }
  std::int64_t AttackRevision() const { return attackRevision; }
  // Identifies this store. Revisions of two stores can be compared only when their identities are equal.
  const std::shared_ptr<const void>& Identity() const { return identity; }

  bool operator==(const CombatStore&) const = default;

  ConfirmedTarget target;
  SkillEvents skills;

 private:
  std::optional<ServerAttack> lastAttack;
  std::int64_t attackRevision = 0;
  std::shared_ptr<const void> identity = std::make_shared<char>();
};

}  // namespace orvessa
