/*
 * Builds the packets that ask for raid boss data and hunting zones, or that enter and leave a
 * zone. The builders only return bytes and keep no state; RaidStore parses the answers, whose
 * opcodes are numbered separately in RaidOpcode.
 */
#pragma once

#include <span>

#include "state/requests.h"

namespace orvessa {

struct RaidRequest {
  enum : int {
    BossRecord = Extended(0x03D),
    SpawnInfo = Extended(0x129),
    ZoneList = Extended(0x17F),
    ZoneEnter = Extended(0x180),
    ZoneLeave = Extended(0x181),
  };
};

struct RaidRequests {
  // RaidStore::ApplySpawns uses the same limit for the rows it accepts.
  static constexpr int MaximumBosses = 1024;

  // Throws ArgumentError for more ids than the server reads.
  static Bytes SpawnInfo(std::span<const std::int32_t> ids);
  static Bytes BossRecord() { return BeginRequest(RaidRequest::BossRecord).D(0).Bytes(); }
  static Bytes ZoneList() { return BeginRequest(RaidRequest::ZoneList).Bytes(); }
  static Bytes ZoneEnter(std::int32_t zoneId) { return BeginRequest(RaidRequest::ZoneEnter).D(zoneId).Bytes(); }
  static Bytes ZoneLeave() { return BeginRequest(RaidRequest::ZoneLeave).Bytes(); }
};

}  // namespace orvessa
