/*
 * Merges a partial stat sheet into the one that is kept, through a list of member pointers. What
 * the update does not know stays as it was, so the pieces can arrive separately. A field missing
 * from the lists below would be silently lost in a merge.
 */
#include "state/world/character_stats.h"

namespace orvessa {

void CharacterStatsState::Merge(const CharacterStatsState& update) {
  using S = CharacterStatsState;
  // Works for optionals and flags alike: one that holds a value, or is set, tests true.
  const auto takeOne = [&](auto field) {
    // A known zero still counts as a value: pkKills of 0 replaces 3. A flag can only be switched
    // on here, since false is skipped.
    if (update.*field) this->*field = update.*field;
  };
  const auto take = [&](auto... fields) { (takeOne(fields), ...); };

  take(&S::strength, &S::dexterity, &S::constitution, &S::intelligence, &S::wit, &S::mentality);
  take(&S::strengthBonus, &S::dexterityBonus, &S::constitutionBonus, &S::intelligenceBonus, &S::witBonus,
       &S::mentalityBonus);
  take(&S::physicalAttack, &S::magicAttack, &S::experience, &S::skillPoints, &S::experienceFraction);
  take(&S::runSpeed, &S::walkSpeed, &S::moveMultiplier, &S::attackMultiplier);
  take(&S::physicalAttackSpeed, &S::magicAttackSpeed, &S::physicalDefense, &S::magicDefense, &S::evasion, &S::accuracy,
       &S::physicalCritical, &S::magicCritical, &S::currentLoad, &S::maximumLoad);
  take(&S::reputation, &S::pvpFlag, &S::pkKills, &S::pvpKills, &S::recommendations, &S::recommendationsLeft, &S::fame);
  take(&S::fireDefense, &S::waterDefense, &S::windDefense, &S::earthDefense, &S::holyDefense, &S::darkDefense,
       &S::attackElement, &S::elementAttack);
  take(&S::currentHpKnown, &S::maximumHpKnown, &S::currentMpKnown, &S::maximumMpKnown, &S::currentCpKnown,
       &S::maximumCpKnown);
  // The update's own revision is not taken over; this one rises by one for each merge, even when
  // nothing differed.
  Changed();
}

}  // namespace orvessa
