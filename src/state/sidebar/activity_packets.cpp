// Daily missions, random craft and subjugation.
#include <algorithm>
#include <set>

#include "state/sidebar/sidebar_fields.h"
#include "state/sidebar/sidebar_store.h"

namespace orvessa {
namespace {

using namespace sidebar;

// A craft result of 15 bytes counts its own size field: 2 for the size, 4 for the item, 8 for the
// count and 1 for the enchant value. UnusedCounts is ten four-byte counts, 40 bytes, that are
// skipped.
constexpr int MissionListKind = 23, MaximumMissions = 5000, MaximumZones = 256, MaximumRows = 1000, MaximumName = 64,
              MadeRecordSize = 15, UnusedCounts = 10 * 4;

// The status byte is cast without a check here; ReadMissions checks its range once the list is
// complete.
SidebarMission ReadMission(WireReader& reader) {
  SidebarMission mission{.id = Positive(reader.H()), .status = MissionStatus(reader.C()), .counter = Flag(reader)};
  mission.progress = Nonnegative(reader.D());
  mission.required = Nonnegative(reader.D());
  return mission;
}

SidebarCraftSlot ReadCraftSlot(WireReader& reader) {
  // A braced list is evaluated from left to right, so the order of these calls is the order of the
  // packet's fields. The same expressions as arguments of an ordinary function call would have no
  // fixed order.
  return {Flag(reader), Nonnegative(reader.D()), Nonnegative(reader.D()), Nonnegative(reader.Q())};
}

SidebarPurge ReadPurge(WireReader& reader) {
  return {Positive(reader.D()), Nonnegative(reader.D()), Nonnegative(reader.D()), Nonnegative(reader.D())};
}

SidebarPurgeRank ReadPurgeRank(WireReader& reader) {
  return {reader.S(MaximumName), Nonnegative(reader.D()), Nonnegative(reader.D())};
}

SidebarReward ReadDrawn(WireReader& reader) {
  SidebarReward reward{.itemId = Positive(reader.D())};
  // The count is a 32-bit field in this packet, whereas the craft result carries a 64-bit one.
  reward.count = Nonnegative(reader.D());
  return reward;
}

}  // namespace

// Returns false for an opcode of another group, before the revision changes. The same convention
// holds for ReadCraft and ReadSubjugation.
bool SidebarStore::ReadActivities(int opcode, WireReader& reader) {
  if (opcode == SidebarOpcode::Missions) {
    ReadMissions(reader);
  } else if (opcode == SidebarOpcode::ClaimableMissions) {
    reader.Skip(4);
    const std::int32_t count = Nonnegative(reader.D());
    reader.Skip(UnusedCounts);
    reader.End();
    // Overwrites the number that ReadMissions derives from the full list, so whichever packet came
    // last decides.
    claimableMissions = count;
  } else {
    return false;
  }
  ++missionRevision;
  return true;
}

// Reads the whole packet into locals and checks it before the first member is assigned, so the
// list, the timers and the class change together.
void SidebarStore::ReadMissions(WireReader& reader) {
  const std::int32_t day = Nonnegative(reader.D()), week = Nonnegative(reader.D()), month = Nonnegative(reader.D());
  Demand(reader.C() == MissionListKind, "Unsupported mission list");
  const std::int32_t classId = reader.D(), number = reader.D();
  std::vector<SidebarMission> next = ReadList(reader, MaximumMissions, ReadMission);
  reader.End();
  std::set<std::int32_t> ids;
  // The reader accepted any status byte and any positive id, so the range of the status and the
  // uniqueness of the ids are checked here.
  for (const SidebarMission& mission : next)
    Demand(Between(int(mission.status), int(MissionStatus::Ready), int(MissionStatus::Received)) &&
               ids.insert(mission.id).second,
           "Invalid mission snapshot");
  missions = std::move(next);
  missionsReceived = true;
  missionDaySeconds = day;
  missionWeekSeconds = week;
  missionMonthSeconds = month;
  missionClass = classId;
  missionDay = number;
  // Counted from the new list, so it must follow the move: statuses Ready, Received, Ready give 2.
  claimableMissions = int(std::ranges::count(missions, MissionStatus::Ready, &SidebarMission::status));
}

bool SidebarStore::ReadCraft(int opcode, WireReader& reader) {
  switch (opcode) {
    case SidebarOpcode::CraftInfo: {
      const std::int32_t charges = Nonnegative(reader.D()), points = Nonnegative(reader.D());
      const bool bonus = Flag(reader);
      reader.End();
      craftCharges = charges;
      craftPoints = points;
      craftBonus = bonus;
      craftInfoReceived = true;
      break;
    }
    case SidebarOpcode::CraftSlots: {
      std::vector<SidebarCraftSlot> slots = ReadList(reader, CraftSlotCount, ReadCraftSlot);
      // The maximum passed to ReadList does not exclude a shorter list, so the exact size is
      // demanded here.
      Demand(slots.size() == CraftSlotCount, "Five craft slots required");
      reader.End();
      craftSlots = std::move(slots);
      craftSlotsReceived = true;
      break;
    }
    case SidebarOpcode::CraftExtracted:
    case SidebarOpcode::CraftLocked:
    case SidebarOpcode::CraftRefreshed: {
      // In these answers a zero byte means success, the opposite of a flag.
      const bool success = reader.C() == 0;
      reader.End();
      Answered(success);
      break;
    }
    case SidebarOpcode::CraftMade: {
      const bool success = reader.C() == 0;
      // The record has a fixed layout, so any other size is refused before its fields are read.
      Demand(reader.H() == MadeRecordSize, "Invalid craft result record");
      SidebarReward made{.itemId = Nonnegative(reader.D())};
      made.count = Nonnegative(reader.Q());
      made.enchant = reader.C();
      reader.End();
      // The record is present in a failed answer too; it is read to reach the end of the packet
      // and then dropped.
      success ? Answered(true, {made}) : Answered(false);
      break;
    }
    default: return false;
  }
  ++craftRevision;
  return true;
}

bool SidebarStore::ReadSubjugation(int opcode, WireReader& reader) {
  switch (opcode) {
    case SidebarOpcode::ActivePurge: {
      // This packet carries three of the fields that ReadPurge reads, and an id of 0 is accepted
      // here, unlike in the list.
      const SidebarPurge active{Nonnegative(reader.D()), Nonnegative(reader.D()), Nonnegative(reader.D())};
      reader.Skip(4);
      reader.End();
      activePurge = active;
      // Keeps the zone's row in step with the active zone. The row's remaining field keeps its
      // value, and a zone that is not listed adds no row.
      if (const auto zone = std::ranges::find(purges, active.id, &SidebarPurge::id); zone != purges.end()) {
        zone->points = active.points;
        zone->keys = active.keys;
      }
      // The reward view holds its own copy of the keys. If it shows zone 3 with 5 keys and zone 3
      // becomes active with 4, it must show 4 as well.
      if (active.id == purgeRewardCategory) purgeRewardKeys = active.keys;
      break;
    }
    case SidebarOpcode::Purges: {
      std::vector<SidebarPurge> zones = ReadList(reader, MaximumZones, ReadPurge);
      reader.End();
      std::set<std::int32_t> ids;
      // ActivePurge updates the first row with a matching id, so a second row with that id would
      // go stale.
      for (const SidebarPurge& zone : zones) Demand(ids.insert(zone.id).second, "Duplicate purge");
      purges = std::move(zones);
      purgesReceived = true;
      break;
    }
    case SidebarOpcode::PurgeRanks: {
      std::vector<SidebarPurgeRank> ranks = ReadList(reader, MaximumRows, ReadPurgeRank);
      // The zone and the player's own result follow the rows, so the list has to be read first.
      const std::int32_t zone = reader.D(), points = reader.D(), rank = reader.D();
      reader.End();
      purgeRanks = std::move(ranks);
      purgeRankCategory = zone;
      purgePersonalPoints = points;
      purgePersonalRank = rank;
      break;
    }
    case SidebarOpcode::PurgeRewards: {
      const std::int32_t zone = Positive(reader.D()), keys = Nonnegative(reader.D());
      std::vector<std::int32_t> chances =
          ReadList(reader, MaximumRows, [](WireReader& r) { return Nonnegative(r.D()); });
      reader.End();
      purgeRewardCategory = zone;
      purgeRewardKeys = keys;
      purgeChances = std::move(chances);
      break;
    }
    case SidebarOpcode::PurgeDrawn: {
      std::vector<SidebarReward> drawn = ReadList(reader, MaximumRows, ReadDrawn);
      reader.End();
      // Taken before the list is moved away. An empty draw is the sign of failure, as the packet
      // has no result field.
      const bool success = !drawn.empty();
      Answered(success, std::move(drawn));
      break;
    }
    default: return false;
  }
  ++purgeRevision;
  return true;
}

}  // namespace orvessa
