#pragma once

#include <map>
#include <set>

#include "sandbox/world/feature.h"
#include "state/clan/clan_management_store.h"

namespace orvessa::sandbox {

// The one clan that a player can join and lead, its units and ranks. Commands: "clan [0|1|2]", which makes the player
// leave, a member or the leader; "invite-clan"; and "clan-level LEVEL".
class Clans final : public Feature {
 public:
  static constexpr std::int32_t ClanId = 501, ServerId = 1;
  static constexpr const char* ClanName = "Фонарщики";

  struct Member {
    ClanMember record;
    std::int32_t unit = ClanUnitNumber::Main, rank = 6;
    std::string title, partner;  // the partner in the academy
  };

  explicit Clans(World& world);

  // Sends an invitation from the companion of that name if he is a member, else from the first companion.
  void Invite(Actor& player, std::string_view companion = {});
  void Join(Actor& player) { SetMember(player, true); }
  bool IsMember(const Actor& player) const { return members.contains(player.Id()); }
  // True also for a leader who is no member.
  bool Leads(const Actor& player) const { return leader == player.Id(); }
  bool Allows(const Actor& player, std::int32_t privilege) const;
  std::string LeaderName() const;
  int Size() const { return int(roster.size() + members.size()); }
  void Enlist(const WorldEntity& body, std::int32_t unit = ClanUnitNumber::Main);
  // To be called after any change of the clan.
  void TellAll();
  bool Spend(std::int32_t amount);

  // Gives a member the clan's ids and crests.
  void Dress(WorldEntity& member) const;

  std::int32_t crestId = 0, allyCrestId = 0;
  std::int32_t level = 5, reputation = 1'240'000;
  std::string allyName = "Береговой союз";  // empty: none
  std::int32_t allyId = ClanId;             // the clan that leads it
  bool atWar = true;

 private:
  void Populate() override;
  void Entered(Actor& player) override;
  void Leaving(Actor& player) override;
  void SetMember(Actor& player, bool member);
  void SetLeader(std::int32_t playerId);  // 0: a companion leads
  void Dismiss(std::string_view name);
  // Removes a companion, unless he is the last: somebody has to lead when no player does.
  void Strike(std::string_view name);
  void TellRoster(const Actor& player);
  std::vector<Member> Everybody() const;
  Member* Find(std::string_view name);
  void Answer(Request r, std::int32_t privilege, std::string_view name, const std::function<void(Member&)>& change);
  void InviteOther(Request r);
  void DiscussAffairs(const Command& c);  // with the harbour's steward
  void TellMember(Request r);
  void TellPower(Request r);
  void ChangeRank(Request r);
  void LinkAcademy(Request r);
  std::int32_t PrivilegesOf(std::int32_t rank) const;

  std::vector<Member> roster;              // members who are not players
  std::map<std::int32_t, Member> members;  // players
  std::set<std::int32_t> invited;
  std::int32_t leader = 0;
  std::map<std::int32_t, std::int32_t> privileges;  // by rank
};

}  // namespace orvessa::sandbox
