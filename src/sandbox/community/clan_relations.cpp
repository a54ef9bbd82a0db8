#include <algorithm>

#include "runtime/text.h"
#include "sandbox/community/clans.h"
#include "sandbox/community/other_clans.h"
#include "sandbox/packets/clan_packets.h"
#include "sandbox/packets/packet_fields.h"
#include "sandbox/packets/social_packets.h"
#include "sandbox/packets/spoken.h"
#include "sandbox/world/world.h"
#include "state/clan/clan_relation_requests.h"
#include "state/friends/social_requests.h"

namespace orvessa::sandbox {
namespace {

using Opcode = ClanRelationRequest;

constexpr int NameLimit = 64;
constexpr double ThinkingSeconds = 0.5;
constexpr int NoSuchClan = 234, WarDeclared = 1562, WarEnded = 1567, NoAlliance = 465, AllyAsked = 511, OwnAlly = 1569;

// Wars and the alliance. Command: "invite-ally" asks the player's clan into the alliance of the miners.
class ClanRelations final : public Feature {
 public:
  explicit ClanRelations(World& world) : Feature(world) {
    world.On(SocialRequest::PledgeInfo, [this](Request r) { TellIdentity(r); });
    world.On(Opcode::WarList, [this](Request r) {
      r.fields.D();
      const int tab = r.fields.D();
      r.player.Tell(packets::ClanWars(tab, tab == 0 ? declared : attackers));
    });
    world.On(Opcode::DeclareWar, [this](Request r) { DeclareWar(r); });
    world.On(Opcode::StopWar, [this](Request r) { EndWar(r); });
    world.On(Opcode::SurrenderWar, [this](Request r) { EndWar(r); });
    world.On(Opcode::AllyInfo, [this](Request r) { TellAlliance(r.player); });
    world.On(Opcode::JoinAlly, [this](Request r) { InviteClan(r); });
    world.On(Opcode::DismissAllyClan, [this](Request r) {
      const std::string name = r.fields.S(NameLimit);
      std::erase_if(allies, [&](std::int32_t id) { return packets::IsNamed(FindClan(id)->name, name); });
    });
    world.On(Opcode::LeaveAlly, [this](Request r) { EndAlliance(r.player); });
    world.On(Opcode::DissolveAlly, [this](Request r) { EndAlliance(r.player); });
    world.On(Opcode::AnswerAlly, [](Request) {});
    world.OnCommand("invite-ally", [](const Command& c) {
      c.player.Tell(packets::AllianceInvitation({1, "Горный союз", FindClan(MinersClan)->leader}));
    });
  }

 private:
  Clans& Own() const { return world.Get<Clans>(); }

  void Populate() override {
    allies = {TarClan};
    declared = {FindClan(RowersClan)->name};
    attackers = {FindClan(RowersClan)->name, FindClan(HuntersClan)->name};
    for (auto& [id, actor] : world.Actors()) {
      for (const OtherClan& clan : OtherClans) {
        if (packets::IsNamed(clan.leader, actor.body.name)) actor.body.clanId = clan.id;
      }
    }
  }

  void TellIdentity(Request r) {
    const std::int32_t id = r.fields.D();
    if (id == Clans::ClanId)
      return r.player.Tell(packets::ClanIdentity({Clans::ServerId, id, Clans::ClanName, Own().allyName}));
    if (const OtherClan* clan = FindClan(id))
      r.player.Tell(packets::ClanIdentity({Clans::ServerId, id, clan->name, ""}));
  }

  void DeclareWar(Request r) {
    const OtherClan* clan = FindClan(r.fields.S(NameLimit));
    if (!Own().Allows(r.player, MainClanPrivilege::War)) return r.Refuse();
    if (!clan) return r.player.Tell(NoSuchClan);
    if (!Own().allyName.empty() && std::ranges::count(allies, clan->id)) return r.player.Tell(OwnAlly);
    if (!std::ranges::count(declared, clan->name)) declared.push_back(clan->name);
    r.player.Tell(WarDeclared, {{.text = packets::Spoken(clan->name)}});
  }

  void EndWar(Request r) {
    const std::string name = r.fields.S(NameLimit);
    if (!Own().Allows(r.player, MainClanPrivilege::War)) return r.Refuse();
    for (auto* list : {&declared, &attackers})
      std::erase_if(*list, [&](const std::string& each) { return packets::IsNamed(each, name); });
    r.player.Tell(WarEnded, {{.text = name}});
  }

  void TellAlliance(const Actor& player) const {
    if (Own().allyName.empty()) return player.Tell(NoAlliance);
    MainAllianceInfo alliance{.name = Own().allyName, .leaderClan = Clans::ClanName, .leaderName = Own().LeaderName()};
    alliance.clans.push_back({Clans::ClanName, alliance.leaderName, Own().level, Own().Size(), 5});
    for (const std::int32_t id : allies) {
      const OtherClan& clan = *FindClan(id);
      alliance.clans.push_back({clan.name, clan.leader, clan.level, clan.members, clan.members / 3});
    }
    for (const MainAllianceClan& clan : alliance.clans) {
      alliance.total += clan.total;
      alliance.online += clan.online;
    }
    player.Tell(packets::Alliance(alliance));
  }

  void InviteClan(Request r) {
    Actor* leader = world.Find(r.fields.D());
    if (!Own().Leads(r.player) || !leader || !FindClan(leader->body.clanId)) return r.Refuse();
    r.player.Tell(AllyAsked, {{.text = leader->body.name}});
    world.After(ThinkingSeconds, r.player, [this, id = leader->Id()](Actor& player) {
      Actor* guest = world.Find(id);
      if (!guest) return;
      guest->body.allyId = Clans::ClanId;
      allies.push_back(guest->body.clanId);
      world.Show(*guest);
      TellAlliance(player);
    });
  }

  void EndAlliance(const Actor& player) {
    if (!Own().Leads(player)) return;
    Own().allyName.clear();
    Own().TellAll();
  }

  std::vector<std::string> declared, attackers;
  std::vector<std::int32_t> allies;
};

}  // namespace

void AddClanRelations(World& world) { world.Add<ClanRelations>(); }

}  // namespace orvessa::sandbox
