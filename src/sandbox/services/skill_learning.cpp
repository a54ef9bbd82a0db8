/*
 * Teaches skills to single players and to the clan, one level at a time. Both kinds share the Info
 * and Acquire requests, whose type field decides the path. A player's offers are computed from the
 * skills already known and paid with skill points and items; the clan's levels are kept in
 * clanLevels and paid with reputation and the leader's money. Requests are checked against the
 * next level again, whatever list was sent before. After a successful lesson a fresh list follows.
 */
#include <algorithm>

#include "sample_game/items.h"
#include "sandbox/community/clans.h"
#include "sandbox/inventory/bag.h"
#include "sandbox/packets/inventory_packets.h"
#include "sandbox/packets/message_packets.h"
#include "sandbox/packets/packet_fields.h"
#include "sandbox/world/skills.h"
#include "sandbox/world/world.h"
#include "state/skill_learning/skill_learning_requests.h"

namespace orvessa::sandbox {
namespace {

namespace skill = sample::skill;

// A skill that the mentor teaches. The prices are multiplied by the new level.
struct Lesson {
  int skillId;
  std::int64_t skillPoints;
  int itemId;
  std::int64_t itemCount;
};
// The offers are listed in the order of this table.
constexpr Lesson Lessons[] = {
    {skill::Strike, 150, sample::item::Spellbook, 1}, {skill::Arrow, 120, sample::item::GullFeather, 5},
    {skill::Bolt, 180, sample::item::Ostra, 400},     {skill::Heal, 200, sample::item::Wormwood, 3},
    {skill::Whirl, 260, sample::item::Spellbook, 2},  {skill::WeaponMastery, 90, sample::item::Ostra, 250},
};

// Skills for a clan. It pays with its reputation and its leader's money; both prices are multiplied by the level.
constexpr int ClanSkills[] = {skill::FirstClanSkill, skill::FirstClanSkill + 1, skill::FirstClanSkill + 2};
// Prices of the first level. The third costs 45'000 reputation and 1'500 money.
constexpr int ClanReputation = 15'000, ClanMoney = 500;

// One lesson at the level that the player would learn next. It refers to an entry of Lessons,
// which lives as long as the program, so an offer may outlast the vector it came from.
struct Offer {
  const Lesson& lesson;
  int level;
  // Heal at level 3 costs 200 * 3 = 600 points.
  std::int64_t SkillPoints() const { return lesson.skillPoints * level; }
};

// Teaching of skills. The mentor teaches players the next level of their skills, the herald those of the clan.
class SkillLearning final : public Feature {
 public:
  explicit SkillLearning(World& world) : Feature(world) {
    world.OnBypass("learn_skills", [](const Command& c) { TellOffers(c.player); });
    world.OnBypass("learn_clan_skills", [this, &world](const Command& c) {
      if (world.Get<Clans>().Leads(c.player)) return TellClanOffers(c.player);
      c.player.Tell(packets::NpcPage(c.player.targetId,
                                     "<html><body><p>Об этом я говорю только с главой клана.</p></body></html>"));
    });
    world.On(SkillLearningRequest::Info, [this](Request r) { TellDetails(r); });
    world.On(SkillLearningRequest::Acquire, [this](Request r) { Teach(r); });
    world.OnCommand("sp", [&world](const Command& c) {
      // Replaces the points with the given number instead of adding to them.
      c.player.body.characterStats.skillPoints = c.Number(0);
      world.Show(c.player);
    });
  }

 private:
  // Builds the lessons open to the player: level 1 of a skill not yet known, otherwise the level
  // after the known one. A skill at its highest level is left out. Each skill in Lessons must
  // exist in the sample data, because the result of FindSkill is used without a test.
  static std::vector<Offer> OffersFor(const Actor& player) {
    const std::vector<KnownSkill> known = Skills::KnownTo(player);
    std::vector<Offer> offers;
    for (const Lesson& lesson : Lessons) {
      const auto at = std::ranges::find(known, lesson.skillId, &KnownSkill::id);
      const int next = at == known.end() ? 1 : at->level + 1;
      if (next <= sample::FindSkill(lesson.skillId)->levels) offers.push_back({lesson, next});
    }
    return offers;
  }

  // Finds the offer for exactly this skill and level. A level that is already known, or that skips
  // one, matches nothing and gives nullopt.
  static std::optional<Offer> Asked(const Actor& player, int skillId, int level) {
    for (const Offer& offer : OffersFor(player)) {
      if (offer.lesson.skillId == skillId && offer.level == level) return offer;
    }
    return std::nullopt;
  }

  static void TellOffers(const Actor& player) {
    const std::vector<Offer> offers = OffersFor(player);
    if (offers.empty()) return player.Tell(packets::Words(SkillLearningOpcode::NoSkills, {}));
    WireWriter w = packets::Begin(SkillLearningOpcode::TypedList);
    w.H(AcquireType::Skills).H(int(offers.size()));
    for (const Offer& offer : offers)
      w.D(offer.lesson.skillId).H(offer.level).H(offer.level).C(player.body.level).Q(offer.SkillPoints()).C(1);
    player.Tell(w.Bytes());
  }

