#pragma once

#include <string>
#include <vector>

#include "state/clan/own_clan.h"

namespace orvessa {

// The members of all units as the rows of one list: the main unit first, then the others by number; within a unit,
// members in the game first. An unchanged roster is not grouped again.
class ClanMemberRows {
 public:
  static constexpr int MaximumUnits = 32, MaximumMembersPerUnit = 1500;
  static constexpr int MaximumSearch = 64;

  struct Row {
    const Clan* unit;
    const ClanMember* member;  // null for the unit's heading
  };

  // Returns whether Rows() have changed. Throws DataError for a roster that exceeds its limits.
  bool Update(const Snapshot<ClanUnitMap>& units, std::string_view query, bool onlyOnline);

  // Valid until the next update.
  const std::vector<Row>& Rows() const { return rows; }
  int MemberCount() const { return memberCount; }

 private:
  bool SameRoster(const ClanUnitMap& units) const;
  void Group();
  void Filter();

  Snapshot<ClanUnitMap> source;
  std::vector<Row> all, rows;
  std::string search;
  bool onlineOnly = false;
  int memberCount = 0;
};

}  // namespace orvessa
