/*
 * Lets a player raise a skill step by step along an enchanting route, paying with spellbooks and
 * skill points. The client asks for a skill's routes, then for the price and chance of one step,
 * then for the step itself. The feature keeps no state between these requests: ReadStep checks the
 * step anew against the player's current one each time. The progress itself lies in the player's
 * skillSteps, which Enchant changes.
 */
#include <algorithm>

#include "sample_game/items.h"
#include "sandbox/inventory/bag.h"
#include "sandbox/packets/inventory_packets.h"
#include "sandbox/packets/packet_fields.h"
#include "sandbox/services/luck.h"
#include "sandbox/world/skills.h"
#include "sandbox/world/world.h"
#include "state/skill_enchant/skill_enchant_requests.h"

namespace orvessa::sandbox {
namespace {

using packets::Words;

// The chance falls by 14 with each step: 92, 78, 64 and so on. The points rise by 20: 20, 40, 60.
constexpr int FirstChance = 92, ChanceLostWithAStep = 14, WholeChance = 100, PointsForAStep = 20;

// Skill enchanting: Olm improves a skill along a route, in exchange for books.
class SkillEnchanting final : public Feature {
 public:
  explicit SkillEnchanting(World& world) : Feature(world) {
    world.OnBypass("enchant_skills", [](const Command& c) { TellSkills(c.player); });
    world.On(SkillEnchantRequest::Info, [](Request r) {
      const sample::Skill* skill = sample::FindSkill(r.fields.D());
      skill && skill->IsEnchantable() ? TellRoutes(r.player, *skill) : r.Refuse();
    });
    world.On(SkillEnchantRequest::Detail, [](Request r) {
      const Step step = ReadStep(r);
      step.skill ? TellDetails(r.player, step) : r.Refuse();
    });
    world.On(SkillEnchantRequest::Enchant, [this](Request r) { Enchant(r); });
  }

 private:
  // One step as the client asked for it. The chance and the price are derived from its type and
  // its number on the route, so the details shown and the enchanting itself use the same figures.
  struct Step {
    std::int32_t type = 0;
    const sample::Skill* skill = nullptr;  // null for a step that is not the next of its route
    int level = 0, subLevel = 0;

    int Number() const { return EnchantStepOf(subLevel); }
    // Step 3 has a chance of 92 - 14 * 2 = 64 out of 100, unless the type is Immortal, which gets
    // the whole 100.
    int Chance() const {
      return type == SkillEnchantType::Immortal ? WholeChance : FirstChance - ChanceLostWithAStep * (Number() - 1);
    }
    int Books() const { return type == SkillEnchantType::Normal ? 1 : type == SkillEnchantType::Blessed ? 3 : 10; }
    int Points() const { return type == SkillEnchantType::Immortal ? 0 : PointsForAStep * Number(); }
  };

  // Returns the sublevel that follows on the given route. A skill at step 3 of that route gets
  // step 4; on a route other than its current one the count begins at step 1. The result may lie
  // past the last step, so callers check it with IsOpenTo.
  static int NextOf(const Actor& player, const sample::Skill& skill, int route) {
    const int now = Skills::StepOf(player, skill);
    return sample::EnchantSubLevel(route, EnchantRouteOf(now) == route ? EnchantStepOf(now) + 1 : 1);
  }
  static bool IsOpenTo(int subLevel) { return EnchantStepOf(subLevel) <= sample::EnchantSteps; }

  static Step ReadStep(Request r) {
    // The initializers run in order, so the type is read before the skill's id.
    Step step{.type = r.fields.D(), .skill = sample::FindSkill(r.fields.D())};
    step.level = r.fields.H();
    step.subLevel = r.fields.H();
    // The first test guards the others from a null skill. The sublevel must be exactly the one
    // that NextOf gives for its route, so steps can be neither skipped nor repeated.
    const bool fits = step.skill && step.skill->IsEnchantable() && IsOpenTo(step.subLevel) &&
                      step.subLevel == NextOf(r.player, *step.skill, EnchantRouteOf(step.subLevel));
    // A null skill is the sign of a refused step. The other fields keep what the client sent, so
    // callers must test the skill first.
    if (!fits) step.skill = nullptr;
    return step;
  }

