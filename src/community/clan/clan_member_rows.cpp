/*
 * Turns the clan's units into one flat list of headings and members, in two stages. Group builds
 * the complete sorted list from a new snapshot, and Filter copies the matching rows from it.
 * Update picks the stages to run, so a new search skips the grouping. The rows point into the
 * snapshot held in source, which must therefore be kept as long as they are.
 */
#include "community/clan/clan_member_rows.h"

#include <algorithm>
#include <unordered_set>

#include "runtime/text.h"
#include "state/packet_checks.h"

namespace orvessa {

bool ClanMemberRows::Update(const Snapshot<ClanUnitMap>& units, std::string_view query, bool onlyOnline) {
  query = Trim(query);
  RequireArgument(Length16(query) <= MaximumSearch, "query");
  const bool same = source && (source == units || SameRoster(*units));
  if (same && search == query && onlineOnly == onlyOnline) return false;
  if (!same) {
    source = units;
    Group();
  }
  search = query;
  onlineOnly = onlyOnline;
  Filter();
  return true;
}

// Returns whether the units look the same. The rows then keep pointing to the previous units.
bool ClanMemberRows::SameRoster(const ClanUnitMap& units) const {
  // With equal sizes, finding each old unit among the new ones also proves that none was added.
  return units.size() == source->size() && std::ranges::all_of(*source, [&](const auto& entry) {
           const Snapshot<Clan>* now = units.Find(entry.first);
           return now && (*now)->name == entry.second->name && (*now)->members == entry.second->members;
         });
}

void ClanMemberRows::Group() {
  Demand(source->size() <= MaximumUnits, "Clan row index unit budget");
  std::vector<const Clan*> units;
  std::unordered_set<std::string_view, HashNoCase, EqualNoCase> elsewhere;
  for (const auto& [type, unit] : *source) {
    Demand(unit->members->size() <= MaximumMembersPerUnit, "Invalid bounded clan unit");
    units.push_back(unit.get());
    // Collects the names outside the main unit. A main unit member who is also listed elsewhere
    // appears just there.
    if (type == Clan::MainUnit) continue;
    for (const ClanMember& member : *unit->members) elsewhere.insert(member.name);
  }
  // False sorts before true, so the main unit leads and the others follow by number.
  std::ranges::sort(units, {}, [](const Clan* unit) { return std::pair(unit->type != Clan::MainUnit, unit->type); });

  all.clear();
  for (const Clan* unit : units) {
    const std::size_t heading = all.size();
    all.push_back({unit, nullptr});
    for (const ClanMember& member : *unit->members) {
      if (unit->type != Clan::MainUnit || !elsewhere.contains(member.name)) all.push_back({unit, &member});
    }
    // Starts after the heading, whose null member the comparison would dereference.
    std::sort(all.begin() + heading + 1, all.end(), [](const Row& a, const Row& b) {
      if (a.member->online != b.member->online) return a.member->online;
      return CompareNoCase(a.member->name, b.member->name) < 0;
    });
    // A unit left without members loses its heading.
    if (all.size() == heading + 1) all.pop_back();
  }
}

void ClanMemberRows::Filter() {
  rows.clear();
  memberCount = 0;
  const Row* heading = nullptr;
  for (const Row& row : all) {
    if (!row.member) {
      heading = &row;
      continue;
    }
    const bool wanted = (!onlineOnly || row.member->online) &&
                        (search.empty() || FindNoCase(row.member->name, search) != std::string::npos);
    if (!wanted) continue;
    // The heading waits for its unit's first match, and the exchange adds it once.
    if (heading) rows.push_back(*std::exchange(heading, nullptr));
    rows.push_back(row);
    ++memberCount;
  }
}

}  // namespace orvessa
