#include "sandbox/community/clans.h"

#include "sandbox/community/companions.h"
#include "sandbox/packets/packet_fields.h"
#include "sandbox/packets/social_packets.h"
#include "state/friends/social_requests.h"
#include "state/friends/social_state.h"

namespace orvessa::sandbox {
namespace {

constexpr const char *ClanName = "Фонарщики", *AllianceName = "Береговой союз";
constexpr std::int32_t ServerId = 1, AllianceId = 601, ClanLevel = 5, ClanReputation = 1240;

MainClanMember RecordOf(const WorldEntity& body) {
  return {body.name, body.level,    body.classId,        body.sex,
          body.race, body.objectId, /*sponsored=*/false, /*online=*/true};
}

}  // namespace

Clans::Clans(World& world) : Feature(world) {
  world.On(SocialRequest::Clan, [this](Request r) { TellRoster(r.player); });
  world.On(SocialRequest::PledgeInfo, [](Request r) {
    if (r.fields.D() == ClanId) r.player.Tell(packets::ClanIdentity({ServerId, ClanId, ClanName, AllianceName}));
  });
  world.On(SocialRequest::AnswerClan, [this](Request r) {
    if (invited.erase(r.player.Id()) > 0 && r.fields.D() == 1) SetMember(r.player, true);
  });
  world.OnCommand("clan", [this](const Command& c) { SetMember(c.player, c.Number(0, 1) != 0); });
  world.OnCommand("invite-clan", [this](const Command& c) { Invite(c.player); });
}

void Clans::Invite(Actor& player) {
  const WorldEntity leader = Companions(world).front();
  invited.insert(player.Id());
  player.Tell(packets::ClanInvitation({leader.objectId, leader.name, ClanName}));
}

void Clans::Entered(Actor& player) {
  if (IsMember(player)) SetMember(player, true);
}

void Clans::SetMember(Actor& player, bool member) {
  members.erase(player.Id());
  if (member) {
    members.insert(player.Id());
    player.Tell(packets::Words(SocialOpcode::ClanJoined, {ClanId}));
  }
  player.body.clanId = member ? ClanId : 0;
  player.body.allyId = member ? AllianceId : 0;
  world.Show(player);
  TellRoster(player);
}

void Clans::TellRoster(const Actor& player) const {
  if (!IsMember(player)) return player.Tell(packets::Words(SocialOpcode::NoClan, {}));
  std::vector<MainClanMember> roster;
  for (const WorldEntity& body : Companions(world)) {
    if (body.name != player.body.name) roster.push_back(RecordOf(body));
  }
  roster.push_back(RecordOf(player.body));
  const MainClanOverview overview{.id = ClanId,
                                  .serverId = ServerId,
                                  .level = ClanLevel,
                                  .reputation = ClanReputation,
                                  .allyId = AllianceId,
                                  .allyName = AllianceName};
  player.Tell(packets::ClanRoster(
      MainClan{.name = ClanName, .leader = roster.front().name}.WithOverview(overview).WithMembers(roster)));
}

void AddClans(World& world) { world.Add<Clans>(); }

}  // namespace orvessa::sandbox
