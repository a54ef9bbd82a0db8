/*
 * Turns an actor's state into an action word and finds, in a list of clip names, the clip that
 * shows it. Action reports a death, cast or swing; MediumAction and IdleAction then exchange a
 * word for its swimming or combat form. Select and SelectAnimation search by requested name, while
 * the NPC functions search by weapon family and then accept looser matches. Nothing is stored
 * here, and a found name is a view of the caller's list, so that list must outlive it.
 */
#include "actors/animation/combat_animation_selection.h"

#include <limits>

#include "data/tables/pose_tables.h"
#include "state/world/world_entity.h"

namespace orvessa {
namespace {

using namespace ActorAction;

// The largest int, so a refused name compares worse than any real rank.
constexpr int NoRank = std::numeric_limits<int>::max();
constexpr std::string_view SwingStem = "atk01", SpecialStem = "SpAtk";
constexpr std::string_view NotIdle[] = {"death", "knock", "air_hold", "drag", "damage", "sit", "swim", "chair"};

// True when the name is the word itself, or the word followed by more parts.
bool BeginsWithPart(std::string_view name, std::string_view word) {
  // The size is compared first, so the index never passes the end. "Magic_Cast" begins with the
  // part "Magic"; "Magic01_Cast" does not, because '1' follows the word.
  return NameStarts(name, word) && (name.size() == word.size() || name[word.size()] == '_');
}

// "Atk01_Dual_" asks for the clips of Dual, and not for those of a family "Dual_Dagger".
bool RequestedFamily(std::string_view name, std::string_view requested) {
  // "Atk01_Dual_" has 11 characters. "Atk01_Dual_MElf" has no underscore after them and passes;
  // "Atk01_Dual_Dagger_MElf" has one and is refused. A request without a final underscore is not
  // restricted.
  return !requested.ends_with('_') || (name.size() > requested.size() && name.find('_', requested.size()) == name.npos);
}

// Lower is better: Magic01 gives 0, Magic 1, Magic02 2. After the loop rank is 3, which goes to
// SpAtk01_Start, and SpAtk01_Loop gets 4.
int SourceCastRank(std::string_view name) {
  int rank = 0;
  for (const std::string_view family : {"Magic01", "Magic", "Magic02"}) {
    if (BeginsWithPart(name, family) && !NameHolds(name, Wait)) return rank;
    ++rank;
  }
  return EqualsNoCase(name, "SpAtk01_Start") ? rank : EqualsNoCase(name, "SpAtk01_Loop") ? rank + 1 : NoRank;
}

int IdleRank(std::string_view name) {
  // Tested before Wait, so a name that holds both Wait and one of these words is still refused.
  if (std::ranges::any_of(NotIdle, [&](std::string_view part) { return NameHolds(name, part); })) return NoRank;
  if (NameHolds(name, Wait)) return NameStarts(name, Attack) ? 1 : 0;
  return NameStarts(name, Walk) ? 2 : NameStarts(name, Run) ? 3 : NameStarts(name, "social") ? 4 : NoRank;
}

// Returns the name with the lowest rank; the first by name among equals.
template <class F>
std::string_view Lowest(ClipNames names, F rankOf) {
  std::string_view best;
  int bestRank = NoRank;
  for (const std::string& name : names) {
    const int rank = rankOf(name);
    // Among equal ranks a name replaces the best one only if it sorts before it, so the result
    // does not depend on the order of the list.
    if (rank == NoRank || rank > bestRank || (rank == bestRank && CompareNoCase(name, best) >= 0)) continue;
    best = name;
    bestRank = rank;
  }
  return best;
}

// Every accepted name has rank 0, so the first by name wins. A family must be the last part of the
// name; without a family any ending will do except "_End".
std::string_view LowestStrike(ClipNames names, std::string_view prefix, std::string_view family = {}) {
  const std::string ending = family.empty() ? "" : Concat('_', family);
  return Lowest(names, [&](std::string_view name) {
    return NameStarts(name, prefix) && NameEnds(name, ending) && !NameHolds(name, Wait) && !NameEnds(name, "_End")
               ? 0
               : NoRank;
  });
}

std::string_view FamilyClip(ClipNames names, std::string_view stem, std::string_view family) {
  const std::string wanted = Concat(stem, '_', family);
  return FirstClip(names, [&](std::string_view name) {
    // One more part may follow the family: "Atk01_2HS" and "Atk01_2HS_MElf" pass,
    // "Atk01_2HS_MElf_End" does not. A start position beyond the end of the name simply finds
    // nothing.
    return BeginsWithPart(name, wanted) && name.find('_', wanted.size() + 1) == name.npos;
  });
}

// Family whose clips may stand in for the given one. 2HS and Pole replace each other, but Dual
// borrows from 1HS and not the reverse. Empty means that there is no substitute.
std::string_view NearColumn(std::string_view family) {
  return family == "2HS" ? "Pole" : family == "Pole" ? "2HS" : family == "Dual" ? "1HS" : "";
}

}  // namespace

std::string_view CombatAnimationSelection::Action(const WorldEntity& actor, double now) {
  const std::optional<ActorCombatPresentation>& fight = actor.combatVisuals;
  // With combat visuals, death waits until DeathShown, and until then a cast or swing can still be
  // returned. Without them a dead actor is shown dead at once.
  if (actor.dead && (!fight || fight->DeathShown(now))) return Death;
  if (!fight) return {};
  // A cast goes before a swing. IsCasting holds while the actor moves too, but the cast pose gives
  // way to movement.
  if (fight->IsCasting(now) || (!actor.moving && fight->IsCastPosing(now))) return Cast;
  return fight->IsAttackAnimating(now) ? Attack : std::string_view();
}

std::string_view CombatAnimationSelection::MediumAction(const WorldEntity& actor, std::string_view action, bool onBed) {
  if (actor.movementMedium != WorldEntity::WaterMedium || onBed) return action;
  return action == Run || action == Walk ? Swim : action == Wait ? SwimWait : action;
}

// Exchanges Wait alone. A SwimWait from MediumAction therefore passes through unchanged, whereas
// an AtkWait made here would not become SwimWait there, so the order of the two calls matters in
// water.
std::string_view CombatAnimationSelection::IdleAction(const WorldEntity& actor, std::string_view action) {
  return action == Wait && !actor.dead && actor.combatVisuals && actor.combatVisuals->attackStance ? AtkWait : action;
}

bool CombatAnimationSelection::SwimPose(std::string_view action) {
  return action == Swim || action == SwimWait || action == SwimDeath;
}

// Expects an action that SwimPose accepts: whatever is neither Swim nor SwimWait becomes Death.
std::string_view CombatAnimationSelection::DryPose(std::string_view action) {
  return action == Swim ? Run : action == SwimWait ? Wait : Death;
}

double CombatAnimationSelection::Duration(const WorldEntity& actor, std::string_view action) {
  const std::optional<ActorCombatPresentation>& fight = actor.combatVisuals;
  return !fight ? 0 : action == Attack ? fight->attackDuration : action == Cast ? fight->castDuration : 0;
}

double CombatAnimationSelection::Elapsed(const WorldEntity& actor, std::string_view action, double now) {
  const std::optional<ActorCombatPresentation>& fight = actor.combatVisuals;
  if (!fight || (action != Attack && action != Cast)) return 0;
  // A start that lies after now counts as 0, not as negative time.
  return std::max(0.0, now - (action == Attack ? fight->attackStarted : fight->castStarted));
}

std::string_view CombatAnimationSelection::Select(ClipNames names, std::string_view requested, std::string_view action,
                                                  Match match) {
  // Cast and Death stay loose even with RequestedFamilyOnly, so they can still fall back to
  // another clip of the action.
  const bool strict = match == Match::RequestedFamilyOnly && action != Cast && action != Death;
  if (strict && requested.empty()) return {};
  std::string_view exact, ofFamily, ofAction, bestCast;
  for (const std::string& name : names) {
    // For swimming, the action must be a whole part of the name; a mere common beginning would let
    // one swim action take the clip of another.
    if (NameStarts(action, Swim) && !BeginsWithPart(name, action)) continue;
    if ((action == Attack || action == Death) && NameHolds(name, Wait)) continue;
    if (EqualsNoCase(name, requested)) exact = name;
    if (ofFamily.empty() && NameStarts(name, requested) && (!strict || RequestedFamily(name, requested)))
      ofFamily = name;
    if (ofAction.empty() && NameStarts(name, action)) ofAction = name;
    // An empty bestCast ranks as NoRank, so the first ranked clip replaces it. Equal ranks keep
    // the earlier clip.
    if (action == Cast && SourceCastRank(name) < SourceCastRank(bestCast)) bestCast = name;
  }
  // The whole list is read before choosing, so an exact name wins wherever it stands. Then come
  // the family, any clip of the action and the best cast; a strict search ends at the family, even
  // when that is empty.
  if (!exact.empty()) return exact;
  if (!ofFamily.empty() || strict) return ofFamily;
  return ofAction.empty() ? bestCast : ofAction;
}

std::string_view CombatAnimationSelection::SelectAnimation(ClipNames names, std::string_view prefix) {
  if (const std::string_view exact = ExactClip(names, prefix); !exact.empty()) return exact;
  // Waiting clips are skipped only when the prefix is the bare action word. A longer prefix is
  // taken as it is.
  const bool noIdle = EqualsNoCase(prefix, Attack) || EqualsNoCase(prefix, Death);
  return FirstClip(
      names, [&](std::string_view name) { return NameStarts(name, prefix) && !(noIdle && NameHolds(name, Wait)); });
}

// The right hand decides the family, then the left, then "Hand". An item of handness 0 names no
// family, but in the left hand it counts as a shield: nothing on the right and a shield on the
// left give "Hand" with shield set.
CombatAnimationSelection::NpcFamily CombatAnimationSelection::NpcWeaponFamily(int rightItem, int leftItem) {
  const auto familyOf = [](int item) {
    return item > 0 && WeaponPose::Handness(item) > 0 ? WeaponPose::ColumnFamily(item) : std::string_view();
  };
  std::string_view family = familyOf(rightItem);
  if (family.empty()) family = familyOf(leftItem);
  return {family.empty() ? "Hand" : family, leftItem > 0 && WeaponPose::Handness(leftItem) == 0};
}

std::string_view CombatAnimationSelection::NpcFamilyClip(ClipNames names, std::string_view action, NpcFamily weapon) {
  const bool ownStem = action == Wait || action == Walk || action == Run || action == AtkWait || action == Death;
  if ((!ownStem && action != Attack) || weapon.family.empty()) return {};
  const std::string_view stem = ownStem ? action : SwingStem;
  std::string_view clip;
  // A missing shield clip leaves clip empty, and the next line tries the ordinary 1HS one.
  if (weapon.shield && action == Wait && weapon.family == "1HS") clip = FamilyClip(names, stem, "shield");
  if (clip.empty()) clip = FamilyClip(names, stem, weapon.family);
  if (!clip.empty() || action == Death) return clip;

  const std::string_view near = NearColumn(weapon.family);
  // Borrows from the near family only if the NPC's swing comes from there as well, so that stance
  // and swing match. With Atk01_2HS but no Atk01_Pole, a Pole NPC without a Pole walk uses the 2HS
  // walk.
  const bool swingsAsNear = !near.empty() && FamilyClip(names, SwingStem, weapon.family).empty() &&
                            !FamilyClip(names, SwingStem, near).empty();
  return swingsAsNear ? FamilyClip(names, stem, near) : std::string_view();
}

std::string_view CombatAnimationSelection::NpcStrike(ClipNames names, std::string_view action,
                                                     std::string_view family) {
  if (action != Cast && action != Attack) return {};
  const std::string_view swing = family.empty() ? family : FamilyClip(names, SwingStem, family);
  // The special must end in the family only when the NPC has a swing of that family. Otherwise the
  // empty swing is passed as the family and any special will do.
  const std::string_view special = LowestStrike(names, SpecialStem, swing.empty() ? swing : family);
  if (!special.empty()) return special;
  // Without special and swing, a cast takes any attack clip, but an attack gets an empty name.
  return swing.empty() && action == Cast ? LowestStrike(names, Attack) : swing;
}

std::string_view CombatAnimationSelection::NpcIdle(ClipNames names) { return Lowest(names, IdleRank); }

}  // namespace orvessa