  // Lists the enchanted skills. When there are none, the player chooses from the client's own list.
  static void TellSkills(const Actor& player) {
    std::vector<KnownSkill> enchanted = Skills::KnownTo(player);
    std::erase_if(enchanted, [](const KnownSkill& skill) { return skill.subLevel == 0; });
    WireWriter w = packets::Begin(SkillEnchantOpcode::List).D(0).D(int(enchanted.size()));
    for (const KnownSkill& skill : enchanted) w.D(skill.id).H(skill.level).H(skill.subLevel);
    player.Tell(w.Bytes());
  }

  static void TellRoutes(const Actor& player, const sample::Skill& skill) {
    const std::vector<KnownSkill> known = Skills::KnownTo(player);
    const int level = std::ranges::find(known, skill.id, &KnownSkill::id)->level;
    // An enchanted skill stays on its route.
    const int now = Skills::StepOf(player, skill);
    // Collected before writing, because the packet carries the number of steps ahead of the steps.
    std::vector<int> steps;
    for (const sample::EnchantRoute& route : sample::EnchantRoutes()) {
      const int next = NextOf(player, skill, route.number);
      if ((now == 0 || EnchantRouteOf(now) == route.number) && IsOpenTo(next)) steps.push_back(next);
    }
    WireWriter w = packets::Begin(SkillEnchantOpcode::Routes);
    w.D(skill.id).H(level).H(now).D(!steps.empty()).D(0).D(int(steps.size()));
    for (const int step : steps) w.H(level).H(step);
    player.Tell(w.Bytes());
  }

  static void TellDetails(const Actor& player, const Step& step) {
    player.Tell(packets::Begin(SkillEnchantOpcode::Details)
                    .D(step.type)
                    .D(step.skill->id)
                    .H(step.level)
                    .H(step.subLevel)
                    .Q(step.Points())
                    .D(step.Chance())
                    .D(1)
                    .D(sample::item::Spellbook)
                    .D(step.Books())
                    .Bytes());
  }

  // Books and points are spent whether the step succeeds or fails.
  void Enchant(Request r) {
    const Step step = ReadStep(r);
    // A reference, so the new value lands in the player's own stats. Missing points count as 0.
    auto& points = r.player.body.characterStats.skillPoints;
    // The books are taken last, so a bad step or a lack of points leaves them in the bag.
    if (!step.skill || points.value_or(0) < step.Points() ||
        !world.Get<Bag>().Take(r.player, sample::item::Spellbook, step.Books()))
      return r.Refuse();
    points = points.value_or(0) - step.Points();
    // Turns a chance out of 100 into the scale of Luck. Multiplying first matters: in whole
    // numbers 64 / 100 would already be 0.
    const bool good = world.Get<Luck>().Smiles(step.Chance() * Luck::Certain / WholeChance);
    if (good) r.player.skillSteps[step.skill->id] = step.subLevel;
    // A failed Normal step erases the whole entry, so failing step 4 also loses steps 1 to 3. With
    // the other types the skill stays where it was.
    if (!good && step.type == SkillEnchantType::Normal) r.player.skillSteps.erase(step.skill->id);
    world.Show(r.player);
    r.player.Tell(packets::SkillList(Skills::KnownTo(r.player)));
    r.player.Tell(Words(SkillEnchantOpcode::Result, {good}));
    // Sent after the change, so the player sees the step that is now next.
    TellRoutes(r.player, *step.skill);
  }
};

}  // namespace

void AddSkillEnchanting(World& world) { world.Add<SkillEnchanting>(); }

}  // namespace orvessa::sandbox
