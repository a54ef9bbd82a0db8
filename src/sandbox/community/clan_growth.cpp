/*
 * Answers requests about the clan's progress: its level, missions, contribution, masteries, timed
 * skills, shop and ranking. The constructor ties each request to a handler, which reads the
 * fields, checks rights and cost, changes the state and replies with a packet showing the result.
 * Level and reputation live in Clans, reached through Own(); missions, masteries and running
 * skills are kept here once for the whole clan, not per player. Reputation is paid through
 * Clans::Spend(), and UnlockMasteries() has to run after the level rises or a mastery is learned.
 */
#include <algorithm>

#include "runtime/text.h"
#include "sample_game/items.h"
#include "sandbox/community/clans.h"
#include "sandbox/community/other_clans.h"
#include "sandbox/inventory/bag.h"
#include "sandbox/packets/clan_packets.h"
#include "sandbox/packets/packet_fields.h"
#include "sandbox/world/world.h"
#include "state/clan_development/clan_development_requests.h"
#include "state/clan_development/clan_progression_catalog.h"

namespace orvessa::sandbox {
namespace {

using Opcode = ClanDevelopmentRequest;
using Catalog = ClanProgressionCatalog;
using Mission = ClanMissionProgress;

constexpr int NoticeLimit = 4096;
constexpr int Bought = 0, LevelTooLow = 2, CannotPay = 3;

// The clan's missions, masteries, shop and standing.
class ClanGrowth final : public Feature {
 public:
  explicit ClanGrowth(World& world) : Feature(world) {
    world.On(Opcode::V3Info, [this](Request r) { r.player.Tell(packets::ClanPoints(Standing(), notice)); });
    // The text has to be read before the flag, since fields come out in packet order. A player
    // without the privilege gets no answer and the notice stays as it was.
    world.On(Opcode::SetNotice, [this](Request r) {
      if (!Own().Allows(r.player, ClanPrivilege::ManageRanks)) return;
      notice.text = r.fields.SS(NoticeLimit);
      notice.enabled = r.fields.C() != 0;
      r.player.Tell(packets::ClanAnnouncement(notice));
    });
    world.On(Opcode::LevelUp, [this](Request r) { RaiseLevel(r); });
    world.On(Opcode::MissionInfo, [this](Request r) { TellMissions(r.player); });
    world.On(Opcode::MissionReward, [this](Request r) { RewardMission(r); });
    world.On(Opcode::ContributionInfo,
             [this](Request r) { r.player.Tell(packets::ClanOwnContribution(contribution)); });
    world.On(Opcode::ContributionRank, [this](Request r) { TellContributors(r); });
    // A claim pays fame and then replaces the whole record, so the next claim is tested against
    // the new requirement. The reply goes out whether or not the claim succeeded.
    world.On(Opcode::ContributionReward, [this](Request r) {
      if (contribution.total >= contribution.required) {
        GiveFame(r.player, contribution.reward);
        contribution = {320, 2480, 5000, 1500};
      }
      r.player.Tell(packets::ClanOwnContribution(contribution));
    });
    world.On(Opcode::MasteryInfo, [this](Request r) { r.player.Tell(packets::ClanMasteryStates(masteries)); });
    world.On(Opcode::MasteryLearn, [this](Request r) { LearnMastery(r); });
    // Leads() is tested first because Spend() takes the reputation as soon as it succeeds; the
    // other way round, a request from an ordinary member would cost the clan.
    world.On(Opcode::MasteryReset, [this](Request r) {
      if (Own().Leads(r.player) && Own().Spend(Catalog::MasteryResetCost)) ForgetMasteries();
      r.player.Tell(packets::ClanMasteryStates(masteries));
    });
    world.On(Opcode::SkillInfo, [this](Request r) {
      const std::int32_t skill = r.fields.D();
      r.player.Tell(packets::ClanTimedSkill(skill, SkillOf(skill)));
    });
    world.On(Opcode::SkillActivate, [this](Request r) { ToggleSkill(r); });
    world.On(Opcode::ItemList, [](Request r) { r.player.Tell(packets::ClanShop(Goods)); });
    world.On(Opcode::ItemBuy, [this](Request r) { r.player.Tell(packets::ClanPurchase(Buy(r))); });
    world.On(Opcode::RankingMyInfo, [this](Request r) { r.player.Tell(packets::ClanOwnRank(Standing())); });
    world.On(Opcode::RankingList, [this](Request r) { TellRanking(r.player); });
  }

 private:
  static const std::vector<ClanShopProduct> Goods;

  Clans& Own() const { return world.Get<Clans>(); }

