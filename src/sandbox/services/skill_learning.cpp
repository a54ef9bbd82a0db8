#include <algorithm>

#include "sample_game/items.h"
#include "sandbox/inventory/bag.h"
#include "sandbox/packets/inventory_packets.h"
#include "sandbox/packets/packet_fields.h"
#include "sandbox/world/skills.h"
#include "sandbox/world/world.h"
#include "state/skill_learning/skill_learning_requests.h"

namespace orvessa::sandbox {
namespace {

namespace skill = sample::skill;

// The next level of a skill costs its price as often as that level says.
struct Lesson {
  int skillId;
  std::int64_t skillPoints;
  int itemId;
  std::int64_t itemCount;
};
constexpr Lesson Lessons[] = {
    {skill::Strike, 150, sample::item::Spellbook, 1}, {skill::Arrow, 120, sample::item::GullFeather, 5},
    {skill::Bolt, 180, sample::item::Ostra, 400},     {skill::Heal, 200, sample::item::Wormwood, 3},
    {skill::Whirl, 260, sample::item::Spellbook, 2},  {skill::WeaponMastery, 90, sample::item::Ostra, 250},
};

struct Offer {
  const Lesson& lesson;
  int level;
  std::int64_t SkillPoints() const { return lesson.skillPoints * level; }
};

// The mentor teaches the next level of what somebody knows.
class SkillLearning final : public Feature {
 public:
  explicit SkillLearning(World& world) : Feature(world) {
    world.OnBypass("learn_skills", [](const Command& c) { TellOffers(c.player); });
    world.On(SkillLearningRequest::Info, &SkillLearning::TellDetails);
    world.On(SkillLearningRequest::Acquire, [this](Request r) { Teach(r); });
    world.OnCommand("sp", [&world](const Command& c) {
      c.player.body.characterStats.skillPoints = c.Number(0);
      world.Show(c.player);
    });
  }

 private:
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

  static void TellDetails(Request r) {
    const int skillId = r.fields.D(), level = r.fields.D();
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
    const std::optional<Offer> offer = Asked(r.player, skillId, level);
    std::int64_t left = r.player.body.characterStats.skillPoints.value_or(0);
    const bool taught = offer && left >= offer->SkillPoints() &&
                        world.Get<Bag>().Take(r.player, offer->lesson.itemId, offer->lesson.itemCount);
    if (taught) {
      r.player.body.characterStats.skillPoints = left - offer->SkillPoints();
      r.player.learnedSkills[skillId] = level;
      world.Show(r.player);
      r.player.Tell(packets::SkillList(Skills::KnownTo(r.player), skillId));
    }
    r.player.Tell(packets::Begin(SkillLearningOpcode::Result).D(skillId).D(level).C(!taught).D(0).Bytes());
    if (taught) TellOffers(r.player);
  }
};

}  // namespace

void AddSkillLearning(World& world) { world.Add<SkillLearning>(); }

}  // namespace orvessa::sandbox
