/*
 * Keeps the player's own clan as shared immutable snapshots, one per unit type, and rebuilds them
 * as clan packets come in. The Apply methods read a packet to its end and check it before they
 * assign any field. Changed units are collected in a new map that Publish swaps in, so `clan` and
 * `units` move together. Identity and overview also come in packets of their own, so they are kept
 * beside the units and copied into them by RefreshUnits. Identities of other clans go only into
 * the bounded lookup maps.
 */
#include "state/clan/own_clan.h"

#include <algorithm>
#include <set>

#include "runtime/text.h"
#include "state/packet_checks.h"

namespace orvessa {
namespace {

// Names are compared without regard to case, so "Anna" and "ANNA" in one roster reject the packet.
// UpdateMembers relies on this: it looks a member up by name and handles only the first match in a
// unit.
std::vector<ClanMember> ReadMembers(WireReader& reader) {
  std::vector<ClanMember> members;
  std::set<std::string, OrderNoCase> names;
  for (int left = reader.Count(OwnClan::MaximumMembers); left > 0; --left) {
    ClanMember& member = members.emplace_back(ClanMember::Read(reader));
    member.ReadFlags(reader);
    Demand(names.insert(member.name).second, "Repeated clan member");
  }
  return members;
}

Snapshot<Clan> Shared(Clan unit) { return std::make_shared<const Clan>(std::move(unit)); }

}  // namespace

// `clan` has to be reset before Publish, which leaves it alone when the new map has no unit of its
// type. The lookup maps survive, as they are not tied to one clan.
void OwnClan::Join(std::int32_t id) {
  clanId = id;
  membershipKnown = true;
  clan.reset();
  identity.reset();
  overview.reset();
  Publish({});
}

void OwnClan::ApplyRoster(WireReader& reader) {
  SocialFlag(reader.D());
  // Braced initializers run from left to right, so the order of the fields here is the order of
  // the reads.
  Clan unit{.id = reader.D(),
            .serverId = reader.D(),
            .type = reader.D(),
            .name = reader.S(SocialTextLimit),
            .leader = reader.S(SocialTextLimit)};
  Demand(unit.id >= 1 && unit.serverId >= 0, "Invalid clan identity");
  const ClanOverview figures = ClanOverview::Read(reader, unit.id, unit.serverId);
  unit = unit.WithOverview(figures).WithMembers(ReadMembers(reader));
  reader.End();
  std::optional<PledgeInfo> named;
  // Only the main unit's roster names the clan. For other units `named` stays empty, and
  // CaptureRosterOverview falls back to what is already known.
  if (unit.type == Clan::MainUnit) named.emplace(unit.serverId, unit.id, unit.name, unit.allyName);

  const auto isForeign = [&](const Snapshot<Clan>& other) {
    return other->id != unit.id || other->serverId != unit.serverId;
  };
  // Units of another clan are dropped before the count, so the limit applies to this clan alone. A
  // unit of the same type is replaced. All this happens on a copy, and the fields below change
  // only after the last check.
  ClanUnitMap next = *units;
  next.RemoveIf([&](std::int32_t, const Snapshot<Clan>& other) { return isForeign(other); });
  const Snapshot<Clan> fresh = next.Set(unit.type, Shared(unit));
  Demand(next.size() <= MaximumUnits, "Clan unit count exceeds limit");

  clanId = unit.id;
  membershipKnown = true;
  // The main unit always takes over `clan`. Another unit does so only when nothing of this clan is
  // shown yet, so a later sub-unit can't push out the first one.
  if (named || !clan || isForeign(clan)) clan = fresh;
  // This must come before CaptureRosterOverview, whose RefreshUnits walks the published units.
  Publish(std::move(next));
  CaptureRosterOverview(figures, named);
}

void OwnClan::CaptureRosterOverview(const ClanOverview& figures, const std::optional<PledgeInfo>& named) {
  overview = figures;
  const std::int64_t key = PledgeInfo::KeyOf(figures.serverId, figures.id);
  if (named) {
    identity = named;
  } else if (!identity || identity->Key() != key) {
    // The identity held so far belongs to another clan or is missing, so an earlier lookup may
    // supply it. Without one it stays empty until ApplyIdentity or the main unit's roster brings
    // it.
    const PledgeInfo* cached = pledgeInfos->Find(key);
    identity = cached ? std::optional(*cached) : std::nullopt;
  }
  if (identity) {
    identity->allyName = figures.allyName;
    RememberPledge(*identity);
  }
  RefreshUnits(named);
}

void OwnClan::ApplyMemberAdded(WireReader& reader) {
  ClanMember member = ClanMember::Read(reader);
  const std::int32_t type = reader.D();
  member.ReadFlags(reader);
  reader.End();
  UpdateMembers(member.name, &member, type);
}

void OwnClan::ApplyMemberChanged(WireReader& reader) {
  ClanMember member = ClanMember::Read(reader);
  const std::int32_t type = reader.D();
  reader.End();
  // No flags are read from this packet, so the online state follows from the object id: 0 means
  // offline.
  member.online = member.objectId != 0;
  UpdateMembers(member.name, &member, type);
}

void OwnClan::ApplyMemberDeleted(WireReader& reader) {
  const std::string name = reader.S(SocialTextLimit);
  reader.End();
  // The type is not looked at when the replacement is null.
  UpdateMembers(name, nullptr, Clan::MainUnit);
}

// Puts `replacement` into the unit `type`, and removes the member from every other unit but the main one. A null
// `replacement` removes him everywhere.
void OwnClan::UpdateMembers(std::string_view name, const ClanMember* replacement, std::int32_t type) {
  // Builds new units instead of editing the old ones, which other holders of the snapshots may
  // still be reading. When a member moves from unit A to unit B, he is erased from A, appended to
  // B and overwritten in place in the main unit.
  ClanUnitMap next;
  for (const auto& [unitType, unit] : *units) {
    std::vector<ClanMember> members = *unit->members;
    const auto found =
        std::ranges::find_if(members, [&](const auto& member) { return EqualsNoCase(member.name, name); });
    if (found == members.end()) {
      // A member who is in no unit yet is added only to the unit `type`. If that unit has not
      // come, he is not added at all.
      if (replacement && unitType == type) members.push_back(*replacement);
    } else if (replacement && (unitType == type || unitType == Clan::MainUnit)) {
      *found = *replacement;
    } else {
      members.erase(found);
    }
    Demand(members.size() <= MaximumMembers, "Clan member count exceeds limit");
    next.Set(unitType, Shared(unit->WithMembers(std::move(members))));
  }
  Publish(std::move(next));
}

bool OwnClan::ApplyIdentity(WireReader& reader) {
  const PledgeInfo info{reader.D(), reader.D(), reader.S(SocialTextLimit), reader.S(SocialTextLimit)};
  reader.End();
  // Lookups of any clan are remembered, so this comes before the test for the own clan, and a
  // foreign clan can still count as a change.
  const bool isNews = RememberPledge(info);
  if (!OwnPledge(info.serverId, info.id) || identity == info) return isNews;
  identity = info;
  if (overview) overview->allyName = info.allyName;
  RefreshUnits(identity);
  return true;
}

bool OwnClan::ApplyOverview(WireReader& reader) {
  const std::int32_t id = reader.D(), serverId = reader.D();
  const ClanOverview figures = ClanOverview::Read(reader, id, serverId);
  ClanOverview::ReadReserved(reader);
  reader.End();
  if (!OwnPledge(serverId, id) || overview == figures) return false;
  overview = figures;
  if (identity) {
    identity->allyName = figures.allyName;
    RememberPledge(*identity);
  }
  // The name has not changed here, so the units need only the new figures.
  RefreshUnits(std::nullopt);
  return true;
}

// Gives every unit the clan's overview and, when it is new, the clan's identity.
void OwnClan::RefreshUnits(const std::optional<PledgeInfo>& named) {
  ClanUnitMap next;
  for (const auto& [type, unit] : *units)
    next.Set(type, Shared(named ? unit->WithIdentity(*named, overview) : unit->WithOverview(overview)));
  Publish(std::move(next));
}

// Points `clan` at the new snapshot of the same type. Otherwise it would go on showing the unit as
// it was before the change.
void OwnClan::Publish(ClanUnitMap next) {
  units = std::make_shared<const ClanUnitMap>(std::move(next));
  if (const Snapshot<Clan>* shown = clan ? units->Find(clan->type) : nullptr) clan = *shown;
}

// The server is compared with the first known source: the clan, then the overview, then the
// identity. While none is known, as right after Join, the clan id alone decides.
bool OwnClan::OwnPledge(std::int32_t serverId, std::int32_t id) const {
  const std::int32_t known = clan       ? clan->serverId
                             : overview ? overview->serverId
                             : identity ? identity->serverId
                                        : serverId;
  return id == clanId && serverId == known;
}

bool OwnClan::RememberPledge(const PledgeInfo& info) {
  const PledgeInfo* known = pledgeInfos->Find(info.Key());
  if (known && *known == info) return false;
  PledgeInfoMap next = *pledgeInfos;
  // Only a clan that is not yet known needs room. With 128 entries held, the first one in the map
  // makes way for it.
  if (!known && next.size() == MaximumPledgeLookups) {
    const PledgeInfo oldest = next.begin()->second;
    pledgeNames.Remove(oldest.id);
    next.Remove(oldest.Key());
  }
  next.Set(info.Key(), info);
  pledgeNames.Set(info.id, info.name);
  pledgeInfos = std::make_shared<const PledgeInfoMap>(std::move(next));
  return true;
}

}  // namespace orvessa
