#pragma once

#include <map>
#include <optional>
#include <string>

#include "state/clan/clan_privileges.h"
#include "state/friends/social_store.h"
#include "state/opcodes.h"
#include "state/world/clan_authority.h"

namespace orvessa {

struct ClanManagementOpcode {
  enum : int {
    RankPrivileges = 0x2A,
    GradeCounts = Extended(0x003D),
    MemberPower = Extended(0x003E),
    MemberDetails = Extended(0x003F),
  };
};

struct ClanUnitNumber {
  enum : std::int32_t { Academy = -1, Main = 0, Elite = 100 };
};

enum class ClanQueryKind { Grades, Member, MemberPower, RankPower };

struct ClanQuery {
  ClanQueryKind kind;
  std::string name;  // of a member
  std::int32_t rank, unit;
  double started;
};

struct ClanMemberDetails {
  std::int32_t unit = 0, rank = 0;
  std::string name, title, unitName;
  std::string sponsor;  // the partner in the academy, on either side

  bool operator==(const ClanMemberDetails&) const = default;
};

struct ClanMemberPower {
  std::int32_t rank = 0, privileges = 0;
  std::string name;

  bool operator==(const ClanMemberPower&) const = default;
};

// The player's rights in his own clan, and the answers about its ranks and members. Only one query runs at a time, and
// an unexpected answer changes nothing.
class ClanManagementStore {
 public:
  using RankMap = std::map<std::int32_t, std::int32_t>;
  static constexpr int Ranks = 9, AcademyRank = 9;
  static constexpr double AnswerSeconds = 15;

  ClanManagementStore(const WorldState& world, const SocialStore& social) : world(&world), social(&social) {}

  // To be called once a frame: a change of rights drops all queries and answers made under the old rights.
  void Bind();
  // True when the player's rights are known and belong to his current clan.
  bool Ready() const { return authority && authority->clanId > 0 && Candidate() == authority; }
  void Require() const;  // throws InvalidOperationError unless Ready()
  bool Allows(std::int32_t privilege) const { return Ready() && authority->Allows(privilege); }
  bool Leads() const { return Ready() && authority->leader; }
  // Drops all answers, and invalidates the pending query and all reviews.
  void ResetData();
  void Reset();

  static bool IsUnit(std::int32_t number);
  // Both return null when there is none. FindMember throws DataError for a name that two members have.
  const Clan* MainUnit() const;
  const ClanMember* FindMember(std::string_view name) const;

  // Throws InvalidOperationError while another query is pending, ArgumentError for a name that is no member's.
  Snapshot<ClanQuery> Begin(ClanQueryKind kind, std::string_view name, std::int32_t rank, double now);
  // Throws InvalidOperationError for a query that is no longer pending.
  Bytes QueryBytes(const Snapshot<ClanQuery>& query) const;
  void Cancel(const Snapshot<ClanQuery>& query);
  // Returns true when the pending query has just timed out.
  bool ObserveTimeout(double now);
  // Returns whether the packet was meant for this store. A DataError leaves the store unchanged.
  bool Apply(ByteSpan packet);

  const WorldState& World() const { return *world; }
  const SocialStore& Social() const { return *social; }
  const Snapshot<ClanAuthority>& Authority() const { return authority; }
  const Snapshot<ClanQuery>& Pending() const { return pending; }
  const std::optional<ClanMemberDetails>& Member() const { return member; }
  // True while the clan's units have not changed since Member() arrived.
  bool MemberIsCurrent() const { return member && memberRoster == social->ClanUnits(); }
  const std::optional<ClanMemberPower>& MemberPower() const { return memberPower; }
  const RankMap& GradeCounts() const { return gradeCounts; }
  const RankMap& RankPrivileges() const { return rankPrivileges; }
  std::int64_t Epoch() const { return epoch; }
  std::int64_t Revision() const { return revision; }

  bool operator==(const ClanManagementStore&) const = default;

 private:
  Snapshot<ClanAuthority> Candidate() const;
  bool Expects(ClanQueryKind kind) const { return Ready() && pending && pending->kind == kind; }
  bool ExpectsOf(ClanQueryKind kind, std::string_view name) const;
  void Answered();
  void ApplyMember(WireReader& reader);
  void ApplyMemberPower(WireReader& reader);
  void ApplyGradeCounts(WireReader& reader);
  void ApplyRankPrivileges(WireReader& reader);

  const WorldState* world;
  const SocialStore* social;
  Snapshot<ClanAuthority> authority;
  Snapshot<ClanQuery> pending;
  std::optional<ClanMemberDetails> member;
  Snapshot<ClanUnitMap> memberRoster;
  std::optional<ClanMemberPower> memberPower;
  RankMap gradeCounts, rankPrivileges;
  std::int64_t epoch = 0, revision = 0;
};

}  // namespace orvessa
