/*
 * Runs skills from the request to their effects. Cast checks the request and lets the world bring
 * the caster into reach, Begin spends mp and sets the times, Launch picks the victims, and Land
 * applies effects, healing and damage. A Casting is copied from step to step and names its target
 * by id, because actors are looked up again after each wait. `readyAt` and the player's
 * `castingUntil` decide when the next cast may start. `effects` holds what lasts on each actor,
 * and Tick ends it and lets the idle recover.
 */
#include "sandbox/world/skills.h"

#include "runtime/numbers.h"
#include "sample_game/abnormal_states.h"
#include "sample_game/classes.h"
#include "sample_game/messages.h"
#include "sandbox/packets/combat_packets.h"
#include "sandbox/packets/inventory_packets.h"
#include "sandbox/packets/message_packets.h"
#include "sandbox/world/postures.h"
#include "sandbox/world/world.h"
#include "state/combat/combat_opcodes.h"
#include "state/inventory/inventory_opcodes.h"

namespace orvessa::sandbox {
namespace {

namespace message = sample::message;
namespace skill = sample::skill;
using sample::SkillTarget;
using sample::SkillUse;

// KnownTo walks this list, so a skill has to stand here to be shown to a player, even when he has
// learned it from a mentor.
constexpr int Taught[] = {skill::Strike,        skill::Whirl,        skill::Arrow,      skill::Bolt,
                          skill::Stun,          skill::GroundFire,   skill::Guard,      skill::Heal,
                          skill::Vigil,         skill::Tailwind,     skill::Blessing,   skill::Crystallize,
                          skill::WeaponMastery, skill::DwarvenCraft, skill::CommonCraft};
constexpr int LevelsToASkillLevel = 20, NoReuseGroup = -1;
constexpr double RecoverySeconds = 3, RecoveredShare = 0.02, SittingFactor = 3;
// A projectile is launched this long before the end of its cast, which is when it hits.
constexpr double FlightSeconds = 0.4;
constexpr int LongestBlow = 100;
// Effects that others can see on the actor. The rest appear only in the actor's own list.
constexpr std::pair<int, int> SeenEffects[] = {{skill::Stun, sample::abnormal::Stunned},
                                               {skill::GroundFire, sample::abnormal::Burning}};

// Returns 0 for a skill that the player does not know. Only mages know the spark from the start; a mentor teaches it to
// everybody.
int LevelOf(const Actor& player, const sample::Skill& skill) {
  // The higher of two levels counts, up to the skill's last one. A player of level 45 has 1 + 45 /
  // 20 = 3 by himself; if he has learned level 4, he gets 4.
  const bool own =
      std::ranges::count(Taught, skill.id) > 0 && (skill.id != skill::Bolt || sample::IsMystic(player.body.classId));
  const auto learned = player.learnedSkills.find(skill.id);
  return std::min(skill.levels, std::max(own ? 1 + player.body.level / LevelsToASkillLevel : 0,
                                         learned == player.learnedSkills.end() ? 0 : learned->second));
}

SystemMessageArgument SkillArgument(int id, int level) {
  return {.type = SystemMessageArgument::Skill, .id = id, .level = level};
}

}  // namespace

Skills::Skills(World& world) : Feature(world) {
  world.On(InventoryRequestOpcode::Skills, [](Request r) { r.player.Tell(packets::SkillList(KnownTo(r.player))); });
  world.On(InventoryRequestOpcode::Cast, [this](Request r) { Cast(r.player, r.fields.D()); });
  world.On(InventoryRequestOpcode::CastAtGround, [this](Request r) {
    // The place comes before the skill id on the wire, so it cannot be read inside the call below.
    const WorldPosition place = WorldPosition::Read(r.fields);
    Cast(r.player, r.fields.D(), place);
  });
  world.On(CombatRequestOpcode::Dispel, [this](Request r) {
    // Read only to get to the skill id after it. The effect is always removed from the player who
    // asks.
    r.fields.D();
    RemoveEffect(r.player, r.fields.D());
  });
  world.OnCommand("cast", [this](const Command& c) { Cast(c.player, c.Number(0)); });
  // "effect SKILL [SECONDS [WHOM]]"
  world.OnCommand("effect", [this, &world](const Command& c) {
    // Without SECONDS the time is 0, which AddEffect takes as no end.
    AddEffect(c.words.size() > 2 ? world.Named(c.Rest(2), c.player) : c.player, c.Number(0), 1, c.Number(1, 0));
  });
}

int Skills::StepOf(const Actor& player, const sample::Skill& skill) {
  const auto step = player.skillSteps.find(skill.id);
  return step == player.skillSteps.end() ? 0 : step->second;
}

std::vector<KnownSkill> Skills::KnownTo(const Actor& player) {
  std::vector<KnownSkill> known;
  for (const int id : Taught) {
    const sample::Skill& skill = *sample::FindSkill(id);
    const int level = LevelOf(player, skill);
    if (level == 0) continue;
    known.push_back({.id = id,
                     .level = std::uint16_t(level),
                     .subLevel = std::uint16_t(StepOf(player, skill)),
                     .reuseGroup = NoReuseGroup,
                     .passive = skill.use == SkillUse::Passive,
                     .enchantable = skill.IsEnchantable()});
  }
  return known;
}

void Skills::Entered(Actor& player) {
  player.Tell(packets::SkillList(KnownTo(player)));
  if (effects.contains(player.Id())) ShowEffects(player);
}

// Returns the message that tells why the cast is impossible, or nothing when it is allowed. Only a
// skill aimed at an enemy has its target checked, so the other kinds may come with a null one.
std::optional<int> Skills::Refusal(const Actor& player, const sample::Skill& skill, const Actor* target) {
  // Indexing adds a zero entry for a skill that was never cast, and that counts as ready.
  if (world.Now() < readyAt[{player.Id(), skill.id}] || world.Now() < player.castingUntil) return message::NotReady;
  if (player.body.mp < skill.mp) return message::NotEnoughMp;
  if (skill.target != SkillTarget::Enemy) return std::nullopt;
  if (!target || target->body.dead) return message::NoTarget;
  return target->body.attackable ? std::nullopt : std::optional<int>(message::NotAFoe);
}

bool Skills::CanCast(const Actor& player, const sample::Skill& skill) {
  return !Refusal(player, skill, world.Find(player.targetId));
}

void Skills::Cast(Actor& player, int skillId, std::optional<WorldPosition> place) {
  const sample::Skill* skill = sample::FindSkill(skillId);
  const int level = skill ? LevelOf(player, *skill) : 0;
  if (level == 0 || skill->use == SkillUse::Passive || player.body.dead) return player.Tell(packets::ActionFailed());
  Actor* target = world.Find(player.targetId);
  // Toggles skip these checks, so neither mp nor reuse time holds them back.
  const std::optional<int> reason = skill->use == SkillUse::Toggle ? std::nullopt : Refusal(player, *skill, target);
  if (reason == message::NotReady) {
    player.Tell(*reason, {SkillArgument(skillId, level)});  // its button shows this, too
  } else if (reason) {
    player.Tell(packets::ScreenText({.systemMessageId = *reason}));
  }
  // StandUp comes after the other checks, so that a refused cast leaves a sitting player where he
  // is.
  if (reason || !StandUp(world, player)) return player.Tell(packets::ActionFailed());
  if (skill->use == SkillUse::Toggle) return Toggle(player, skillId, level);

  const bool atFriend = skill->target == SkillTarget::Friend && target && !target->body.isNpc && !target->body.dead;
  // This must come before the next line, which makes the caster the target of every ground skill:
  // the fire is meant for the place of the chosen target.
  if (skill->target == SkillTarget::Ground && !place) place = (target ? *target : player).body.position;
  // A friendly skill falls back to the caster when the target is missing, dead or an NPC. An enemy
  // skill keeps its target, which Refusal has found to exist.
  if (skill->target != SkillTarget::Enemy && !atFriend) target = &player;
  const Casting casting{*skill, level, target->Id(), place};
  // Measured between the edges of the bodies: a range of 600 with radii of 9 and 8 gives 617.
  const double reach = skill->range + player.body.collisionRadius + target->body.collisionRadius;
  world.Approach(player, *target, reach, [this, casting](Actor& caster, Actor&) { Begin(caster, casting); }, place);
}

// Casts at level 1 without asking whether the player knows the skill or stands in reach. Mp is
// filled and the reuse time dropped first, because Begin applies Refusal again; an enemy skill
// still needs a proper target.
void Skills::Perform(Actor& player, int skillId) {
  const sample::Skill* skill = sample::FindSkill(skillId);
  if (!skill || skill->use == SkillUse::Passive) throw ArgumentError("No such skill is cast");
  if (skill->use == SkillUse::Toggle) return Toggle(player, skillId, 1);
  world.Interrupt(player);
  world.Heal(player, 0, player.body.maxMp);
  readyAt.erase({player.Id(), skillId});
  const Actor* target = world.Find(player.targetId);
  const auto place =
      skill->target == SkillTarget::Ground ? std::optional((target ? *target : player).body.position) : std::nullopt;
  Begin(player, {*skill, 1, skill->target == SkillTarget::Enemy ? player.targetId : player.Id(), place});
}

void Skills::Toggle(Actor& player, int skillId, int level) {
  if (HasEffect(player, skillId)) return RemoveEffect(player, skillId);
  Flash(player, skillId, level);
  AddEffect(player, skillId, level, 0);
}

// Shows the skill with no cast or reuse time, and with the actor as its own target.
void Skills::Flash(const Actor& actor, int skillId, int level) const {
  const WorldPosition at = actor.body.position;
  world.TellAll(packets::SkillUse({actor.Id(), actor.Id(), skillId, level, 0, NoReuseGroup, 0, at, at}));
}

void Skills::Begin(Actor& player, Casting casting) {
  const sample::Skill& skill = casting.skill;
  const Actor* target = world.Find(casting.targetId);
  // Checked again, as the walk into reach takes time in which the target may die or the mp be
  // spent.
  if (player.body.dead || Refusal(player, skill, target)) return player.Tell(packets::ActionFailed());
  if (player.body.moving) world.Halt(player);
  // Also identifies this cast: the callback below goes on only if the value is still the same. The
  // reuse time counts from the start of the cast, not from its end.
  player.castingUntil = world.Now() + skill.castMilliseconds / 1000.0;
  readyAt[{player.Id(), skill.id}] = world.Now() + skill.reuseMilliseconds / 1000.0;
  world.Heal(player, 0, -skill.mp);
  const bool harms = skill.target == SkillTarget::Enemy || skill.target == SkillTarget::Ground;
  // Each feature may multiply the strength, so factors of 2 and 1.5 make it three times as great.
  // Magic that neither harms nor heals leaves them unasked.
  if (skill.magic && (harms || skill.kind == sample::SkillKind::Heal)) {
    for (const auto& feature : world.Features()) casting.strength *= feature->Empowers(player);
  }
  world.TellAll(packets::SkillUse({player.Id(), casting.targetId, skill.id, casting.level, skill.castMilliseconds,
                                   NoReuseGroup, skill.reuseMilliseconds, player.body.position,
                                   casting.place.value_or(target->body.position)}));
  player.Tell(packets::Gauge({player.Id(), CombatGauge::Cast, skill.castMilliseconds, skill.castMilliseconds}));
  player.Tell(message::Used, {SkillArgument(skill.id, casting.level)});
  // Only an enemy skill with a range above 100 has a projectile. With a cast of 1.5 seconds it is
  // launched after 1.1 and lands at 1.5.
  const double flight = skill.target == SkillTarget::Enemy && skill.range > LongestBlow ? FlightSeconds : 0;
  world.After(skill.castMilliseconds / 1000.0 - flight, player,
              [this, casting, flight, until = player.castingUntil](Actor& caster) {
                if (caster.castingUntil == until) Launch(caster, casting, flight);  // else interrupted
              });
}

// A skill with one target returns it unchecked and leaves that to Land. An area is searched at the
// moment of launch, around the place or else the caster; height does not count, and an actor
// exactly at the radius is hit.
std::vector<std::int32_t> Skills::Victims(const Actor& player, const Casting& casting) {
  const SkillTarget kind = casting.skill.target;
  if (kind != SkillTarget::AroundSelf && kind != SkillTarget::Ground) return {casting.targetId};
  std::vector<std::int32_t> victims;
  for (const auto& [id, actor] : world.Actors()) {
    const double distance = HorizontalDistance(actor.body.position, casting.place.value_or(player.body.position));
    if (actor.body.attackable && !actor.body.dead && distance <= casting.skill.radius) victims.push_back(id);
  }
  return victims;
}

void Skills::Launch(Actor& player, const Casting& casting, double flight) {
  const std::vector<std::int32_t> victims = Victims(player, casting);
  // A whirl without victims is still shown, with its caster as the target.
  const bool vain = victims.empty() && casting.skill.target == SkillTarget::AroundSelf;
  world.TellAll(
      packets::SkillLaunch({player.Id(), casting.skill.id, casting.level, vain ? std::vector{player.Id()} : victims}));
  if (flight == 0) return Land(player, casting, victims);
  // Waits for the rest of the cast. The victims stay those found at launch, even if they move out
  // of the area meanwhile.
  world.After(player.castingUntil - world.Now(), player,
              [this, casting, victims](Actor& caster) { Land(caster, casting, victims); });
}

void Skills::Land(Actor& player, const Casting& casting, const std::vector<std::int32_t>& victims) {
  const sample::Skill& skill = casting.skill;
  // The fraction is cut off: a power of 55 at strength 1.5 gives 82.
  const int power = skill.Power(casting.level) * casting.strength;
  for (const std::int32_t id : victims) {
    Actor* victim = world.Find(id);
    if (!victim || victim->body.dead) continue;
    // Added before the damage, because Died clears an actor's effects; added after a fatal blow,
    // it could stay on the dead.
    if (skill.seconds > 0) AddEffect(*victim, skill.id, casting.level, skill.seconds);
    if (skill.kind == sample::SkillKind::Heal) world.Heal(*victim, power);
    if (victim->body.attackable) world.Hurt(*victim, power, &player);
    // This holds back new casts through Refusal. It also breaks a cast under way, whose callback
    // no longer finds its own end time.
    if (skill.id == skill::Stun) victim->castingUntil = world.Now() + skill.seconds;
  }
}

// Goes by the entry alone, so an effect whose time is up still counts until the next Tick.
bool Skills::HasEffect(const Actor& actor, int skillId) const {
  return effects.contains(actor.Id()) && effects.at(actor.Id()).contains(skillId);
}

void Skills::AddEffect(Actor& actor, int skillId, int level, int seconds) {
  // The same skill again replaces the entry, so its time starts anew and does not add up.
  effects[actor.Id()][skillId] = {level, seconds > 0 ? std::optional(world.Now() + seconds) : std::nullopt};
  ShowEffects(actor);
}

void Skills::RemoveEffect(Actor& actor, int skillId) {
  if (effects[actor.Id()].erase(skillId) > 0) ShowEffects(actor);
}

EffectList Skills::EffectsOn(std::int32_t actorId) {
  EffectList list;
  for (const auto& [id, effect] : effects[actorId]) {
    // Rounded up, so 2.1 seconds are shown as 3. An effect that is over but not yet removed by
    // Tick comes to 0 or less and is left out.
    const int seconds =
        effect.until ? TruncateTo<int>(std::ceil(*effect.until - world.Now())) : PlayerEffect::Unlimited;
    if (!effect.until || seconds > 0)
      list.push_back({.skillId = id, .level = std::uint16_t(effect.level), .durationSeconds = seconds});
  }
  return list;
}

void Skills::ShowEffects(Actor& actor) {
  actor.Tell(packets::PlayerEffects(EffectsOn(actor.Id())));

  IdList seen;
  for (const auto& [skillId, state] : SeenEffects) {
    if (HasEffect(actor, skillId)) seen.push_back(state);
  }
  // Everybody is told only when the visible states change. `seen` follows the order of
  // SeenEffects, so equal states always make equal lists.
  if (seen == *actor.body.CombatVisuals().abnormalEffects) return;
  actor.body.CombatVisuals().SetAbnormalEffects(seen);
  world.TellAll(packets::AbnormalVisuals(actor.Id(), seen));
}

void Skills::Died(Actor& victim, Actor*) {
  effects[victim.Id()].clear();
  ShowEffects(victim);
}

void Skills::Tick() {
  for (auto& [id, own] : effects) {
    const auto over = [this](const auto& entry) { return entry.second.until && *entry.second.until <= world.Now(); };
    // Effects run out for actors who are not in the world as well; they just have nobody to show
    // it to.
    if (std::erase_if(own, over) > 0 && world.Find(id)) ShowEffects(*world.Find(id));
  }
  if (world.Now() < nextRecovery) return;
  nextRecovery = world.Now() + RecoverySeconds;
  for (auto& [id, actor] : world.Actors()) {
    const WorldEntity& body = actor.body;
    // Recovery is for the living who are not fighting and lack hp or mp.
    if (body.dead || actor.foeId != 0 || (body.hp == body.maxHp && body.mp == body.maxMp)) continue;
    const double share = RecoveredShare * (body.sitting ? SittingFactor : 1);
    // Rounded up, so that even a small maximum gains at least 1. Of 110 hp, 2.2 becomes 3 each
    // time, and 6.6 becomes 7 for one who sits.
    world.Heal(actor, std::ceil(body.maxHp * share), std::ceil(body.maxMp * share));
  }
}

void AddSkills(World& world) { world.Add<Skills>(); }

}  // namespace orvessa::sandbox
