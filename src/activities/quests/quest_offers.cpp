/*
 * Works out which quests a character could take by filtering the catalog against the journal, the
 * level and the class, and describes such a quest by its levels and the nearest teleport. The
 * journal holds the client's ids and the catalog the server's, so journal ids pass through
 * ServerId before they are compared.
 */
#include "activities/quests/quest_offers.h"

#include <algorithm>
#include <limits>
#include <unordered_set>

#include "runtime/text_numbers.h"

namespace orvessa {

std::vector<const QuestDefinition*> QuestOffers(const QuestCatalog& catalog, const QuestJournalStore& journal,
                                                QuestTaker taker) {
  // Without a known journal, quests already taken would look like offers.
  if (taker.level < 1 || !journal.SnapshotKnown()) return {};
  // A quest in any state stops being an offer, but only a completed one satisfies another quest's
  // clearedQuest.
  std::unordered_set<int> taken, cleared;
  for (const QuestJournalEntry& entry : journal.Entries()) {
    taken.insert(QuestCatalog::ServerId(entry.clientQuestId));
    if (entry.status == QuestJournalStatus::Completed) cleared.insert(QuestCatalog::ServerId(entry.clientQuestId));
  }
  std::vector<const QuestDefinition*> offers;
  for (const QuestDefinition& quest : catalog.All()) {
    const std::vector<int>& classes = quest.classLimit;
    if (!taken.contains(quest.id) && taker.level >= quest.minLevel &&
        (quest.maxLevel < 1 || taker.level <= quest.maxLevel) &&
        (classes.empty() || std::ranges::count(classes, taker.classId) > 0) &&
        (quest.clearedQuest < 1 || cleared.contains(quest.clearedQuest)))
      offers.push_back(&quest);
  }
  // The id settles equal levels, as this sort alone does not keep their order.
  std::ranges::sort(offers, {}, [](const QuestDefinition* quest) { return std::pair(-quest->minLevel, quest->id); });
  return offers;
}

bool QuestOfferIsTaken(const QuestJournalStore& journal, int questId) {
  return std::ranges::any_of(journal.Entries(), [questId](const QuestJournalEntry& entry) {
    return QuestCatalog::ServerId(entry.clientQuestId) == questId;
  });
}

std::string QuestOfferLevels(const QuestDefinition& quest) {
  // A maxLevel of 0 means no upper limit: 20 and 0 give "20+".
  return quest.minLevel < quest.maxLevel ? Concat(quest.minLevel, "–", quest.maxLevel) : Concat(quest.minLevel, '+');
}

const TeleportDestination* QuestOfferPlace(const QuestDefinition& quest, const TeleportCatalog* teleports) {
  if (!teleports || !QuestOfferLocated(quest)) return nullptr;
  const TeleportDestination* nearest = nullptr;
  std::int64_t least = std::numeric_limits<std::int64_t>::max();
  for (const TeleportGroup& group : teleports->Groups()) {
    for (const TeleportDestination& place : group.entries) {
      if (!place.HasPoint()) continue;
      const std::int64_t east = std::int64_t{place.x} - quest.startX, south = std::int64_t{place.y} - quest.startY;
      // Squared distances are enough for comparing: offsets of 3000 and 4000 give 25,000,000. They
      // are 64 bits wide because an offset of 50,000 squared already exceeds 32 bits. Height is
      // not considered.
      if (const std::int64_t distance = east * east + south * south; distance < least) {
        least = distance;
        nearest = &place;
      }
    }
  }
  return nearest;
}

}  // namespace orvessa
