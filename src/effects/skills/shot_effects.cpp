/*
 * Turns combat cues for shots into timed layers, on the weapon for a charge and on the target for
 * a hit. ShotHit and ShotCharge filter the cue and pass it to Queue, which calls Try at once and
 * keeps the cue in pendingShots if the answer is NotYet. Retry then repeats Try on the kept cues
 * until they are shown, dropped or too old. Try checks the actors, the age and the readiness of
 * the layers before TryHit or TryCharge chooses a component from the shared library.
 */
#include "effects/skills/shot_effects.h"

#include "actors/actor_state.h"
#include "actors/dressing/avatar_equipment.h"
#include "data/tables/pose_tables.h"
#include "measure/game_performance.h"

namespace orvessa {
namespace {

using EffectData::WeaponShotType;

// The protocol has more grades than there are sets: three of them are S.
int SetOfGrade(int grade) { return grade >= 8 ? 6 : std::clamp(grade, 0, 5); }

// The weapon type comes from the pose of the right hand's item, looked up in the items' table. The
// family name decides only when there is no equipment or the pose has no entry there: a name that
// starts with "Dual" gives a stick in both hands, another weapon only in the right, and fists give
// neither.
WeaponShotType WeaponDraw(const EffectData::Items& items, const WorldEntity& actor, std::string_view family) {
  if (actor.equipment) {
    int pose = WeaponPose::Handness(actor.equipment->Effective(AvatarEquipment::RightHandSlot));
    if (pose < 0) pose = WeaponPose::Handness(actor.equipment->Display(AvatarEquipment::RightHandSlot));
    if (pose >= 0 && pose < std::ssize(items.weaponTypes) && items.weaponTypes[pose]) return *items.weaponTypes[pose];
  }
  if (family.empty() || family == "Hand" || family == "Fist" || family == "DualFist") return {};
  return {.lh = family.starts_with("Dual") ? WeaponShotType::Stick : WeaponShotType::Nothing,
          .rh = WeaponShotType::Stick};
}

}  // namespace

std::optional<int> ShotEffects::GradeOfSkill(int skill) {
  constexpr int FirstGraded = 2150, Grades = 5, Kinds = 3;
  if (skill == 2039 || skill == 2047 || skill == 2061) return 0;
  // The ids form three runs of five, each with grades 1 to 5. Skill 2157 is 7 past the first, 7 %
  // 5 is 2, so its grade is 3.
  if (skill >= FirstGraded && skill < FirstGraded + Kinds * Grades) return 1 + (skill - FirstGraded) % Grades;
  return {};
}

void ShotEffects::Prefetch(const EffectData::Library& library) {
  const EffectData::Items& items = library.GetItems();
  for (const std::optional<EffectData::ShotSet>& set : items.shots.sets) {
    if (!set) continue;
    for (const auto& path : {set->soulStick, set->soulBook, set->spiritStick, set->spiritBook, set->atk, set->atkCr})
      assets.Prefetch(path);
  }
  assets.Prefetch(items.npcShots.soul);
  assets.Prefetch(items.npcShots.spirit);
}

bool ShotEffects::ShotHit(const CombatCue& cue) {
  // Queue comes last because it counts and stores the cue; one that fails an earlier test must
  // leave no trace.
  return cue.kind == CombatCueKind::AttackImpact && !cue.miss && cue.shot == ShotVisualKind::Soulshot && Queue(cue);
}

bool ShotEffects::ShotCharge(const CombatCue& cue) { return cue.kind == CombatCueKind::ShotCharge && Queue(cue); }

bool ShotEffects::Queue(const CombatCue& cue) {
  const Attempt attempt = Try(cue);
  GamePerformance::Increment(attempt == Attempt::Shown     ? "Combat.Shot.Shown"
                             : attempt == Attempt::Dropped ? "Combat.Shot.Dropped"
                                                           : "Combat.Shot.Queued");
  if (attempt == Attempt::NotYet && pendingShots.size() < MaximumPendingShots) pendingShots.push_back(cue);
  return attempt != Attempt::Dropped;
}

void ShotEffects::Retry() {
  // This calls Try and not Queue, which could append to pendingShots while erase_if is walking it.
  std::erase_if(pendingShots, [this](const CombatCue& cue) {
    // The time runs from the start of the cue, not from when it was queued: one that started at
    // 10.0 is tried up to 10.35. A cue that Try itself drops is also counted as expired.
    const Attempt attempt = layers.Frame().now > cue.started + ShotRetrySeconds ? Attempt::Dropped : Try(cue);
    if (attempt == Attempt::NotYet) return false;
    GamePerformance::Increment(attempt == Attempt::Shown ? "Combat.Shot.ShownRetry" : "Combat.Shot.Expired");
    return true;
  });
}

ShotEffects::Attempt ShotEffects::Try(const CombatCue& cue) {
  const bool charge = cue.kind == CombatCueKind::ShotCharge;
  const EffectFrame::Actors actors = layers.Frame().Current(cue);
  // The actors are checked before readiness, so a cue whose actors are gone is dropped instead of
  // waiting for the assets. The release window applies to charges only.
  if (!actors || (charge && layers.Frame().now - cue.started > ReleaseWindowSeconds)) return Attempt::Dropped;
  if (!layers.Ready()) return Attempt::NotYet;
  return charge ? TryCharge(cue, actors.source) : TryHit(cue, actors);
}

ShotEffects::Attempt ShotEffects::TryHit(const CombatCue& cue, const EffectFrame::Actors& actors) {
  const EffectData::ShotSet* set = assets.Shared()->Shots(SetOfGrade(cue.shotGrade));
  if (!set) return Attempt::Dropped;
  const std::string& component = cue.critical && !set->atkCr.empty() ? set->atkCr : set->atk;
  if (component.empty()) return Attempt::Dropped;
  // With the target's id as the revision, hits that start together on different targets make
  // different requests.
  const EffectLayers::Reject reject = layers.Add(
      {.source = actors.source,
       .target = actors.target,
       .kind = LayerKind::Timed,
       .code = LayerRequest::ShotHitCode,
       .revision = cue.targetId,
       .started = cue.started,
       .longest = ShotSeconds},
      {.attach = EffectData::AttachTrail, .component = component, .target = true, .cylinder = true, .scale = 1});
  return reject.empty() ? Attempt::Shown : Attempt::NotYet;
}

ShotEffects::Attempt ShotEffects::TryCharge(const CombatCue& cue, const std::shared_ptr<WorldEntity>& source) {
  constexpr int Right = LayerRequest::ShotChargeCode, Left = LayerRequest::LeftShotChargeCode;
  const EffectData::Library& library = *assets.Shared();
  const EffectData::NpcShots& npc = library.GetItems().npcShots;
  const bool soul = cue.shot == ShotVisualKind::Soulshot;
  const std::optional<int> grade = GradeOfSkill(cue.skillId);
  const EffectData::ShotSet* set = grade ? library.Shots(*grade) : nullptr;
  // A graded skill never falls back to the NPC flash; that one is for skills without a grade.
  if (grade && !set) return Attempt::Dropped;
  // Both hands are cleared of flashes from before this cue, since the new charge may light only
  // one of them and the other would keep its old flash.
  for (const int code : {Right, Left}) layers.RemoveEarlier(*source, code, cue.started);
  if (!set) return Charge(cue, source, Right, EffectData::AttachRightHand, soul ? npc.soul : npc.spirit);

  const auto component = [&](int draw) {
    // A draw that is neither stick nor book gives an empty name, which Charge drops. That is how a
    // hand without a weapon stays dark.
    if (draw == WeaponShotType::Stick) return soul ? set->soulStick : set->spiritStick;
    return draw != WeaponShotType::Book ? std::string() : soul ? set->soulBook : set->spiritBook;
  };
  const ShownActor* shown = layers.Frame().actors->Find(source->objectId);
  const AvatarEquipment* hands = shown ? shown->view.equipment.Get() : nullptr;
  const WeaponShotType draw = WeaponDraw(library.GetItems(), *source, hands ? hands->Family() : "");
  if (!draw.rh && !draw.lh)
    return Charge(cue, source, Right, EffectData::AttachRightHand, component(WeaponShotType::Book));
  // With a model in the left hand only, the flash for the right draw moves to the left blade but
  // keeps the right hand's code.
  const bool leftOnly = hands && !draw.lh && !hands->WeaponModel(false) && hands->WeaponModel(true);  // a bow
  const Attempt first =
      Charge(cue, source, Right, leftOnly ? EffectData::LeftBlade : EffectData::RightBlade, component(draw.rh));
  // The maximum relies on the order Dropped, NotYet, Shown in Attempt. One hand shown makes the
  // cue count as shown, and NotYet with Dropped gives NotYet, so the cue is tried again.
  return std::max(first, Charge(cue, source, Left, EffectData::LeftBlade, component(draw.lh)));
}

ShotEffects::Attempt ShotEffects::Charge(const CombatCue& cue, const std::shared_ptr<WorldEntity>& source, int code,
                                         int attach, const std::string& component) {
  if (component.empty()) return Attempt::Dropped;
  const EffectLayers::Reject reject = layers.Add({.source = source,
                                                  .target = source,
                                                  .kind = LayerKind::Timed,
                                                  .code = code,
                                                  .started = cue.started,
                                                  .longest = ShotSeconds},
                                                 {.attach = attach, .component = component, .scale = 1});
  return reject.empty() ? Attempt::Shown : Attempt::NotYet;
}

}  // namespace orvessa
