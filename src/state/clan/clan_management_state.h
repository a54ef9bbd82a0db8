#pragma once

#include <map>
#include <optional>
#include <string>

#include "state/clan/clan_privileges.h"
#include "state/friends/social_state.h"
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

enum class MainClanQueryKind { Grades, Member, MemberPower, RankPower };

struct MainClanQuery {
  MainClanQueryKind kind;
  std::string name;  // of a member
  std::int32_t rank, unit;
  double started;
};

struct MainClanMemberDetails {
  std::int32_t unit = 0, rank = 0;
  std::string name, title, unitName;
  std::string sponsor;  // the partner in the academy, on either side

  bool operator==(const MainClanMemberDetails&) const = default;
};

struct MainClanMemberPower {
  std::int32_t rank = 0, privileges = 0;
  std::string name;

  bool operator==(const MainClanMemberPower&) const = default;
};

// What the player may do in the own clan, and the answers about its ranks and members. There is one question at a time,
// and an answer that nobody waits for changes nothing.
class MainClanManagementState {
 public:
  using RankMap = std::map<std::int32_t, std::int32_t>;
  static constexpr int Ranks = 9, AcademyRank = 9;
  static constexpr double AnswerSeconds = 15;

  MainClanManagementState(const WorldState& world, const MainSocialState& social) : world(&world), social(&social) {}

  // Once a frame: new rights end all that was asked and answered under the old ones.
  void Bind();
  // The player's rights are known and belong to the clan that he is in.
  bool Ready() const { return authority && authority->clanId > 0 && Candidate() == authority; }
  void Require() const;  // InvalidOperationError
  bool Allows(std::int32_t privilege) const { return Ready() && authority->Allows(privilege); }
  bool Leads() const { return Ready() && authority->leader; }
  // Forgets the answers, and void are the question and all reviews.
  void ResetData();
  void Reset();

  static bool IsUnit(std::int32_t number);
  // These are null when there is none. DataError for a name that two members have.
  const MainClan* MainUnit() const;
  const MainClanMember* FindMember(std::string_view name) const;

  // InvalidOperationError while another is out, ArgumentError for somebody who is no member.
  Snapshot<MainClanQuery> Begin(MainClanQueryKind kind, std::string_view name, std::int32_t rank, double now);
  // InvalidOperationError for one that is no longer waited for.
  Bytes QueryBytes(const Snapshot<MainClanQuery>& query) const;
  void Cancel(const Snapshot<MainClanQuery>& query);
  // Whether the question has just been given up.
  bool ObserveTimeout(double now);
  // Whether the packet belonged here. After a DataError nothing has changed.
  bool Apply(ByteSpan packet);

  const WorldState& World() const { return *world; }
  const MainSocialState& Social() const { return *social; }
  const Snapshot<MainClanAuthority>& Authority() const { return authority; }
  const Snapshot<MainClanQuery>& Pending() const { return pending; }
  const std::optional<MainClanMemberDetails>& Member() const { return member; }
  // Whether the units are still those under which Member came.
  bool MemberIsCurrent() const { return member && memberRoster == social->ClanUnits(); }
  const std::optional<MainClanMemberPower>& MemberPower() const { return memberPower; }
  const RankMap& GradeCounts() const { return gradeCounts; }
  const RankMap& RankPrivileges() const { return rankPrivileges; }
  std::int64_t Epoch() const { return epoch; }
  std::int64_t Revision() const { return revision; }

  bool operator==(const MainClanManagementState&) const = default;

 private:
  Snapshot<MainClanAuthority> Candidate() const;
  bool Expects(MainClanQueryKind kind) const { return Ready() && pending && pending->kind == kind; }
  bool ExpectsOf(MainClanQueryKind kind, std::string_view name) const;
  void Answered();
  void ApplyMember(WireReader& reader);
  void ApplyMemberPower(WireReader& reader);
  void ApplyGradeCounts(WireReader& reader);
  void ApplyRankPrivileges(WireReader& reader);

  const WorldState* world;
  const MainSocialState* social;
  Snapshot<MainClanAuthority> authority;
  Snapshot<MainClanQuery> pending;
  std::optional<MainClanMemberDetails> member;
  Snapshot<ClanUnitMap> memberRoster;
  std::optional<MainClanMemberPower> memberPower;
  RankMap gradeCounts, rankPrivileges;
  std::int64_t epoch = 0, revision = 0;
};

}  // namespace orvessa
