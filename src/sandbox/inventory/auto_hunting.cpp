/*
 * Decides twice a second what players with auto-hunt do next. Configure stores the settings and
 * the place where a hunt starts; Tick lets each living player drink and, if his hunt is active and
 * he is free, calls Hunt, which takes at most one step: pick up, select, cast or attack. Prey
 * decides who may be a target and Due which skill may be cast. The Hunter entries are kept for
 * good: death, teleport and leaving only switch the hunt off.
 */
#include <algorithm>

#include "sandbox/inventory/bag.h"
#include "sandbox/inventory/hunting_rules.h"
#include "sandbox/inventory/shortcut_bars.h"
#include "sandbox/packets/inventory_packets.h"
#include "sandbox/packets/message_packets.h"
#include "sandbox/world/loot.h"
#include "sandbox/world/postures.h"
#include "sandbox/world/route.h"
#include "sandbox/world/skills.h"
#include "sandbox/world/world.h"
#include "state/combat/target_requests.h"
#include "state/inventory/inventory_opcodes.h"
#include "state/inventory/inventory_requests.h"

namespace orvessa::sandbox {
namespace {

constexpr double DecisionSeconds = 0.5, TalkSeconds = 5;
constexpr int ShortRange = 400, LootRange = 300, ArmsLength = 25;
// The order of both enums matters, since the client's target mode and the combat value of a rule
// are compared with these numbers.
enum TargetMode { AnyTarget, Monsters, Characters, Npcs, Counterattack };
enum CombatState { Always, InCombat, OutOfCombat };

// Plays a character according to his settings, marked shortcuts and rules. Uses potions even while not hunting.
class AutoHunting final : public Feature {
 public:
  explicit AutoHunting(World& world) : Feature(world) {
    world.On(InventoryRequestOpcode::AutoPlay, [this](Request r) { Configure(r); });
  }

 private:
  struct Hunter {
    AutoPlaySettings settings;
    WorldPosition middle;
    std::map<int, double> usedAt;  // by skill
    int targetId = 0;              // the last one that was seen, and since when
    double targetSince = 0;
  };

  // Creates the entry on the first visit, and from then on Tick looks after the player's potions.
  void Entered(Actor& player) override { player.Tell(packets::AutoPlaySettings(hunters[player.Id()].settings)); }
  void Leaving(Actor& player) override { hunters[player.Id()].settings.active = false; }

  void Died(Actor& victim, Actor*) override { End(victim); }
  // The hunt is bound to the area around the place where it was started.
  void Teleported(Actor& actor) override { End(actor); }

  void End(Actor& actor) {
    // Asks contains first, because operator[] would add an entry for each actor that dies or
    // teleports.
    if (!hunters.contains(actor.Id()) || !hunters[actor.Id()].settings.active) return;
    Leaving(actor);
    Entered(actor);
    // Long enough to be read after the loading screen of a teleport.
    actor.Tell(packets::ScreenText({.timeMilliseconds = 10000, .text = "Автоохота выключена"}));
  }

  void Configure(Request r) {
    WireReader& in = r.fields;
    const AutoPlaySettings wanted{.options = std::uint16_t(in.H()),
                                  .active = in.C() != 0,
                                  .pickup = in.C() != 0,
                                  .targetMode = std::uint16_t(in.H()),
                                  .shortRange = in.C() != 0,
                                  .potionPercent = in.D(),
                                  .petPotionPercent = in.D(),
                                  .respectfulHunting = in.C() != 0,
                                  .macroIndex = std::uint8_t(in.C())};
    if (!wanted.IsValid()) return r.Refuse();
    Hunter& hunter = hunters[r.player.Id()];
    const bool hunts = hunter.settings.active;
    // New settings during a hunt leave its middle where it was. Copying the target at the start
    // keeps Hunt from taking it for a new choice and waiting for a talk.
    if (!hunts) hunter.middle = r.player.body.position, hunter.targetId = r.player.targetId;
    // CanBegin is asked only at a start, so a running hunt goes on without a new check. Entered
    // then sends the settings as they came out, with active off if the start failed.
    hunter.settings = wanted.WithActive(wanted.active && (hunts || CanBegin(r.player, wanted.pickup)));
    Entered(r.player);
  }

