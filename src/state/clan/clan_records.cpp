/*
 * Reads clan records from packets, rejecting values out of range, and derives changed copies of a
 * Clan. The reading functions consume the fields strictly in wire order, so even a reserved field
 * has to be read. The With functions leave the original untouched, and the copy shares its member
 * list unless WithMembers replaces it.
 */
#include "state/clan/clan_records.h"

#include <algorithm>

#include "runtime/text.h"
#include "state/packet_checks.h"

namespace orvessa {

bool SocialFlag(std::int32_t value) { return CheckedFlag(value, "Invalid social flag"); }

ClanMember ClanMember::Read(WireReader& reader) {
  // Fills the members by position, so their declaration order in the struct has to match the wire.
  ClanMember member{reader.S(SocialTextLimit), reader.D(), reader.D(), reader.D(), reader.D(), reader.D()};
  Demand(!IsBlank(member.name) && member.objectId >= 0 && Between(member.level, 0, MaximumLevel),
         "Invalid clan member");
  return member;
}

void ClanMember::ReadFlags(WireReader& reader) {
  sponsored = SocialFlag(reader.D());
  online = SocialFlag(reader.C());
}

void ClanOverview::ReadReserved(WireReader& reader) { Demand(reader.D() == 0, "Unsupported pledge reserved field"); }

ClanOverview ClanOverview::Read(WireReader& reader, std::int32_t id, std::int32_t serverId) {
  ClanOverview clan{.id = id, .serverId = serverId, .crestId = reader.D(), .level = reader.D(), .castleId = reader.D()};
  ReadReserved(reader);
  clan.clanHallId = reader.D();
  ReadReserved(reader);
  clan.rank = reader.D();
  clan.reputation = reader.D();
  ReadReserved(reader);
  ReadReserved(reader);
  clan.allyId = reader.D();
  clan.allyName = reader.S(SocialTextLimit);
  clan.allyCrestId = reader.D();
  clan.atWar = SocialFlag(reader.D());
  ReadReserved(reader);
  // The minimum checks six numbers at once; rank and reputation may be negative.
  Demand(id >= 1 && Between(clan.level, 0, MaximumLevel) &&
             std::min({serverId, clan.crestId, clan.castleId, clan.clanHallId, clan.allyId, clan.allyCrestId}) >= 0,
         "Invalid clan overview");
  return clan;
}

PledgeInfo::PledgeInfo(std::int32_t serverId, std::int32_t id, std::string name, std::string allyName)
    : serverId(serverId), id(id), name(std::move(name)), allyName(std::move(allyName)) {
  // Needs `this->`, because the parameter of the same name has been moved from.
  Demand(serverId >= 0 && id >= 1 && !IsBlank(this->name), "Invalid pledge lookup identity");
}

Clan Clan::WithMembers(std::vector<ClanMember> next) const {
  Clan unit = *this;
  unit.members = std::make_shared<const std::vector<ClanMember>>(std::move(next));
  return unit;
}

Clan Clan::WithOverview(const std::optional<ClanOverview>& next) const {
  Clan unit = *this;
  unit.overview = next;
  // Without an overview the former level, reputation and alliance stay.
  if (!next) return unit;
  unit.level = next->level;
  unit.reputation = next->reputation;
  unit.allyId = next->allyId;
  unit.allyName = next->allyName;
  return unit;
}

Clan Clan::WithIdentity(const PledgeInfo& identity, const std::optional<ClanOverview>& next) const {
  Clan unit = WithOverview(next);
  if (type == MainUnit) unit.name = identity.name;
  // Comes last, so the looked-up alliance name replaces the one from the overview.
  unit.allyName = identity.allyName;
  return unit;
}

}  // namespace orvessa
