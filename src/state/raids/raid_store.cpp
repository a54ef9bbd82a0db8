/*
 * Turns the server's raid and hunting-zone packets into the state behind RaidStore's getters.
 * Apply picks a handler by opcode; the handler reads the packet into locals, calls End and checks
 * the values before it assigns a member, so a packet that throws halfway changes nothing. Each
 * handler then raises the revision of its own group of data, even if the values are the same as
 * before. ActiveRemaining must be given the same clock as Apply.
 */
#include "state/raids/raid_store.h"

#include <algorithm>

#include "state/packet_checks.h"
#include "state/raids/raid_requests.h"

namespace orvessa {
namespace {

// The record ends in unused fields, whose length differs by one byte between servers.
constexpr int ShortZoneBytes = 62, LongZoneBytes = 63;
constexpr int EmptyRecordBytes = 12;  // sent by some servers instead of no records

// Takes a reader over a single record and does not call End, so the tail may have either length.
TimedHuntingZone ReadZone(WireReader reader) {
  TimedHuntingZone zone;
  zone.hasFee = reader.D() != 0;
  zone.entryItemId = reader.D();
  zone.entryFee = reader.Q();
  zone.daily = reader.D() != 0;
  zone.zoneId = reader.D();
  zone.minLevel = reader.D();
  zone.maxLevel = reader.D();
  zone.initialSeconds = reader.D();
  zone.remainingSeconds = reader.D();
  zone.maxAddedSeconds = reader.D();
  reader.Skip(8);
  zone.canEnterNow = reader.C() != 0;
  return zone;
}

}  // namespace

Bytes RaidRequests::SpawnInfo(std::span<const std::int32_t> ids) {
  if (ids.size() > MaximumBosses) throw ArgumentError("Invalid raid boss list", "ids");
  WireWriter request = BeginRequest(RaidRequest::SpawnInfo);
  request.D(std::int32_t(ids.size()));
  for (const std::int32_t id : ids) request.D(id);
  return request.Bytes();
}

bool RaidStore::Apply(ByteSpan packet, double now) {
  const int key = PacketKey(packet);
  // The opcodes in RaidOpcode are all Extended ones, so a smaller key cannot belong to this store.
  if (key < Extended(0)) return false;
  WireReader reader = BodyOf(packet);
  switch (key) {
    case RaidOpcode::BossRecord: ApplyRecords(reader); return true;
    case RaidOpcode::SpawnInfo: ApplySpawns(reader); return true;
    case RaidOpcode::ZoneList: ApplyZones(reader); return true;
    case RaidOpcode::ZoneEnter: ApplyEntry(reader, now); return true;
    case RaidOpcode::ZoneExit: ApplyExit(reader); return true;
    default: return false;
  }
}

void RaidStore::ApplyRecords(WireReader& reader) {
  const std::int32_t place = reader.D(), points = reader.D();
  std::vector<RaidBossRecord> next(reader.Count(MaximumRecords));
  for (RaidBossRecord& record : next) {
    // Braces evaluate from left to right, so the reads keep the wire order. A row has a third
    // number, read below only to reach the next row.
    record = {reader.D(), reader.D()};
    reader.D();
  }
  // A count of 0 may still be followed by one blank row of three numbers, 12 bytes. It has to be
  // skipped before End checks for leftovers.
  if (next.empty() && reader.Remaining() == EmptyRecordBytes) reader.Skip(EmptyRecordBytes);
  reader.End();
  records = std::move(next);
  ranking = place;
  totalPoints = points;
  recordsReceived = true;
  ++recordRevision;
}

void RaidStore::ApplySpawns(WireReader& reader) {
  reader.D();
  std::vector<RaidBossSpawn> next(reader.Count(RaidRequests::MaximumBosses));
  for (RaidBossSpawn& spawn : next) {
    // A negative time becomes 0, which already stands for an unknown time.
    spawn = {reader.D(), reader.D(), std::max(0, reader.D())};
    Demand(Between(spawn.state, RaidBossSpawn::Dead, RaidBossSpawn::Fighting), "Invalid raid boss state");
  }
  reader.End();
  spawns = std::move(next);
  ++spawnRevision;
}

void RaidStore::ApplyZones(WireReader& reader) {
  const int count = reader.Count(MaximumZones);
  // The record size follows from the bytes left: three zones take 189 bytes in the long form and
  // 186 in the short one. With no zones both products are 0 and the choice has no effect.
  const int size = reader.Remaining() == LongZoneBytes * count ? LongZoneBytes : ShortZoneBytes;
  std::vector<TimedHuntingZone> next;
  for (int i = 0; i < count; ++i) {
    const TimedHuntingZone& zone = next.emplace_back(ReadZone(WireReader(reader.View(size))));
    Demand(zone.initialSeconds >= 0 && zone.remainingSeconds >= 0 && zone.entryFee >= 0, "Invalid hunting zone");
  }
  reader.End();
  zones = std::move(next);
  zonesReceived = true;
  ++zoneRevision;
}

void RaidStore::ApplyEntry(WireReader& reader, double now) {
  reader.C();
  const std::int32_t zone = reader.D();
  reader.D();
  const std::int32_t seconds = reader.D();
  reader.End();
  Demand(zone >= 1 && seconds >= 0, "Invalid hunting zone entry");
  activeZoneId = zone;
  // Takes off the most that rounding up can have added, so the countdown does not promise too
  // much: 600 becomes 541. Below 59 it becomes 0, yet the zone stays active.
  activeSeconds = std::max(0, seconds - EnterRoundingSeconds);
  activeSince = now;
  ++activeRevision;
}

void RaidStore::ApplyExit(WireReader& reader) {
  const std::int32_t zone = reader.D();
  reader.End();
  // An exit from some other zone leaves the current entry alone, though the revision still rises.
  if (zone == activeZoneId) activeZoneId = activeSeconds = 0;
  ++activeRevision;
}

int RaidStore::ActiveRemaining(double now) const {
  if (activeZoneId == 0) return 0;
  // A clock behind activeSince counts as no time passed, and a late one stops at 0 seconds left.
  // Fractions are dropped: 541 seconds after 10.9 elapsed give 531.
  const double elapsed = std::clamp(now - activeSince, 0.0, double(activeSeconds));
  return activeSeconds - int(elapsed);
}

void RaidStore::Reset() {
  // The revisions go on from their old values instead of returning to 0, so a reader that
  // remembers one sees that the data has changed.
  const RaidStore before = std::move(*this);
  *this = {};
  spawnRevision = before.spawnRevision + 1;
  recordRevision = before.recordRevision + 1;
  zoneRevision = before.zoneRevision + 1;
  activeRevision = before.activeRevision + 1;
}

}  // namespace orvessa
