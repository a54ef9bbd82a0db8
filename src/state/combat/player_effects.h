#pragma once

#include <cstdint>
#include <functional>
#include <map>
#include <optional>
#include <vector>

#include "measure/base.h"
#include "runtime/bytes.h"
#include "runtime/clock.h"
#include "runtime/collections.h"

namespace orvessa {

// A buff, a debuff or a penalty.
struct PlayerEffect {
  static constexpr std::int32_t Unlimited = -1;
  // In packets the duration has 16 bits, with these two special values.
  static constexpr int UnlimitedCode = 0xFFFF, ExtendedCode = 0x7FFF;

  std::int32_t skillId = 0;
  std::uint16_t level = 0, subLevel = 0;
  std::int32_t abnormalType = 0;
  std::int32_t durationSeconds = 0;
  double receivedAt = 0;  // start of the duration
  bool isCondition = false;

  static PlayerEffect Condition(std::int32_t skillId, std::uint16_t level);
  // Rounded up; Unlimited for an effect without an end.
  std::int32_t RemainingSeconds(double now) const;

  bool operator==(const PlayerEffect&) const = default;
};

using EffectList = std::vector<PlayerEffect>;

// The effects on the own character. A list that only repeats the server's countdown is not published again.
class PlayerEffectsStore {
 public:
  explicit PlayerEffectsStore(Clock& clock = Clock::System()) : clock(&clock) {}

  // Current time of the clock that RemainingSeconds expects.
  double Now() const { return clock->Now(); }
  // `ageSeconds`: how long the packet has waited.
  bool Apply(ByteSpan packet, double ageSeconds) { return ApplyAt(packet, Now(), ageSeconds); }
  bool ApplyAt(ByteSpan packet, double now, double ageSeconds);
  void Reset();

  // The short buff comes first.
  const Snapshot<EffectList>& Effects() const { return effects; }
  std::int64_t Revision() const { return revision; }

  bool operator==(const PlayerEffectsStore&) const = default;

 private:
  void ApplyList(ByteSpan packet, double receivedAt);
  void ApplyShortBuff(ByteSpan packet, double receivedAt);
  void Publish();

  Clock* clock;
  EffectList listed;
  std::optional<PlayerEffect> shortBuff;
  Snapshot<EffectList> effects = std::make_shared<const EffectList>();
  std::int64_t revision = 0;
};

// The effects on the members of the party.
class PartyEffectsStore {
 public:
  static constexpr std::size_t MaximumMembers = 64;

  struct Member {
    std::int32_t objectId = 0;
    std::int32_t kind = 0;  // the server's value
    Snapshot<EffectList> effects = std::make_shared<const EffectList>();
    std::int64_t revision = 0;

    bool operator==(const Member&) const = default;
  };

  explicit PartyEffectsStore(Clock& clock = Clock::System()) : clock(&clock) {}

  bool Apply(ByteSpan packet, double ageSeconds) { return ApplyAt(packet, clock->Now(), ageSeconds); }
  bool ApplyAt(ByteSpan packet, double now, double ageSeconds);
  // Keeps only the members whose object id `keep` accepts.
  void Retain(const std::function<bool(std::int32_t)>& keep);
  void Reset();

  // Returns null for a member whose effects are unknown.
  const Member* TryGet(std::int32_t objectId) const;
  std::int64_t Revision() const { return revision; }

  bool operator==(const PartyEffectsStore&) const = default;

 private:
  Clock* clock;
  std::map<std::int32_t, Member> members;
  std::int64_t revision = 0;
};

// The penalties of the own character.
class PlayerConditionsStore {
 public:
  static constexpr std::int32_t GradePenaltySkill = 4267, WeightPenaltySkill = 4270;

  bool Apply(ByteSpan packet);
  void Reset();
  // Adds the penalties to `target` as effects without an end.
  void AppendPenalties(EffectList& target) const;

  int WeightPenalty() const { return values.weight; }  // 0 to 4
  bool WeaponGradePenalty() const { return values.weaponGrade; }
  int ArmorGradePenalty() const { return values.armorGrade; }  // 0 to 4
  bool ChatBlocked() const { return values.chatBlocked; }
  std::int64_t Revision() const { return revision; }

  bool operator==(const PlayerConditionsStore&) const = default;

 private:
  struct Values {
    int weight = 0, armorGrade = 0;
    bool weaponGrade = false, chatBlocked = false;

    bool operator==(const Values&) const = default;
  };

  Values values;
  std::int64_t revision = 0;
};

struct PlayerEffectRequests {
  static Bytes Dispel(std::int32_t objectId, std::int32_t skillId, std::int32_t level, std::int32_t subLevel);
};

}  // namespace orvessa
