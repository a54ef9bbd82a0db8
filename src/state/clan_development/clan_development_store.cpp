/*
 * Decodes the clan development packets and keeps the latest state they describe. Apply picks its
 * packets by opcode and lets Read work on a copy of the records, which replaces the old ones only
 * when the whole packet has been read. Most parts are replaced outright, while missions and timed
 * skills are merged by id. The revision grows with each applied packet and each reset, so a reader
 * can compare numbers instead of records.
 */
#include "state/clan_development/clan_development_store.h"

#include <algorithm>

#include "runtime/numbers.h"
#include "runtime/text.h"
#include "state/inventory/inventory_item.h"
#include "state/kept_entries.h"

namespace orvessa {
namespace {

using Store = ClanDevelopmentStore;
using Opcode = ClanDevelopmentOpcode;

// Apply consults this list before Read, so it has to match the cases there. A case that is missing
// here is never reached.
constexpr int Opcodes[] = {
    Opcode::ContributionRank, Opcode::ContributionInfo, Opcode::Info,          Opcode::Missions,  Opcode::MissionCount,
    Opcode::Masteries,        Opcode::SkillInfo,        Opcode::SkillActivate, Opcode::Items,     Opcode::Announce,
    Opcode::ItemBuy,          Opcode::V3Info,           Opcode::Enemies,       Opcode::RankingMy, Opcode::RankingList};
// The sum is 1 + 8 + 12 + 4 = 25 bytes at the end of each product. A wrong size would shift every
// product after the first.
constexpr int ReservedProductBytes = 1 + 8 + 3 * 4 + 2 * 2;

// Ends the packet itself, so the rows must be its last part. A count of 0 gives an empty list,
// which differs from the empty optional of a list that never came.
template <class F>
auto ReadRows(WireReader& reader, int count, F read) {
  std::vector<decltype(read())> rows;
  for (; count > 0; --count) rows.push_back(read());
  reader.End();
  return rows;
}

ClanShopProduct ReadProduct(WireReader& reader) {
  const InventoryItem item = InventoryItem::Read(reader, /*product=*/true);
  ClanShopProduct product{.itemId = item.itemId, .count = item.count, .status = reader.C()};
  product.ostra = reader.Q();
  product.fame = reader.D();
  product.level = reader.C();
  reader.Skip(ReservedProductBytes);
  Demand(product.ostra >= 0 && product.fame >= 0, "Invalid clan shop price");
  return product;
}

ClanContributor ReadContributor(WireReader& reader) {
  ClanContributor row{.rank = reader.D()};
  row.name = TrimEnd(reader.S(Store::MaximumName));
  // Read only to step over the field; without it `current` would take the wrong value.
  reader.D();
  row.current = reader.D();
  row.total = reader.D();
  return row;
}

ClanEnemy ReadEnemy(WireReader& reader) {
  ClanEnemy enemy{.rank = reader.D(), .clanId = reader.D()};
  enemy.name = reader.SS(Store::MaximumName);
  enemy.leader = reader.SS(Store::MaximumName);
  reader.D();
  return enemy;
}

ClanRankingRow ReadRankingRow(WireReader& reader) {
  ClanRankingRow row{.rank = reader.D()};
  reader.D();
  row.name = reader.SS(Store::MaximumName);
  row.level = reader.D();
  row.leader = reader.SS(Store::MaximumName);
  reader.D();
  row.members = reader.D();
  row.points = reader.D();
  return row;
}

ClanNotice ReadNotice(WireReader& reader) {
  ClanNotice notice{.text = reader.SS(Store::MaximumText)};
  notice.enabled = reader.C() != 0;
  reader.End();
  return notice;
}

ClanContribution ReadContribution(WireReader& reader) {
  ClanContribution own{.current = reader.D(), .total = reader.D(), .required = reader.D()};
  reader.Skip(8);
  own.reward = reader.D();
  reader.End();
  return own;
}

// Starts from an empty map, so a mastery that the packet leaves out falls back to Locked in
// StateOf. An id that comes twice keeps its last state.
ClanMasteries ReadMasteries(WireReader& reader) {
  ClanMasteries masteries{.used = reader.D(), .total = reader.D()};
  for (int left = reader.Count(Store::MaximumRows); left > 0; --left) {
    const std::int32_t id = reader.D();
    reader.D();
    masteries.states[id] = reader.C();
  }
  reader.End();
  return masteries;
}

// Missions that the packet leaves out keep their progress.
void MergeMissions(WireReader& reader, std::map<std::int32_t, ClanMissionProgress>& missions) {
  for (int left = reader.Count(Store::MaximumRows); left > 0; --left) {
    const std::int32_t id = reader.D(), progress = reader.D();
    // The count limits one packet, but this map grows over many. The check has to come before
    // operator[], which would insert the id.
    RequireRoom(missions, id);
    missions[id] = {progress, reader.C()};
  }
  reader.End();
}

// Cases whose helper has already ended the reader return; the others break and reach the End at
// the bottom. A new case must take exactly one of these ways.
void Read(ByteSpan packet, double now, ClanDevelopmentRecords& records) {
  WireReader reader = BodyOf(packet);
  switch (PacketKey(packet)) {
    case Opcode::ContributionRank: {
      reader.C();
      const int count = reader.Count(Store::MaximumRows);
      records.contributors = ReadRows(reader, count, [&] { return ReadContributor(reader); });
      return;
    }
    case Opcode::ContributionInfo: records.contribution = ReadContribution(reader); return;
    case Opcode::Info:
      reader.D();
      records.info = ClanLevelInfo{reader.D(), reader.D(), reader.D()};
      break;
    case Opcode::Missions: {
      auto missions = records.missions.value_or(std::map<std::int32_t, ClanMissionProgress>());
      MergeMissions(reader, missions);
      records.missions = std::move(missions);
      return;
    }
    case Opcode::MissionCount: records.missionCount = ClanMissionCount{reader.D(), reader.D()}; break;
    case Opcode::Masteries: records.masteries = ReadMasteries(reader); return;
    case Opcode::SkillInfo: {
      const std::int32_t skill = reader.D();
      reader.D();
      // Negative times become 0. The arrival time is stored with them, so that RemainingAt can
      // count down without further packets.
      const std::int32_t seconds = std::max(0, reader.D());
      RequireRoom(records.timedSkills, skill);
      records.timedSkills[skill] = {reader.C(), seconds, now};
      break;
    }
    // Nothing is kept from this answer, yet it counts as applied and raises the revision.
    case Opcode::SkillActivate: reader.C(); break;
    case Opcode::Items: {
      const int count = reader.H();
      records.shop = ReadRows(reader, count, [&] { return ReadProduct(reader); });
      return;
    }
    case Opcode::Announce: records.notice = ReadNotice(reader); return;
    case Opcode::ItemBuy: records.lastBuyResult = reader.D(); break;
    case Opcode::V3Info: {
      // The points come before the rank on the wire, while ClanStanding declares the rank first,
      // so they are read into a local. In RankingMy the rank comes first.
      const std::int32_t points = reader.D();
      records.standing = ClanStanding{.rank = reader.D(), .points = points};
      records.notice = ReadNotice(reader);
      return;
    }
    case Opcode::Enemies: {
      const int count = reader.Count(Store::MaximumRows);
      records.enemies = ReadRows(reader, count, [&] { return ReadEnemy(reader); });
      return;
    }
    case Opcode::RankingMy: {
      const std::int32_t rank = reader.D();
      reader.D();
      records.ranked = ClanStanding{rank, reader.D()};
      break;
    }
    case Opcode::RankingList: {
      reader.C();
      reader.D();
      const int count = reader.Count(Store::MaximumRows);
      records.ranking = ReadRows(reader, count, [&] { return ReadRankingRow(reader); });
      return;
    }
  }
  reader.End();
}

}  // namespace

// With 60 seconds received at 100, the time 130.5 leaves 29.5, which is cut to 29. Once the time
// is over the result stays 0. `now` must come from the same clock as the one given to Apply.
std::int32_t ClanTimedSkillState::RemainingAt(double now) const {
  return seconds < 1 ? 0 : std::max(0, TruncateTo<std::int32_t>(receivedAt + seconds - now));
}

bool ClanDevelopmentStore::Apply(ByteSpan packet, double now) {
  if (!std::ranges::count(Opcodes, PacketKey(packet))) return false;
  ClanDevelopmentRecords next = records;
  Read(packet, now, next);
  records = std::move(next);
  // Also raised when the packet repeats what is already known.
  ++revision;
  return true;
}

void ClanDevelopmentStore::Reset() {
  records = {};
  // Counts on instead of returning to 0, so that a reader holding an older revision notices the
  // reset.
  ++revision;
}

// Also null while the shop list has not come. The pointer leads into the records, so it is valid
// only until the next applied packet or Reset.
const ClanShopProduct* ClanDevelopmentStore::FindProduct(std::int32_t itemId) const {
  if (!records.shop) return nullptr;
  const auto found = std::ranges::find(*records.shop, itemId, &ClanShopProduct::itemId);
  return found == records.shop->end() ? nullptr : &*found;
}

}  // namespace orvessa
