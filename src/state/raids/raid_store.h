#pragma once

#include <cstdint>
#include <vector>

#include "protocol/wire_reader.h"
#include "state/opcodes.h"

namespace orvessa {

struct RaidOpcode {
  enum : int {
    BossRecord = Extended(0x034),
    SpawnInfo = Extended(0x1BA),
    ZoneList = Extended(0x22A),
    ZoneEnter = Extended(0x22B),
    ZoneExit = Extended(0x22E),
  };
};

struct RaidBossSpawn {
  enum : std::int32_t { Dead, Alive, Fighting };

  std::int32_t npcId = 0, state = Dead;
  std::int32_t deadAt = 0;  // Unix seconds; 0: the server does not say

  bool operator==(const RaidBossSpawn&) const = default;
};

struct RaidBossRecord {
  std::int32_t npcId = 0, points = 0;

  bool operator==(const RaidBossRecord&) const = default;
};

// A hunting ground that each player may use for a limited time a day or a week.
struct TimedHuntingZone {
  std::int32_t zoneId = 0, entryItemId = 0;
  std::int32_t minLevel = 0, maxLevel = 0;
  std::int32_t initialSeconds = 0, remainingSeconds = 0, maxAddedSeconds = 0;
  std::int64_t entryFee = 0;
  bool hasFee = false, daily = false, canEnterNow = false;

  bool operator==(const TimedHuntingZone&) const = default;
};

// The server's latest data on raid bosses and timed hunting zones. Main thread.
class RaidStore {
 public:
  static constexpr int MaximumRecords = 4096, MaximumZones = 256;
  static constexpr int EnterRoundingSeconds = 59;  // the server rounds the time up to whole minutes

  // Returns whether the packet was meant for this store. A DataError leaves the store unchanged.
  bool Apply(ByteSpan packet, double now);
  void Reset();

  const std::vector<RaidBossSpawn>& Spawns() const { return spawns; }
  const std::vector<RaidBossRecord>& Records() const { return records; }
  bool RecordsReceived() const { return recordsReceived; }
  int Ranking() const { return ranking; }
  int TotalPoints() const { return totalPoints; }
  const std::vector<TimedHuntingZone>& Zones() const { return zones; }
  bool ZonesReceived() const { return zonesReceived; }
  std::int32_t ActiveZoneId() const { return activeZoneId; }  // the zone that the player is in; 0: none
  int ActiveRemaining(double now) const;                      // seconds

  std::int64_t SpawnRevision() const { return spawnRevision; }
  std::int64_t RecordRevision() const { return recordRevision; }
  std::int64_t ZoneRevision() const { return zoneRevision; }
  std::int64_t ActiveRevision() const { return activeRevision; }

  bool operator==(const RaidStore&) const = default;

 private:
  void ApplyRecords(WireReader& reader);
  void ApplySpawns(WireReader& reader);
  void ApplyZones(WireReader& reader);
  void ApplyEntry(WireReader& reader, double now);
  void ApplyExit(WireReader& reader);

  std::vector<RaidBossSpawn> spawns;
  std::vector<RaidBossRecord> records;
  std::vector<TimedHuntingZone> zones;
  bool recordsReceived = false, zonesReceived = false;
  std::int32_t ranking = 0, totalPoints = 0, activeZoneId = 0;
  std::int32_t activeSeconds = 0;  // seconds left at `activeSince`
  double activeSince = 0;
  std::int64_t spawnRevision = 0, recordRevision = 0, zoneRevision = 0, activeRevision = 0;
};

}  // namespace orvessa
