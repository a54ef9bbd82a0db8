/*
 * Handles the clan's wars and its alliance. Requests by name or id are resolved with FindClan()
 * and lead to DeclareWar(), EndWar() or the alliance methods, which change the lists of clan ids
 * kept here. What the roster shows of this, the war flag and the alliance's name and id, lives in
 * Clans, so a change is copied there and sent with TellAll(). Joining the miners takes two steps:
 * InviteToMiners() remembers the player, and his answer leads to JoinMiners().
 */
#include <algorithm>

#include "runtime/text.h"
#include "sandbox/community/clans.h"
#include "sandbox/community/other_clans.h"
#include "sandbox/packets/clan_packets.h"
#include "sandbox/packets/message_packets.h"
#include "sandbox/packets/packet_fields.h"
#include "sandbox/packets/social_packets.h"
#include "sandbox/packets/spoken.h"
#include "sandbox/world/world.h"
#include "state/clan/clan_relation_requests.h"
#include "state/clan_development/clan_development_requests.h"
#include "state/friends/social_requests.h"
#include "state/messages/message_ids.h"

namespace orvessa::sandbox {
namespace {

using Opcode = ClanRelationRequest;

constexpr int NameLimit = 64;
constexpr double ThinkingSeconds = 0.5;
constexpr const char* MinersAlliance = "Горный союз";

// Wars and the alliance. Command: "invite-ally" asks the player's clan into the alliance of the miners.
class ClanRelations final : public Feature {
 public:
  explicit ClanRelations(World& world) : Feature(world) {
    world.On(SocialRequest::PledgeInfo, [this](Request r) { TellIdentity(r); });
    // Tab 0 lists the clans that the own clan declared war on, any other value those that declared
    // war on it. The first field is skipped.
    world.On(Opcode::WarList, [this](Request r) {
      r.fields.D();
      const int tab = r.fields.D();
      std::vector<std::string> names;
      for (const std::int32_t id : tab == 0 ? declared : attackers) names.emplace_back(FindClan(id)->name);
      r.player.Tell(packets::ClanWars(tab, names));
    });
    world.On(Opcode::DeclareWar, [this](Request r) { DeclareWar(r, FindClan(r.fields.S(NameLimit))); });
    world.On(Opcode::StopWar, [this](Request r) { EndWar(r, FindClan(r.fields.S(NameLimit))); });
    world.On(Opcode::SurrenderWar, [this](Request r) { EndWar(r, FindClan(r.fields.S(NameLimit))); });
    world.On(ClanDevelopmentRequest::EnemyList, [this](Request r) { TellEnemies(r.player); });
    // The list is sent after a refusal too, so the player sees the state as it really is.
    // EnemyDelete works the same way but names the clan by id.
    world.On(ClanDevelopmentRequest::EnemyRegister, [this](Request r) {
      DeclareWar(r, FindClan(r.fields.SS(NameLimit)));
      TellEnemies(r.player);
    });
    world.On(ClanDevelopmentRequest::EnemyDelete, [this](Request r) {
      EndWar(r, FindClan(r.fields.D()));
      TellEnemies(r.player);
    });
    world.On(Opcode::AllyInfo, [this](Request r) { TellAlliance(r.player); });
    world.On(Opcode::JoinAlly, [this](Request r) { InviteClan(r); });
    world.On(Opcode::DismissAllyClan, [this](Request r) {
      const std::string name = r.fields.S(NameLimit);
      std::erase_if(allies, [&](std::int32_t id) { return packets::IsNamed(FindClan(id)->name, name); });
    });
    world.On(Opcode::LeaveAlly, [this](Request r) { EndAlliance(r.player); });
    world.On(Opcode::DissolveAlly, [this](Request r) { EndAlliance(r.player); });
    // The player has to be the one invited last, and the answer uses the invitation up, so
    // accepting a second time does nothing.
    world.On(Opcode::AnswerAlly, [this](Request r) {
      if (r.fields.D() == 1 && invited == r.player.Id()) JoinMiners(r.player);
      invited = 0;
    });
    world.OnBypass("alliance", [this](const Command& c) { DiscussAlliance(c); });
    world.OnCommand("invite-ally", [this](const Command& c) { InviteToMiners(c.player); });
  }

