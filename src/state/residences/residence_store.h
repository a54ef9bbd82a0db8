#pragma once

#include <map>
#include <optional>
#include <string>
#include <vector>

#include "measure/base.h"
#include "protocol/wire_reader.h"
#include "state/opcodes.h"

namespace orvessa {

struct ResidenceOpcode {
  enum : int {
    SiegeInfo = 0xC9,
    AttackerList = 0xCA,
    DefenderList = 0xCB,
    Castles = Extended(0x0014),
    Fortresses = Extended(0x0015),
    Halls = Extended(0x0016),
  };
};

// A castle. Times are Unix seconds, and below 1 when they are not set.
struct ResidenceCastleInfo {
  std::int32_t id = 0, taxPercent = 0, siegeDate = 0;
  std::string ownerClan;  // empty: none
  bool inProgress = false;

  bool operator==(const ResidenceCastleInfo&) const = default;
};

struct ResidenceHallInfo {
  enum Type : std::int32_t { Auction, Siege, Other };

  std::int32_t id = 0, type = Auction;
  std::string ownerClan, ownerLeader;

  bool operator==(const ResidenceHallInfo&) const = default;
};

struct SiegeClanEntry {
  enum Kind : std::int32_t { OtherKind, OwnerKind, PendingKind, ApprovedKind };

  std::int32_t clanId = 0, crestId = 0;
  std::int32_t kind = OtherKind;  // kind of a defender
  std::int32_t allyId = 0, allyCrestId = 0;
  std::string name, leader, allyName;

  bool operator==(const SiegeClanEntry&) const = default;
};
using SiegeClanList = std::vector<SiegeClanEntry>;

struct SiegeInfoSnapshot {
  std::int32_t residenceId = 0, ownerClanId = 0, allyId = 0;
  bool ownerLeader = false;  // the player leads the clan that owns the residence
  std::string ownerClan, ownerLeaderName, allyName;
  std::int32_t siegeDate = 0;
  std::vector<std::int32_t> timeChoices;  // the times from which the owner may choose

  bool operator==(const SiegeInfoSnapshot&) const = default;
};

// The castles, fortresses and halls of the game world, and the clans that are to fight for them.
class ResidenceStore {
 public:
  static constexpr int MaximumResidences = 256, MaximumClans = 500, MaximumTimeChoices = 48, MaximumName = 128;

  // Returns whether the packet was meant for this store. A DataError leaves the store unchanged.
  bool Apply(ByteSpan packet);
  void Reset();

  // All of these are empty, or null, until their data have arrived.
  const std::optional<std::vector<ResidenceCastleInfo>>& Castles() const { return castles; }
  const std::optional<std::vector<ResidenceHallInfo>>& Halls() const { return halls; }
  const std::optional<int>& FortressCount() const { return fortressCount; }
  const std::optional<SiegeInfoSnapshot>& Info() const { return info; }  // the latest, of any residence
  const SiegeClanList* Attackers(std::int32_t residenceId) const;
  const SiegeClanList* Defenders(std::int32_t residenceId) const;
  const ResidenceCastleInfo* FindCastle(std::int32_t id) const;
  const ResidenceHallInfo* FindHall(std::int32_t id) const;
  // The residence of the latest list of clans; 0 without one.
  std::int32_t LastListResidence() const { return lastListResidence; }
  std::int64_t Revision() const { return revision; }

  bool operator==(const ResidenceStore&) const = default;

 private:
  void ApplyClans(WireReader& reader, bool defending);

  std::map<std::int32_t, SiegeClanList> attackers, defenders;
  std::optional<std::vector<ResidenceCastleInfo>> castles;
  std::optional<std::vector<ResidenceHallInfo>> halls;
  std::optional<int> fortressCount;
  std::optional<SiegeInfoSnapshot> info;
  std::int32_t lastListResidence = 0;
  std::int64_t revision = 0;
};

}  // namespace orvessa
