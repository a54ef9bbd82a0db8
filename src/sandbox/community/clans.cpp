/*
 * Holds the player's clan: companions in roster, players in members, and the rank privileges,
 * level and reputation that other features read and change. Requests, NPC links and commands come
 * in through the constructor's handlers; those that change a single member go through Answer(),
 * which finds him, checks the privilege and sends the new rosters. SetMember() is the point where
 * a player's body gets or loses its clan, title and rights, so a new leader is set with
 * SetLeader() before it is called. The roster must not become empty, because its first entry
 * stands in as the leader.
 */
#include "sandbox/community/clans.h"

#include <algorithm>

#include "runtime/text.h"
#include "sandbox/community/companions.h"
#include "sandbox/packets/clan_packets.h"
#include "sandbox/packets/message_packets.h"
#include "sandbox/packets/packet_fields.h"
#include "sandbox/packets/social_packets.h"
#include "sandbox/packets/spoken.h"
#include "sandbox/world/world.h"
#include "state/clan/clan_management_requests.h"
#include "state/clan/clan_relation_requests.h"
#include "state/friends/social_requests.h"
#include "state/messages/message_ids.h"

namespace orvessa::sandbox {
namespace {

using Privilege = ClanPrivilege;

constexpr int Strangers = 18, NameLimit = 64;
constexpr std::int32_t LeadersRank = 1;
constexpr double ThinkingSeconds = 0.5;

struct Unit {
  std::int32_t type;
  const char* name;
};
// One row for each unit, in the order in which TellRoster() sends them. TellMember() looks a
// member's unit up here without a check for a missing row.
constexpr Unit Units[] = {{ClanUnitNumber::Main, Clans::ClanName},
                          {ClanUnitNumber::Academy, "Ученики маяка"},
                          {ClanUnitNumber::Elite, "Ночной дозор"}};

// True for the two companions who are not members: one can be invited, the other leads a clan of his own.
bool BelongsElsewhere(std::string_view name) {
  return packets::IsNamed("Эйра", name) || packets::IsNamed("Бруно", name);
}

// The object id is 0 for someone offline, so the record does not point to a body that is not in
// the world.
ClanMember RecordOf(const WorldEntity& body, bool online) {
  return {body.name,           body.level, body.classId, body.sex, body.race, online ? body.objectId : 0,
          /*sponsored=*/false, online};
}

}  // namespace

// The first three ranks start with every privilege but Levels, the others with the warehouse
// search. The academy's rank is set after the loop so that its value is the one that stays.
Clans::Clans(World& world) : Feature(world) {
  for (int rank = 1; rank <= ClanManagementStore::Ranks; ++rank)
    privileges[rank] = rank <= 3 ? Privilege::All & ~Privilege::Levels : Privilege::WarehouseSearch;
  privileges[ClanManagementStore::AcademyRank] = Privilege::HallEntry;

  world.On(SocialRequest::Clan, [this](Request r) { TellRoster(r.player); });
  // The invitation is used up by any answer. Someone who was not invited stops at the first test,
  // and his field is not even read.
  world.On(SocialRequest::AnswerClan, [this](Request r) {
    if (invited.erase(r.player.Id()) > 0 && r.fields.D() == 1) SetMember(r.player, true);
  });
  world.On(ClanRequest::Invite, [this](Request r) { InviteOther(r); });
  // A leader cannot leave; he has to give up the lead first.
  world.On(ClanRequest::Leave, [this](Request r) {
    if (IsMember(r.player) && !Leads(r.player)) SetMember(r.player, false);
  });
  world.On(ClanRequest::Expel, [this](Request r) {
    const std::string name = r.fields.S(NameLimit);
    if (!Allows(r.player, Privilege::Dismiss) || !Find(name)) return r.Refuse();
    Dismiss(name);
  });
  world.On(ClanRequest::MemberDetails, [this](Request r) { TellMember(r); });
  world.On(ClanRequest::MemberPower, [this](Request r) { TellPower(r); });
  world.On(ClanRequest::MemberRank, [this](Request r) { ChangeRank(r); });
  world.On(ClanRequest::GradeCounts, [this](Request r) {
    ClanManagementStore::RankMap counts;
    // Every rank gets a zero first, so ranks without members are reported as well.
    for (int rank = 1; rank <= ClanManagementStore::Ranks; ++rank) counts[rank] = 0;
    for (const Member& member : Everybody()) ++counts[member.rank];
    r.player.Tell(packets::ClanGradeCounts(counts));
  });
  // Action 0 asks for the privileges of a rank and is open to anyone; any other action sets them
  // and is reserved for the leader.
  world.On(ClanRequest::RankPrivileges, [this](Request r) {
    const std::int32_t rank = r.fields.D(), action = r.fields.D();
    if (action == 0) return r.player.Tell(packets::ClanRankPrivileges(rank, privileges[rank]));
    if (!Leads(r.player)) return r.Refuse();
    privileges[rank] = r.fields.D();
    r.player.Tell(MessageId::Done);
  });
  world.On(ClanRelationRequest::GiveTitle, [this](Request r) {
    const std::string name = r.fields.S(NameLimit), title = r.fields.S(NameLimit);
    Answer(r, Privilege::Titles, name, [&](Member& member) {
      member.title = title;
      for (auto& [id, actor] : this->world.Actors()) {
        // Compares with the stored name, not the typed one: Find() ignores case, this comparison
        // does not.
        if (actor.body.name != member.record.name) continue;
        actor.body.title = title;
        this->world.Show(actor);
      }
      r.player.Tell(MessageId::TitleGiven);
    });
  });
  world.On(ClanRelationRequest::MoveToUnit, [this](Request r) {
    r.fields.D();
    const std::string name = r.fields.S(NameLimit);
    const std::int32_t unit = r.fields.D();
    Answer(r, Privilege::ManageRanks, name, [&](Member& member) { member.unit = unit; });
  });
  world.On(ClanRelationRequest::AcademySponsor, [this](Request r) { LinkAcademy(r); });

  world.OnBypass("clan_affairs", [this](const Command& c) { DiscussAffairs(c); });

  // 0 takes the player out, 1 makes him a member and 2 the leader. SetLeader() runs first because
  // SetMember() derives rank and rights from Leads(); with 1, a leader thus becomes an ordinary
  // member.
  world.OnCommand("clan", [this](const Command& c) {
    const int rank = c.Number(0, 1);
    SetLeader(rank == 2 ? c.player.Id() : 0);
    SetMember(c.player, rank != 0);
  });
  world.OnCommand("clan-level", [this](const Command& c) {
    level = c.Number(0);
    TellAll();
  });
  world.OnCommand("invite-clan", [this](const Command& c) { Invite(c.player); });
}

// Fills the roster from 18 companions, less those who belong elsewhere. Places 0 to 9 keep the
// default unit, 10 to 13 form the academy and later ones the elite. Ranks run from 4 to 7 by
// place: place 15 gets 4 + 3 = 7, while place 11 would also get 7 but takes the academy's rank.
// The first four count as online even without a body in the world.
void Clans::Populate() {
  for (const WorldEntity& body : Companions(world, Strangers)) {
    if (BelongsElsewhere(body.name)) continue;
    const int place = int(roster.size());
    roster.push_back({.record = RecordOf(body, world.Find(body.objectId) || place < 4), .rank = 4 + place % 4});
    if (place >= 10) roster.back().unit = place < 14 ? ClanUnitNumber::Academy : ClanUnitNumber::Elite;
    if (roster.back().unit == ClanUnitNumber::Academy) roster.back().rank = ClanManagementStore::AcademyRank;
  }
  roster.front().rank = LeadersRank;
  for (auto& [id, actor] : world.Actors()) {
    if (std::ranges::any_of(roster, [&](const Member& m) { return m.record.name == actor.body.name; }))
      actor.body.clanId = ClanId;
  }
}

// A leader value that matches no member, such as 0, means that no player leads, and then the first
// companion does.
std::string Clans::LeaderName() const {
  const auto player = members.find(leader);
  return player == members.end() ? roster.front().record.name : player->second.record.name;
}

// The invitation comes from the named companion if the clan has him, otherwise from the first one.
// The player is noted as invited, without which his answer would be ignored.
void Clans::Invite(Actor& player, std::string_view companion) {
  if (IsMember(player)) throw ArgumentError("The player is in the clan already");
  const auto asked = Find(companion) ? FindCompanion(world, companion) : std::nullopt;
  const WorldEntity host = asked.value_or(Companions(world).front());
  invited.insert(player.Id());
  player.Tell(packets::ClanInvitation({host.objectId, host.name, ClanName}));
}

void Clans::DiscussAffairs(const Command& c) {
  const std::string_view step = c.Word(0, "");
  // Both answers are taken before SetLeader() changes what Leads() returns. The talk then goes on
  // with the new state: a player who took over gets the welcome, one who resigned the offer to
  // lead.
  const bool takesOver = step == "lead" && IsMember(c.player), resigns = step == "resign" && Leads(c.player);
  if (takesOver || resigns) {
    SetLeader(takesOver ? c.player.Id() : 0);
    SetMember(c.player, true);
  }
  const auto say = [&](std::string_view words, std::string_view link = {}, std::string_view caption = {}) {
    c.player.Tell(packets::NpcAnswer(c.player.targetId, words, link, caption));
  };
  if (step == "join" && !IsMember(c.player)) {
    say("Записываю. Торвин ждёт твоего слова.");
    return Invite(c.player);
  }
  if (!IsMember(c.player)) return say("Фонарщикам нужны люди. Записать тебя?", "clan_affairs join", "Запиши");
  if (!Leads(c.player)) return say("Фонарщикам нужен новый глава. Возьмёшься?", "clan_affairs lead", "Возьмусь");
  constexpr const char* Welcome = "Фонарщиков теперь ведёшь ты. Все клановые дела — в окне «Клан».";
  // Not at once: it would lie where the player has just pressed.
  takesOver ? say(Welcome) : say(Welcome, "clan_affairs resign", "Уступаю место");
}

void Clans::Entered(Actor& player) {
  // A companion with the player's name makes room for him.
  Strike(player.body.name);
  // Brings the member back online: his record is taken from the body that entered, and the body
  // gets its clan, title and rights again.
  if (IsMember(player)) SetMember(player, true);
}

// The member stays in the list while he is away, with a last copy of his level and class and
// marked offline.
void Clans::Leaving(Actor& player) {
  if (IsMember(player)) members[player.Id()].record = RecordOf(player.body, false);
}

// The last companion is kept, since other methods read the first entry without a check. Whether
// the head goes must be decided before the erase; afterwards the next in line becomes first and
// takes his rank.
void Clans::Strike(std::string_view name) {
  if (roster.size() == 1) return;
  const bool isHead = EqualsNoCase(roster.front().record.name, name);
  std::erase_if(roster, [name](const Member& member) { return EqualsNoCase(member.record.name, name); });
  if (isHead) roster.front().rank = LeadersRank;
}

// Covers companions, players in the world and players who are away; the last are reached by
// erasing from members directly. The leading player is left in place.
void Clans::Dismiss(std::string_view name) {
  Strike(name);
  std::erase_if(members, [&](const auto& entry) {
    return entry.first != leader && EqualsNoCase(entry.second.record.name, name);
  });
  Actor* actor = world.FindPlayer(name);
  // An actor with tell is a player and goes through SetMember(), which also tells him. A companion
  // merely loses the marks on his body, and only if Strike() really removed him.
  if (actor && actor->tell && actor->Id() != leader) {
    SetMember(*actor, false);
  } else if (actor && !Find(name)) {
    actor->body.clanId = 0;
    Dress(actor->body);
    world.Show(*actor);
  }
  TellAll();
}

// The former leader falls back to the default rank. Rank and rights of the new one are set by
// SetMember(), which callers run next.
void Clans::SetLeader(std::int32_t playerId) {
  if (const auto former = members.find(leader); former != members.end()) former->second.rank = Member().rank;
  leader = playerId;
}

// Writes a player's membership to the body, the list and the client. The rights are a copy made at
// this moment: Allows() reads it, so it reflects the rank and privileges as they were at the last
// call. For someone who is removed, the authority carries nothing but his id.
void Clans::SetMember(Actor& player, bool member) {
  const bool leads = Leads(player);
  ClanAuthority authority{player.Id()};
  if (member) {
    Member& own = members[player.Id()];  // who returns keeps his rank, unit and title
    own.record = RecordOf(player.body, true);
    if (leads) own.rank = LeadersRank;
    player.body.title = own.title;
    // The leader's rights do not come from the table, where even rank 1 lacks Levels.
    const std::int32_t rights = leads ? std::int32_t(Privilege::All) : PrivilegesOf(own.rank);
    authority = {player.Id(), ClanId, ClanUnitNumber::Main, rights, leads};
    player.Tell(packets::Words(SocialOpcode::ClanJoined, {ClanId}));
  } else {
    members.erase(player.Id());
  }
  player.body.clanId = member ? ClanId : 0;
  // Dress() reads clanId, so it has to follow the assignment.
  Dress(player.body);
  player.body.clanAuthority = std::make_shared<const ClanAuthority>(authority);
  world.Show(player);
  TellRoster(player);
}

// Derives crest and alliance from clanId alone. A body of another clan, or of none, gets zeros,
// and so do the alliance fields while the alliance has no name.
void Clans::Dress(WorldEntity& member) const {
  const bool own = member.clanId == ClanId, allied = own && !allyName.empty();
  member.clanCrestId = own ? crestId : 0;
  member.allyId = allied ? allyId : 0;
  member.allyCrestId = allied ? allyCrestId : 0;
}

// A rank without an entry has no privileges. The search avoids [], which would add one.
std::int32_t Clans::PrivilegesOf(std::int32_t rank) const {
  const auto found = privileges.find(rank);
  return found == privileges.end() ? 0 : found->second;
}

bool Clans::Allows(const Actor& player, std::int32_t privilege) const {
  return IsMember(player) && player.body.clanAuthority && player.body.clanAuthority->Allows(privilege);
}

// Works without an actor too: the companion is then listed as offline, and there is no body to
// mark.
void Clans::Enlist(const WorldEntity& body, std::int32_t unit) {
  if (Find(body.name)) return;  // the second of two invitations has nothing left to do
  roster.push_back({.record = RecordOf(body, world.Find(body.objectId) != nullptr), .unit = unit});
  if (Actor* actor = world.Find(body.objectId)) {
    actor->body.clanId = ClanId;
    Dress(actor->body);
    world.Show(*actor);
  }
  TellAll();
}

// Refuses when the reputation is short and changes nothing; the exact amount is enough, so 500 of
// 500 leaves 0. A negative amount adds, which is how mission rewards are paid.
bool Clans::Spend(std::int32_t amount) {
  if (reputation < amount) return false;
  reputation -= amount;
  TellAll();
  return true;
}

// Reaches the players in the world; members who are away have no actor and are skipped.
void Clans::TellAll() {
  for (const auto& [id, member] : members) {
    if (const Actor* player = world.Find(id)) TellRoster(*player);
  }
}

// Returns copies, companions first. A change to them is lost, so use Find() to alter a member.
std::vector<Clans::Member> Clans::Everybody() const {
  std::vector<Member> all = roster;
  for (const auto& [id, member] : members) all.push_back(member);
  return all;
}

// Sends one packet for each unit, even an empty one, all with the same overview. A player without
// the clan gets NoClan instead.
void Clans::TellRoster(const Actor& player) {
  if (!IsMember(player)) return player.Tell(packets::Words(SocialOpcode::NoClan, {}));
  const ClanOverview overview{.id = ClanId,
                              .serverId = ServerId,
                              .crestId = crestId,
                              .level = level,
                              .rank = 3,
                              .reputation = reputation,
                              .allyId = allyName.empty() ? 0 : allyId,
                              .allyCrestId = allyCrestId,
                              .allyName = allyName,
                              .atWar = atWar};
  for (const Unit& unit : Units) {
    std::vector<ClanMember> people;
    for (const Member& member : Everybody()) {
      if (member.unit != unit.type) continue;
      people.push_back(member.record);
      // RecordOf() leaves this false, so it is worked out here from the partner.
      people.back().sponsored = !member.partner.empty();
    }
    player.Tell(packets::ClanRoster(
        Clan{.type = unit.type, .name = unit.name, .leader = LeaderName()}.WithOverview(overview).WithMembers(people)));
  }
}

// ---- Requests about members

Clans::Member* Clans::Find(std::string_view name) {
  // Ignores case and prefers a companion to a player of the same name. The pointer leads into the
  // roster or the map, so it must not be kept across a change to them.
  const auto found = std::ranges::find_if(roster, [&](const Member& m) { return EqualsNoCase(m.record.name, name); });
  if (found != roster.end()) return &*found;
  for (auto& [id, member] : members) {
    if (EqualsNoCase(member.record.name, name)) return &member;
  }
  return nullptr;
}

// The change runs at once on the member found, so it must not add or remove members. A missing
// member and a missing privilege are refused alike.
void Clans::Answer(Request r, std::int32_t privilege, std::string_view name,
                   const std::function<void(Member&)>& change) {
  Member* member = Find(name);
  if (!member || !Allows(r.player, privilege)) return r.Refuse();
  change(*member);
  TellAll();
}

void Clans::InviteOther(Request r) {
  const std::int32_t id = r.fields.D(), unit = r.fields.D();
  const Actor* target = world.Find(id);
  if (!Allows(r.player, Privilege::Invite) || !target || target->body.clanId != 0) return r.Refuse();
  // A player is asked and joins through AnswerClan; a companion has no tell and is enlisted after
  // a short delay, with the unit copied for the later call.
  if (target->tell) {
    invited.insert(id);
    return target->Tell(packets::ClanInvitation({r.player.Id(), r.player.body.name, ClanName}));
  }
  world.After(ThinkingSeconds, *target, [this, unit](Actor& guest) { Enlist(guest.body, unit); });
}

void Clans::TellMember(Request r) {
  r.fields.D();
  const Member* member = Find(r.fields.S(NameLimit));
  if (!member) return r.Refuse();
  const Unit& unit = *std::ranges::find(Units, member->unit, &Unit::type);
  r.player.Tell(packets::ClanMemberDetails(
      {member->unit, member->rank, member->record.name, member->title, unit.name, member->partner}));
}

void Clans::TellPower(Request r) {
  r.fields.D();
  const Member* member = Find(r.fields.S(NameLimit));
  if (!member) return r.Refuse();
  r.player.Tell(packets::ClanMemberPower({member->rank, PrivilegesOf(member->rank), member->record.name}));
}

void Clans::ChangeRank(Request r) {
  const std::string name = r.fields.S(NameLimit);
  const std::int32_t rank = r.fields.D();
  Answer(r, Privilege::ManageRanks, name, [rank](Member& member) { member.rank = rank; });
}

// The link is stored by name on both sides, so setting and clearing have to touch both members.
// The second is found here, while Answer() finds the first and checks the privilege; the rosters
// it sends then show both as sponsored or not.
void Clans::LinkAcademy(Request r) {
  const bool set = r.fields.D() != 0;
  const std::string first = r.fields.S(NameLimit), second = r.fields.S(NameLimit);
  Member* other = Find(second);
  if (!other) return r.Refuse();
  Answer(r, Privilege::MasterRights, first, [&](Member& member) {
    member.partner = set ? other->record.name : "";
    other->partner = set ? member.record.name : "";
  });
}

void AddClans(World& world) { world.Add<Clans>(); }

}  // namespace orvessa::sandbox