 private:
  Clans& Own() const { return world.Get<Clans>(); }

  // The rowers stand in both lists, so that war is mutual, while the hunters' is one-sided. Actors
  // named like the leader of another clan get its id, which InviteClan() needs to recognise them.
  void Populate() override {
    allies = {TarClan};
    declared = {RowersClan};
    attackers = {RowersClan, HuntersClan};
    for (auto& [id, actor] : world.Actors()) {
      for (const OtherClan& clan : OtherClans) {
        if (packets::IsNamed(clan.leader, actor.body.name)) actor.body.clanId = clan.id;
      }
    }
  }

  // An id that belongs to no clan gets no reply. The alliance's name is given for the own clan
  // alone.
  void TellIdentity(Request r) {
    const std::int32_t id = r.fields.D();
    if (id == Clans::ClanId)
      return r.player.Tell(packets::ClanIdentity({Clans::ServerId, id, Clans::ClanName, Own().allyName}));
    if (const OtherClan* clan = FindClan(id))
      r.player.Tell(packets::ClanIdentity({Clans::ServerId, id, clan->name, ""}));
  }

  // The privilege is checked before the clan, so a player without it is refused whatever name he
  // typed.
  void DeclareWar(Request r, const OtherClan* clan) {
    if (!Own().Allows(r.player, ClanPrivilege::War)) return r.Refuse();
    if (!clan) return r.player.Tell(MessageId::NoSuchClan);
    // The allies count only while the alliance has a name; ids in the list without one do not
    // prevent a war.
    if (!Own().allyName.empty() && std::ranges::count(allies, clan->id))
      return r.player.Tell(MessageId::NoWarWithAllies);
    // Keeps the list free of duplicates, so a repeated declaration sends the message again but
    // adds no second row.
    if (!std::ranges::count(declared, clan->id)) declared.push_back(clan->id);
    r.player.Tell(MessageId::WarDeclared, {{.text = packets::Spoken(clan->name)}});
    TellOfWar();
  }

  // Ends the war in both directions. After peace with the rowers in the starting state, the
  // hunters are still among the attackers, so the clan stays at war.
  void EndWar(Request r, const OtherClan* clan) {
    if (!clan || !Own().Allows(r.player, ClanPrivilege::War)) return r.Refuse();
    for (auto* list : {&declared, &attackers}) std::erase(*list, clan->id);
    r.player.Tell(MessageId::WarEnded, {{.text = packets::Spoken(clan->name)}});
    TellOfWar();
  }

  // The flag is derived from the two lists and has to be set again after a change to either;
  // TellAll() then carries it to the players.
  void TellOfWar() {
    Own().atWar = !declared.empty() || !attackers.empty();
    Own().TellAll();
  }

  void TellEnemies(const Actor& player) const {
    std::vector<ClanEnemy> rows;
    for (const std::int32_t id : declared) {
      const OtherClan& clan = *FindClan(id);
      const auto stronger = std::ranges::count_if(OtherClans, [&](const auto& c) { return c.points > clan.points; });
      // The rank counts the own clan too, the comparison adding 1 when it is ahead: two stronger
      // clans and a higher own reputation give 1 + 2 + 1 = 4.
      rows.push_back({int(1 + stronger + (Own().reputation > clan.points)), id, clan.name, clan.leader});
    }
    player.Tell(packets::ClanEnemies(rows));
  }