  // Only these missions have a stored state. One that the catalog knows but the map lacks gets a
  // default entry when RewardMission() looks it up.
  void Populate() override {
    missions = {{1101, {.progress = 800, .status = Mission::Ready}},
                {1103, {.progress = 2, .status = Mission::InProgress}},
                {1104, {.progress = 20, .status = Mission::Ready}},
                {1105, {.progress = 5, .status = Mission::Claimed}},
                {1107, {.progress = 0, .status = Mission::Unavailable}},
                {2101, {.progress = 1, .status = Mission::InProgress}}};
    count = {1, 3};
    contribution = {320, 2480, 2000, 1000};
    notice = {"Сбор у маяка в восемь. Фонари проверить заранее.", true};
    ForgetMasteries();
  }

  // The rank is one more than the number of clans with strictly more points, so a tie does not
  // push the clan down: with three clans above and one equal, it is 4.
  ClanStanding Standing() const {
    return {int(1 + std::ranges::count_if(OtherClans, [&](const OtherClan& c) { return c.points > Own().reputation; })),
            Own().reputation};
  }

  // A body without a fame value counts as having 0, so a gift of 1000 leaves it with 1000.
  void GiveFame(Actor& player, std::int32_t amount) {
    player.body.characterStats.fame = player.body.characterStats.fame.value_or(0) + amount;
    world.Show(player);
  }

  // The cost is that of the current level, before it rises. Spend() has already sent the rosters
  // with the old level, so TellAll() is needed again after the increment, and UnlockMasteries()
  // must run after it to see the new level.
  void RaiseLevel(Request r) {
    const std::int32_t cost = Catalog::LevelCost(Own().level);
    if (Own().Leads(r.player) && Own().Spend(cost)) {
      ++Own().level;
      Own().TellAll();
      UnlockMasteries();
    }
    // Read again after the possible raise: on success the reply describes the new level, on
    // refusal the unchanged one.
    const std::int32_t level = Own().level;
    r.player.Tell(packets::ClanLevel(
        Clans::ClanId, {Catalog::LevelCost(level), Catalog::LevelMembers(level), Catalog::LevelElite(level)}));
  }

  // ---- Missions

  void TellMissions(const Actor& player) const {
    player.Tell(packets::ClanMissionRewards(count));
    player.Tell(packets::ClanMissions(missions));
  }

  // Pays for a mission once. It has to be Ready and the count below its limit, and it turns
  // Claimed before the payment, so a repeated request pays nothing. Fame and items go to the
  // player who asks, reputation to the clan.
  void RewardMission(Request r) {
    const std::int32_t id = r.fields.D();
    const Catalog::Mission* mission = Catalog::FindMission(id);
    if (mission && missions[id].status == Mission::Ready && count.done < count.limit) {
      missions[id].status = Mission::Claimed;
      ++count.done;
      // A negative amount makes Spend() add: for a mission worth 200 it gets -200, and a
      // reputation of 500 becomes 700.
      Own().Spend(-mission->reputation);
      GiveFame(r.player, mission->fame);
      for (const auto& [item, amount] : mission->rewards) world.Get<Bag>().Give(r.player, item, amount);
    }
    r.player.Tell(packets::ClanMissions(missions));
    r.player.Tell(packets::ClanMissionRewards(count));
  }

  // The order is fixed, not sorted: the player's row is third for this week and first after the
  // reversal. The last loop overwrites the ranks by position, so a reversed list still counts 1,
  // 2, 3.
  void TellContributors(Request r) const {
    const bool thisWeek = r.fields.C() != 0;
    std::vector<ClanContributor> rows = {{1, 940, 8120, "Торвин"}, {2, 610, 5310, "Лада"}};
    rows.push_back({3, contribution.current, contribution.total, r.player.body.name});
    if (!thisWeek) std::ranges::reverse(rows);
    for (int i = 0; i < std::ssize(rows); ++i) rows[i].rank = i + 1;
    r.player.Tell(packets::ClanContributors(thisWeek, rows));
  }

  // ---- Masteries

  void ForgetMasteries() {
    // Everything is locked first, because UnlockMasteries() can open a mastery but not close one.
    masteries = {.used = 0, .total = 3};
    for (const Catalog::Mastery& each : Catalog::Masteries()) masteries.states[each.id] = ClanMasteries::Locked;
    // SkillOf() looks here before it asks about the mastery, so an entry left behind would keep a
    // skill Active after its mastery was forgotten.
    skills.clear();
    UnlockMasteries();
  }

  // Opens the masteries within reach: the clan has the level, and either the previous or the
  // alternate one is learned, or previous is 0. One pass is enough in any catalog order, because
  // it sets nothing but Open, and Open does not count as learned for the next mastery.
  void UnlockMasteries() {
    const auto learned = [this](std::int32_t id) { return masteries.StateOf(id) == ClanMasteries::Learned; };
    for (const Catalog::Mastery& each : Catalog::Masteries()) {
      const bool reached = each.previous == 0 || learned(each.previous) || learned(each.alternate);
      if (!learned(each.id) && reached && Own().level >= each.level) masteries.states[each.id] = ClanMasteries::Open;
    }
  }

