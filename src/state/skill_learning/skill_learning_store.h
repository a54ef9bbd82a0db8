#pragma once

#include <map>
#include <set>
#include <vector>

#include "runtime/collections.h"
#include "state/opcodes.h"
#include "state/packet_checks.h"

namespace orvessa {

struct SkillLearningOpcode {
  enum : int {
    List = 0x90,
    Details = 0x91,
    NoSkills = 0x94,
    TypedList = Extended(0x00FB),
    TypedDetails = Extended(0x00FD),
    Result = Extended(0x0343),
  };
};

// The kind of teacher, which decides what a skill costs.
struct AcquireType {
  enum : std::int32_t { Unknown = -1, Skills = 0, Clan = 2, Special = 10 };

  static constexpr bool IsKnown(std::int32_t type) { return type == Skills || type == Clan || type == Special; }
};

// An item that learning uses up.
struct SkillRequirement {
  std::int32_t type = 0, itemId = 0;
  std::int64_t count = 0;
  std::int32_t unknown = 0;

  bool operator==(const SkillRequirement&) const = default;
};
using SkillRequirements = std::vector<SkillRequirement>;

struct SkillOffer {
  bool CanRequestInfo() const { return AcquireType::IsKnown(acquireType); }
  bool Is(std::int32_t id, std::int32_t atLevel) const { return skillId == id && level == atLevel; }
  bool operator==(const SkillOffer&) const = default;

  std::int32_t skillId = 0, level = 0, acquireType = AcquireType::Unknown;
  std::int64_t spCost = 0;  // SP, or the clan's reputation for a clan skill
  std::int32_t minimumLevel = 0;
  bool isNew = false;
  std::int32_t requirementCount = 0;  // a list with a type tells only the number of items
  SkillRequirements requirements;
};

struct SkillDetails {
  bool Is(std::int32_t id, std::int32_t atLevel) const { return skillId == id && level == atLevel; }

  std::int32_t skillId = 0, level = 0, acquireType = AcquireType::Unknown;
  std::int64_t spCost = 0;
  std::int32_t minimumLevel = 0;
  SkillRequirements requirements;
};

struct SkillAcquisitionResult {
  std::int32_t skillId = 0, level = 0;
  bool success = false;
  std::int32_t systemMessageId = 0;
};

// The skills that can be learned, and their terms. New details and results are recognised by their new object.
class SkillAcquisitionStore {
 public:
  static constexpr int MaximumSkills = 2048, MaximumRequirements = 128;
  static constexpr int MaximumKnownSkills = 8 * MaximumSkills;  // number of skills whose price is kept

  // Returns whether the packet was meant for this store. A DataError leaves the store unchanged.
  bool Apply(ByteSpan packet);
  // Announces that the next list without a type is of this one. Throws ArgumentError for an unknown type.
  void ExpectNpcList(std::int32_t acquireType);
  void CancelNpcListExpectation() { expectedNpcType = AcquireType::Unknown; }

  // Marks a request for details that only serves to show a price.
  bool BeginPrefetch(std::int32_t id, std::int32_t level) { return prefetching.insert(Key(id, level)).second; }
  bool IsPrefetching(std::int32_t id, std::int32_t level) const { return prefetching.contains(Key(id, level)); }
  void CancelPrefetch(std::int32_t id, std::int32_t level) { prefetching.erase(Key(id, level)); }
  void CancelAllPrefetch() { prefetching.clear(); }
  // Returns null while the requirements are not known.
  const SkillRequirements* KnownRequirements(std::int32_t id, std::int32_t level) const;

  void Close();
  void Reset();

  bool IsOpen() const { return isOpen; }
  bool LastListTyped() const { return lastListTyped; }
  const std::vector<SkillOffer>& Offers() const { return offers; }
  const SkillOffer* FindOffer(std::int32_t id, std::int32_t level) const;
  const Snapshot<SkillDetails>& Details() const { return details; }
  const Snapshot<SkillAcquisitionResult>& LastResult() const { return lastResult; }
  bool LastWasPrefetch() const { return lastWasPrefetch; }
  std::int64_t Revision() const { return revision; }
  std::int64_t PriceRevision() const { return priceRevision; }

  static constexpr std::int64_t Key(std::int32_t id, std::int32_t level) {
    return std::int64_t(id) << 32 | std::uint32_t(level);
  }

  bool operator==(const SkillAcquisitionStore&) const = default;

 private:
  void ApplyList(WireReader& reader, bool typed);
  void ApplyDetails(WireReader& reader, bool typed);
  void ApplyResult(WireReader& reader);
  void ApplyNoSkills(WireReader& reader);

  bool isOpen = false, lastListTyped = false, lastWasPrefetch = false;
  std::vector<SkillOffer> offers;
  Snapshot<SkillDetails> details;
  Snapshot<SkillAcquisitionResult> lastResult;
  std::int32_t expectedNpcType = AcquireType::Unknown;
  std::map<std::int64_t, SkillRequirements> knownRequirements;
  std::set<std::int64_t> prefetching;
  std::int64_t revision = 0, priceRevision = 0;
};

}  // namespace orvessa