  // Returns true when the player can hunt, or only collect, and makes him stand up for it. Tells him what prevents a
  // fight.
  bool CanBegin(Actor& player, bool collects) {
    if (player.body.dead) return false;
    const bool armed = IsArmed(player);
    if (!armed) player.Tell(packets::ScreenText({.text = "Сражаться нечем: добавьте обычную атаку или навык"}));
    // Standing up comes last, so a player who cannot begin stays seated. One who is unarmed but
    // collects gets the text and begins all the same.
    return (armed || collects) && StandUp(world, player);
  }

  bool IsArmed(const Actor& player) {
    return Attacks(player) || std::ranges::any_of(Skills::KnownTo(player), [&](const KnownSkill& known) {
             return !known.passive && Uses(player, known.id);
           });
  }

  // What the player allows auto-hunt to use: the basic attack, and single skills.
  bool Attacks(const Actor& player) {
    return world.Get<ShortcutBars>().Automatic(player, ShortcutKind::Action, ShortcutBars::BasicAttack);
  }
  bool Uses(const Actor& player, int skillId) {
    return world.Get<HuntingRules>().RuleOf(player, skillId).enabled ||
           world.Get<ShortcutBars>().Automatic(player, ShortcutKind::Skill, skillId);
  }

  void Tick() override {
    if (world.Now() < nextDecision) return;
    nextDecision = world.Now() + DecisionSeconds;
    for (auto& [id, hunter] : hunters) {
      Actor* player = world.Find(id);
      if (!player || player->body.dead) continue;
      // Comes before the conditions for hunting, so potions are also used while he sits, casts or
      // does not hunt.
      Drink(*player, hunter.settings.potionPercent);
      if (hunter.settings.active && !player->body.sitting && !player->errand && world.Now() >= player->castingUntil)
        Hunt(*player, hunter);
    }
  }

  void Drink(Actor& player, int percent) {
    const ShortcutBars::Bar& bar = world.Get<ShortcutBars>().BarOf(player);
    const auto cell = bar.find(SupplyRequests::HpSlot);
    if (cell == bar.end() || !cell->second.autoUse ||
        !SupplyRequests::NeedsPotion(player.body.hp, player.body.maxHp, percent))
      return;
    // The shortcut holds the object id of an item in the bag. Once that item is gone, nothing is
    // found and nothing is drunk.
    const auto potion = std::ranges::find(player.items, cell->second.id, &InventoryItem::objectId);
    if (potion != player.items.end()) world.Get<Bag>().consume(player, potion->itemId);
  }

  void Hunt(Actor& player, Hunter& hunter) {
    const Actor* foe = world.Find(player.targetId);
    if (std::exchange(hunter.targetId, player.targetId) != player.targetId) hunter.targetSince = world.Now();
    // The player may have chosen somebody to talk to.
    if (foe && foe != &player && !foe->body.attackable && world.Now() < hunter.targetSince + TalkSeconds) return;
    const bool armed = IsArmed(player), fights = armed || player.foeId != 0;  // he may also fight by hand
    // From here on foe is a target worth fighting or null. Null lets loot go before the search for
    // the next prey.
    if (foe && !(fights && Prey(player, hunter, *foe))) foe = nullptr;
    if (!foe && hunter.settings.pickup && world.Get<Loot>().PickUpNearest(player, LootRange)) return;
    if (!foe && armed) foe = NearestPrey(player, hunter);
    // Selecting is a step of its own; the first cast or blow follows at a later decision.
    if (foe && foe->Id() != player.targetId) return world.Answer(player, TargetRequests::SelectOnly(foe->Id()));
    if (CastOne(player, hunter, foe)) return;
    if (foe && player.foeId != foe->Id() && Attacks(player)) world.Fight(player, *foe);
  }