  // A skill without an entry has not been learned, so its next level is 1.
  int NextClanLevel(int skillId) const {
    const auto known = clanLevels.find(skillId);
    return known == clanLevels.end() ? 1 : known->second + 1;
  }

  // The test against ClanSkills comes first, so an id from the client reaches FindSkill only if it
  // is in that table.
  bool CanTeachClan(int skillId, int level) const {
    return std::ranges::count(ClanSkills, skillId) > 0 && level == NextClanLevel(skillId) &&
           level <= sample::FindSkill(skillId)->levels;
  }

  // Sends the clan's list, which does not name its type.
  void TellClanOffers(const Actor& player) const {
    // The rows go into a writer of their own, because their number stands before them in the
    // packet and is known only after the loop.
    WireWriter rows;
    int count = 0;
    for (const int id : ClanSkills) {
      const int level = NextClanLevel(id);
      // The id and the level are right by construction here, so this leaves out just the skills at
      // their highest level.
      if (!CanTeachClan(id, level)) continue;
      rows.D(id).D(level).Q(ClanReputation * level).C(0).C(0).C(0);
      rows.C(1).D(Bag::Money).Q(ClanMoney * level).C(0);
      ++count;
    }
    player.Tell(packets::Begin(SkillLearningOpcode::List).H(count).B(rows.Bytes()).Bytes());
  }

  void TeachClan(Request r, int skillId, int level) {
    Clans& clans = world.Get<Clans>();
    // The order matters. CanTeachClan bounds the level before it is multiplied, and the money is
    // taken last, so a refusal for any other reason costs nothing.
    if (!clans.Leads(r.player) || !CanTeachClan(skillId, level) || clans.reputation < ClanReputation * level ||
        !world.Get<Bag>().Take(r.player, Bag::Money, ClanMoney * level))
      return r.player.Tell(packets::Begin(SkillLearningOpcode::Result).D(skillId).D(level).C(1).D(0).Bytes());
    // Reached only with the money paid and enough reputation, so both prices are charged together.
    clans.Spend(ClanReputation * level);
    clanLevels[skillId] = level;
    TellClanOffers(r.player);
  }

  void TellDetails(Request r) const {
    // The skill comes before the level, and the type is read after both. Teach reads its level in
    // another format.
    const int skillId = r.fields.D(), level = r.fields.D();
    if (r.fields.D() == AcquireType::Clan) {
      if (!CanTeachClan(skillId, level)) return r.Refuse();
      WireWriter w = packets::Begin(SkillLearningOpcode::Details);
      w.D(skillId).D(level).Q(ClanReputation * level).D(AcquireType::Clan);
      return r.player.Tell(w.D(1).D(0).D(Bag::Money).Q(ClanMoney * level).D(0).Bytes());
    }
    const std::optional<Offer> offer = Asked(r.player, skillId, level);
    if (!offer) return r.Refuse();
    r.player.Tell(packets::Begin(SkillLearningOpcode::TypedDetails)
                      .D(skillId)
                      .D(level)
                      .Q(offer->SkillPoints())
                      .H(r.player.body.level)
                      .H(0)
                      .D(1)
                      .D(offer->lesson.itemId)
                      .Q(offer->lesson.itemCount)
                      .D(0)
                      .Bytes());
  }

  void Teach(Request r) {
    const int skillId = r.fields.D(), level = r.fields.H();
    // This field is not used, but it must be read to reach the type behind it.
    r.fields.H();
    if (r.fields.D() == AcquireType::Clan) return TeachClan(r, skillId, level);
    const std::optional<Offer> offer = Asked(r.player, skillId, level);
    std::int64_t left = r.player.body.characterStats.skillPoints.value_or(0);
    // The item is taken last, and only if the offer exists and the points suffice. If the taking
    // fails, the points stay untouched.
    const bool taught = offer && left >= offer->SkillPoints() &&
                        world.Get<Bag>().Take(r.player, offer->lesson.itemId, offer->lesson.itemCount);
    if (taught) {
      r.player.body.characterStats.skillPoints = left - offer->SkillPoints();
      // Stored before the messages below, which are built from the player's known skills.
      r.player.learnedSkills[skillId] = level;
      world.Show(r.player);
      r.player.Tell(packets::SkillList(Skills::KnownTo(r.player), skillId));
    }
    // The flag is 0 for success and 1 for failure, as in the clan's refusal.
    r.player.Tell(packets::Begin(SkillLearningOpcode::Result).D(skillId).D(level).C(!taught).D(0).Bytes());
    if (taught) TellOffers(r.player);
  }

  // One map for the whole feature, not one for each player.
  std::map<int, int> clanLevels;  // levels of the skills that the clan has learned
};

}  // namespace

void AddSkillLearning(World& world) { world.Add<SkillLearning>(); }

}  // namespace orvessa::sandbox