  void LearnMastery(Request r) {
    const std::int32_t id = r.fields.D();
    const Catalog::Mastery* mastery = Catalog::FindMastery(id);
    // Spend() stands last because it deducts: the rank, the Open state and a free point must all
    // be certain before reputation goes. With 3 of 3 points used, the chain stops ahead of it.
    if (mastery && Own().Leads(r.player) && masteries.StateOf(id) == ClanMasteries::Open &&
        masteries.used < masteries.total && Own().Spend(mastery->reputation)) {
      masteries.states[id] = ClanMasteries::Learned;
      ++masteries.used;
      UnlockMasteries();
    }
    r.player.Tell(packets::ClanMasteryStates(masteries));
  }

  // An activated skill is Active with the seconds it has left; the cast drops fractions, so 10.9
  // elapsed seconds count as 10, and the result stops at 0. Its entry stays until ToggleSkill() or
  // ForgetMasteries() removes it. Without an entry the learned mastery decides, and an id outside
  // the catalog is Locked.
  ClanTimedSkillState SkillOf(std::int32_t id) const {
    if (const auto known = skills.find(id); known != skills.end())
      return {.status = ClanTimedSkillState::Active,
              .seconds = std::max(0, Catalog::TimedSkillSeconds - int(world.Now() - known->second))};
    const auto skill = std::ranges::find(Catalog::TimedSkills(), id, &Catalog::TimedSkill::id);
    const bool open =
        skill != Catalog::TimedSkills().end() && masteries.StateOf(skill->mastery) == ClanMasteries::Learned;
    return {.status = open ? ClanTimedSkillState::Available : ClanTimedSkillState::Locked};
  }

  void ToggleSkill(Request r) {
    const std::int32_t id = r.fields.D();
    // Taken once, before either change. If the second test asked SkillOf() again, it would find
    // the skill just switched off to be Available and start it anew.
    const ClanTimedSkillState before = SkillOf(id);
    if (Own().Leads(r.player) && before.status == ClanTimedSkillState::Active) skills.erase(id);
    if (Own().Leads(r.player) && before.status == ClanTimedSkillState::Available) skills[id] = world.Now();
    r.player.Tell(packets::ClanTimedSkill(id, SkillOf(id)));
  }

  // ---- The shop

  int Buy(Request r) {
    // The amount counts purchases, not pieces: 2 of a product whose count is 500 cost two prices
    // and give 1000 pieces. The return value goes out as it is in the ClanPurchase packet, with -1
    // for an item that is not sold.
    const std::int32_t item = r.fields.D(), amount = r.fields.D();
    const auto product = std::ranges::find(Goods, item, &ClanShopProduct::itemId);
    if (product == Goods.end()) return -1;
    if (Own().level < product->level) return LevelTooLow;
    auto& fame = r.player.body.characterStats.fame;
    // Fame is tested before Take(), so when fame is short the money is not touched.
    if (fame.value_or(0) < std::int64_t(product->fame) * amount ||
        !world.Get<Bag>().Take(r.player, Bag::Money, product->ostra * amount))
      return CannotPay;
    fame = fame.value_or(0) - product->fame * amount;
    world.Get<Bag>().Give(r.player, item, product->count * amount);
    world.Show(r.player);
    return Bought;
  }

  // ---- Others

  void TellRanking(const Actor& player) const {
    // Ranks start at 0 and are filled in after the sort, once the positions are known.
    std::vector<ClanRankingRow> rows;
    for (const OtherClan& clan : OtherClans)
      rows.push_back({0, clan.level, clan.members, clan.points, clan.name, clan.leader});
    rows.push_back({0, Own().level, Own().Size(), Own().reputation, Clans::ClanName, Own().LeaderName()});
    std::ranges::sort(rows, std::greater(), &ClanRankingRow::points);
    for (int i = 0; i < std::ssize(rows); ++i) rows[i].rank = i + 1;
    player.Tell(packets::ClanRanking(rows));
  }

  std::map<std::int32_t, Mission> missions;
  ClanMissionCount count;
  ClanContribution contribution;
  ClanMasteries masteries;
  std::map<std::int32_t, double> skills;  // when each was activated
  ClanNotice notice;
};

const std::vector<ClanShopProduct> ClanGrowth::Goods = {
    {sample::item::HealingPotion, 10, ClanShopProduct::Available, 300, 0, 1},
    {sample::item::GreatCourageDraught, 5, ClanShopProduct::Available, 0, 100, 1},
    {sample::item::Soulshot, 500, ClanShopProduct::Available, 900, 50, 3},
    {sample::item::Lantern, 1, ClanShopProduct::Available, 5000, 300, 5},
    {sample::item::TideBlade, 1, 1, 250000, 12000, 9}};

}  // namespace

void AddClanGrowth(World& world) { world.Add<ClanGrowth>(); }

}  // namespace orvessa::sandbox