  bool Prey(const Actor& player, const Hunter& hunter, const Actor& other) {
    const AutoPlaySettings& settings = hunter.settings;
    if (!other.body.attackable || other.body.dead) return false;
    // An attacker counts as prey whatever mode, range and zone say, so this has to come before
    // those tests.
    if (other.foeId == player.Id()) return true;
    // Characters rejects NPCs, while Monsters and Npcs both reject everyone else. Counterattack
    // rejects all who get this far, which leaves only attackers.
    if (settings.targetMode == Counterattack ||
        (settings.targetMode != AnyTarget && other.body.isNpc == (settings.targetMode == Characters)))
      return false;
    if (settings.respectfulHunting && other.foeId != 0) return false;
    const WorldPosition here = player.body.position, there = other.body.position;
    if (settings.shortRange && HorizontalDistance(here, there) > ShortRange) return false;
    // The zone lies around the start of the hunt, not around the player. The walk must also end
    // within 25 units of the target, which rules out prey that he cannot walk up to.
    return world.Get<HuntingRules>().ZoneOf(player).Contains(hunter.middle, there) &&
           HorizontalDistance(EndOfWalk(here, there), there) <= ArmsLength;
  }

  const Actor* NearestPrey(const Actor& player, const Hunter& hunter) {
    const auto distance = [&](const Actor& other) {
      return HorizontalDistance(player.body.position, other.body.position);
    };
    const Actor* nearest = nullptr;
    for (const auto& [id, other] : world.Actors()) {
      // The distance is compared first, so that Prey with its trial walk runs only for actors
      // nearer than the best so far.
      if ((!nearest || distance(other) < distance(*nearest)) && Prey(player, hunter, other)) nearest = &other;
    }
    return nearest;
  }

  bool Due(const Actor& player, const Hunter& hunter, const sample::Skill& skill, const Actor* foe) {
    if (!Uses(player, skill.id)) return false;
    const HuntingRule& rule = world.Get<HuntingRules>().RuleOf(player, skill.id);
    Skills& skills = world.Get<Skills>();
    const bool offensive = skill.target != sample::SkillTarget::Self && skill.target != sample::SkillTarget::Friend;
    if ((offensive && !foe) || !skills.CanCast(player, skill)) return false;
    // A skill for himself or a friend waits until its effect on the player has ended. An offensive
    // one waits for its effect on the foe only if the rule says so.
    if ((!offensive || rule.values.at("effect")) && skills.HasEffect(offensive ? *foe : player, skill.id)) return false;
    // OutOfCombat fails with a foe and InCombat without one, while Always equals neither.
    if (rule.values.at("combat") == (foe ? OutOfCombat : InCombat)) return false;
    // A skill used at 100 with an interval of 30 is due again from 130. The times are kept when a
    // hunt ends, so a restart does not shorten the wait.
    if (hunter.usedAt.contains(skill.id) && world.Now() < hunter.usedAt.at(skill.id) + rule.values.at("interval"))
      return false;
    const WorldEntity& body = player.body;
    return rule.Admits("hp", body.hp, body.maxHp) && rule.Admits("mp", body.mp, body.maxMp) &&
           (!foe || rule.Admits("target", foe->body.hp, foe->body.maxHp));
  }

  bool CastOne(Actor& player, Hunter& hunter, const Actor* foe) {
    const auto priority = [&](int id) { return world.Get<HuntingRules>().RuleOf(player, id).values.at("priority"); };
    // The lowest priority number wins, and among equals the skill that comes first in the list.
    std::optional<int> first;
    for (const KnownSkill& known : Skills::KnownTo(player)) {
      if (!known.passive && Due(player, hunter, *sample::FindSkill(known.id), foe) &&
          (!first || priority(known.id) < priority(*first)))
        first = known.id;
    }
    if (!first) return false;
    // Noted before the cast and whatever comes of it, so the interval also holds back a skill
    // whose cast fails.
    hunter.usedAt[*first] = world.Now();
    world.Get<Skills>().Cast(player, *first);
    return true;
  }

  std::map<std::int32_t, Hunter> hunters;  // by player
  double nextDecision = 0;
};

}  // namespace

void AddAutoHunting(World& world) { world.Add<AutoHunting>(); }

}  // namespace orvessa::sandbox