  void TellAlliance(const Actor& player) const {
    if (Own().allyName.empty()) return player.Tell(MessageId::NoAlliance);
    AllianceInfo alliance{.name = Own().allyName, .leaderClan = Clans::ClanName, .leaderName = Own().LeaderName()};
    // Has to come before the head clan is looked up: leaderName still holds the own leader here
    // and may be replaced just below.
    alliance.clans.push_back({Clans::ClanName, alliance.leaderName, Own().level, Own().Size(), 5});
    if (const OtherClan* head = FindClan(Own().allyId)) {
      alliance.leaderClan = head->name;
      alliance.leaderName = head->leader;
    }
    for (const std::int32_t id : allies) {
      const OtherClan& clan = *FindClan(id);
      // A third of the members, rounded down, is shown as online: 31 members give 10.
      alliance.clans.push_back({clan.name, clan.leader, clan.level, clan.members, clan.members / 3});
    }
    for (const AllianceClan& clan : alliance.clans) {
      alliance.total += clan.total;
      alliance.online += clan.online;
    }
    player.Tell(packets::Alliance(alliance));
  }

  // The target must be an actor whose clan is one of OtherClans. Its id is captured instead of the
  // pointer, because the actor may be gone when the delay ends; then nothing happens.
  void InviteClan(Request r) {
    Actor* leader = world.Find(r.fields.D());
    if (!Own().Leads(r.player) || !leader || !FindClan(leader->body.clanId)) return r.Refuse();
    r.player.Tell(MessageId::AllianceOffered, {{.text = leader->body.name}});
    world.After(ThinkingSeconds, r.player, [this, id = leader->Id()](Actor& player) {
      Actor* guest = world.Find(id);
      if (!guest) return;
      guest->body.allyId = Clans::ClanId;
      allies.push_back(guest->body.clanId);
      world.Show(*guest);
      TellAlliance(player);
    });
  }

  // Serves both leaving and dissolving. An empty name is what marks the lack of an alliance, so
  // allyId can keep its old value: Clans and TellAlliance() test the name first.
  void EndAlliance(const Actor& player) {
    if (!Own().Leads(player)) return;
    Own().allyName.clear();
    allies.clear();
    Own().TellAll();
  }

  void DiscussAlliance(const Command& c) {
    const auto say = [&](std::string_view words, std::string_view link = {}, std::string_view caption = {}) {
      c.player.Tell(packets::NpcAnswer(c.player.targetId, words, link, caption));
    };
    if (!Own().Leads(c.player)) return say("Об альянсах я говорю с главами кланов.");
    if (!Own().allyName.empty()) return say("Союзники у вас есть. Все дела с ними — в окне «Клан».");
    // The first visit has no word and gets the offer. Its link leads back here with one, which
    // goes on to the invitation.
    if (c.Word(0, "").empty()) return say("Рудокопы ищут союзников. Позвать их главу?", "alliance miners", "Позови");
    say("Их глава ждёт твоего слова.");
    InviteToMiners(c.player);
  }

  void InviteToMiners(const Actor& player) {
    invited = player.Id();
    player.Tell(packets::AllianceInvitation({1, MinersAlliance, FindClan(MinersClan)->leader}));
  }

  // Checks leadership and alliance again, since "invite-ally" invites without asking about either
  // and both can change before the answer. The list is replaced, not extended, so the miners are
  // then the only ally.
  void JoinMiners(const Actor& player) {
    if (!Own().Leads(player) || !Own().allyName.empty()) return;
    Own().allyName = MinersAlliance;
    Own().allyId = MinersClan;
    allies = {MinersClan};
    Own().TellAll();
    TellAlliance(player);
  }

  // The ids must be known to FindClan(), because several methods here use its result without a
  // null check.
  std::vector<std::int32_t> declared, attackers, allies;  // clans
  std::int32_t invited = 0;                               // the player whose answer the miners await
};

}  // namespace

void AddClanRelations(World& world) { world.Add<ClanRelations>(); }

}  // namespace orvessa::sandbox
