/*
 * Casts the skills marked on the shortcuts while the server's hunt is not active. A tick starts at
 * most one action: a self-buff under way comes first, then sweeping, then the other buffs. Casts
 * are detached, and whether a buff worked is judged by its effect appearing, not by a reply. What
 * is remembered about tries, corpses and the self-buff lives in `stay`, which starts afresh when
 * the player's object id changes.
 */
#include "inventory/auto_hunt/auto_use.h"

#include "data/tables/skill_tables.h"
#include "runtime/log.h"
#include "session/senders/inventory_senders.h"
#include "state/combat/combat_skill_cooldowns.h"
#include "state/combat/combat_store.h"
#include "state/combat/player_effects.h"
#include "state/inventory/automation.h"

namespace orvessa {
namespace {

using Catalog = AutoUseOutsideFarmCatalog;

// The subtraction and the product are done in double, since either could overflow 32 bits.
double Squared(std::int32_t a, std::int32_t b) { return (double(a) - b) * (double(a) - b); }
double FlatSquared(WorldPosition a, WorldPosition b) { return Squared(a.x, b.x) + Squared(a.y, b.y); }

}  // namespace

void AutoUse::StepAutoUseOutsideFarm() {
  const double now = slot.Now();
  if (now < nextTick) return;
  nextTick = now + AutoUseTickSeconds;
  const WorldEntity* player = slot.Player();
  if (!player || !slot.Online() || !Stores().combat) return;
  // Another character starts with no failures or tries, and the entry delay counts from here.
  if (player->objectId != stay.playerId) stay = {player->objectId, now};
  if (now - stay.since < AutoUseEntryDelaySeconds) return;
  RefreshAutoUseSkills();
  const bool hunting = Stores().automation.HasSettings() && Stores().automation.Settings().active;
  if (hunting || skills.empty() || player->dead || player->fakeDeath || player->sitting || player->Mounted() ||
      player->HasStoreSign())
    return stay.selfBuff.reset();
  // The self-buff runs even while the player is busy, because it has to watch its own selection
  // and cast. The other steps wait until nothing is pending.
  if (!StepSelfBuff() && !Busy() && !StepAutoSweep()) StepAutoBuffs();
}

void AutoUse::RefreshAutoUseSkills() {
  // The exchange stores the new revision and returns the old one, so the list is rebuilt only
  // after the shortcuts have changed.
  if (const std::int64_t revision = slot.Bag().ShortcutsRevision();
      std::exchange(shortcutsRevision, revision) == revision)
    return;
  skills.clear();
  for (const auto& [index, cell] : *slot.Bag().Shortcuts()) {
    if (cell.kind != ShortcutKind::Skill || !cell.autoUse || !AutomationRequests::IsRegularCombatPosition(index))
      continue;
    const int kind = Catalog::Kind(cell.id);
    // A skill on two shortcuts is listed once. The list keeps the order of the shortcuts, which is
    // also the order in which buffs are tried.
    if (kind != Catalog::None && std::ranges::count(skills, cell.id, &AutoUseSkill::id) == 0)
      skills.push_back({cell.id, kind});
  }
}

// Returns null for the player, for an unknown id and for a dead actor.
const WorldEntity* AutoUse::LivingOther(std::int32_t id) const {
  const WorldEntity* actor = id == stay.playerId ? nullptr : Stores().world.Find(id);
  return actor && !actor->dead ? actor : nullptr;
}

bool AutoUse::Fighting() const {
  const WorldEntity* target = LivingOther(Stores().TargetId());
  return combat.Attacking() || (target && target->isNpc && target->attackable && combat.Engaged(target->objectId));
}

// The server closes a service when its NPC is no longer the target, so the target must not change then.
bool AutoUse::NpcServiceOpen() const {
  using enum GameWindowKind;
  static constexpr GameWindowKind Services[] = {Dialogue,         Commerce,     MultiSell,       Henna,
                                                SkillAcquisition, SkillEnchant, MerchantPreview, Freight,
                                                Augment,          Manor,        Teleport,        ClassTree};
  return combat.Shopping() || std::ranges::count(Services, slot.windows.Window()) > 0;
}

bool AutoUse::HasOwnEffect(std::int32_t skillId, bool endless) const {
  // A negative duration marks an effect without end. For a toggle only such an effect counts as
  // switched on.
  return std::ranges::any_of(*Stores().playerEffects.Effects(), [=](const PlayerEffect& effect) {
    return effect.skillId == skillId && (!endless || effect.durationSeconds < 0);
  });
}

bool AutoUse::AutoUseReady(std::int32_t skillId) const {
  const KnownSkill* skill = slot.Bag().FindSkill(skillId);
  return skill && skill->IsUsable() && !slot.reuse.SkillReuseLeft(*skill).Running() &&
         !Stores().cooldowns.CastBusy(skillId, slot.Now());
}

Task<> AutoUse::AutoCast(std::int32_t skillId) {
  // Recorded before the send, so the request counts from the moment it is made.
  Stores().cooldowns.CastRequested(skillId, slot.Now());
  try {
    if (!co_await senders::CastSkill(*slot.Client().session, skillId, /*control=*/false))
      throw IoError("The request did not leave");
  } catch (const Error& error) {
    LogWarning("OVAutoUse cast ", skillId, " failed: ", error.what());
  }
}

void AutoUse::CastBuff(std::int32_t skillId) {
  stay.tracks[skillId].castAt = slot.Now();
  AutoCast(skillId).Detach();
}

// Returns whether the skill should be cast now. If the effect of a cast does not appear, the cast has failed, and the
// next try is delayed.
bool AutoUse::Due(const AutoUseSkill& skill) {
  // With a cast at second 100 and no effect by 108, the next try comes at 114 at the earliest. The
  // first two failures wait 6 seconds each, later ones 120. A toggle is given up after two
  // failures, until its effect is seen or a new stay begins.
  AutoUseTrack& track = stay.tracks[skill.id];
  const bool toggle = skill.kind == Catalog::Toggle;
  if (HasOwnEffect(skill.id, /*endless=*/toggle)) {
    // A visible effect also clears the count of failures.
    track = {};
    return false;
  }
  if (track.castAt) {
    if (slot.Now() < *track.castAt + AutoUseEffectWaitSeconds) return false;
    track.castAt.reset();
    track.retryAt =
        slot.Now() + (++track.failures < AutoUseQuickRetries ? AutoUseRetrySeconds : AutoUseLongRetrySeconds);
  }
  return !(toggle && track.failures >= AutoUseToggleFailures) && slot.Now() >= track.retryAt && AutoUseReady(skill.id);
}

void AutoUse::StepAutoBuffs() {
  for (const AutoUseSkill& skill : skills) {
    if (skill.kind == Catalog::Sweep || !Due(skill)) continue;
    if (skill.kind != Catalog::BuffOnPlayer || Stores().TargetId() == stay.playerId) return CastBuff(skill.id);
    // Taking the target away now would disturb the fight or the service. Later skills in the list
    // may not need the target, so the loop goes on.
    if (Fighting() || NpcServiceOpen()) continue;
    // Only the selection starts here; StepSelfBuff() casts on a later tick and uses the saved id
    // to restore the target.
    stay.selfBuff = SelfBuff{skill.id, Stores().TargetId(), slot.Now()};
    return combat.AutoSelect(stay.playerId);
  }
}

// Waits for the selection, sends the cast, then waits for its end. After sending, the step is over
// once a cast was seen and has ended, or when none has begun within 1.2 seconds.
bool AutoUse::StepSelfBuff() {
  if (!stay.selfBuff) return false;
  SelfBuff& buff = *stay.selfBuff;
  const double waited = slot.Now() - buff.phaseStarted;
  if (buff.sent) {
    // Remembers a cast once seen, as it is no longer visible when it has finished.
    buff.castSeen |= combat.Casting();
    if (!Busy() && (buff.castSeen || waited >= SelfBuffCastStartSeconds)) FinishSelfBuff();
  } else if (Stores().TargetId() != stay.playerId) {
    // Giving up returns false, so the rest of the tick can be used for something else.
    if (waited >= SelfBuffSelectSeconds) stay.selfBuff.reset();
    return stay.selfBuff.has_value();
  } else if (!Busy() && AutoUseReady(buff.skill)) {
    buff.sent = true;
    // Restarts the clock, so the time spent on selecting does not count against the start of the
    // cast.
    buff.phaseStarted = slot.Now();
    CastBuff(buff.skill);
  } else if (!Busy()) {
    FinishSelfBuff();
  }
  return true;
}

void AutoUse::FinishSelfBuff() {
  const std::int32_t restore = std::exchange(stay.selfBuff, std::nullopt)->restore;
  // If the target is no longer the player, someone has chosen another one, and that choice stays.
  if (Stores().TargetId() == stay.playerId && LivingOther(restore) && combat.Presented(restore))
    combat.AutoSelect(restore);
}

bool AutoUse::StepAutoSweep() {
  const auto sweep = std::ranges::find_if(skills, [this](const AutoUseSkill& skill) {
    return skill.kind == Catalog::Sweep && slot.Bag().FindSkill(skill.id);
  });
  if (sweep == skills.end() || NpcServiceOpen()) return false;
  // Forgets monsters that have risen again with the same id, so that they can be swept again.
  std::erase_if(stay.sweepTries,
                [this](const auto& tried) { return !Stores().world.lifecycle.Deaths().Find(tried.first); });
  const std::int32_t targetId = Stores().TargetId();
  if (SweepableCorpse(targetId)) {
    // The corpse is already the target, so the tick is held until the skill is ready, and the
    // buffs wait.
    if (!AutoUseReady(sweep->id)) return true;
    ++stay.sweepTries[targetId];
    AutoCast(sweep->id).Detach();
    return true;
  }
  const std::int32_t corpse = NearestSweepableCorpse();
  const WorldEntity* target = LivingOther(targetId);
  // A living monster, or another living target under attack, is not given up for a corpse.
  if (!corpse || (target && ((target->isNpc && target->attackable) || combat.Attacking()))) return false;
  // The cast follows on a later tick, when the corpse has become the target.
  combat.AutoSelect(corpse);
  return true;
}

bool AutoUse::SweepableCorpse(std::int32_t id) const {
  const DeathOptions* death = Stores().world.lifecycle.Deaths().Find(id);
  const WorldEntity* corpse = Stores().world.Find(id);
  if (!death || !death->sweepable || !corpse || !corpse->isNpc || !corpse->dead || !combat.Presented(id)) return false;
  if (stay.sweepTries.contains(id) && stay.sweepTries.at(id) >= AutoSweepAttempts) return false;
  const WorldPosition own = slot.Player()->position;
  // The range includes height, so both sides are squares: 600 becomes 360000.
  return FlatSquared(own, corpse->position) + Squared(own.z, corpse->position.z) <= Squared(AutoSweepRange, 0);
}

// Returns 0 if there is none. Corpses are compared by flat distance, and the first one found wins
// a tie.
std::int32_t AutoUse::NearestSweepableCorpse() const {
  std::int32_t nearest = 0;
  double least = INFINITY;
  for (const auto& [id, death] : Stores().world.lifecycle.Deaths()) {
    if (!SweepableCorpse(id)) continue;
    const double distance = FlatSquared(slot.Player()->position, Stores().world.Find(id)->position);
    if (distance >= least) continue;
    least = distance;
    nearest = id;
  }
  return nearest;
}

}  // namespace orvessa
