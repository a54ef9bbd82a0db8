#pragma once

#include <string>
#include <vector>

#include "data/tables/quest_catalog.h"
#include "data/tables/teleport_catalog.h"
#include "state/quests/quest_journal_store.h"

// The quests that the character could take, as far as the client can know.
namespace orvessa {

struct QuestTaker {
  int level = 0, classId = -1;
};

// Returns the quests, the highest levels first. Empty until the journal is known.
std::vector<const QuestDefinition*> QuestOffers(const QuestCatalog& catalog, const QuestJournalStore& journal,
                                                QuestTaker taker);
// Returns whether the quest (server's id) is in the journal, in any state.
bool QuestOfferIsTaken(const QuestJournalStore& journal, int questId);
// Returns whether the place of the quest's giver is known.
inline bool QuestOfferLocated(const QuestDefinition& quest) { return quest.startX != 0 || quest.startY != 0; }
// Returns the levels as text: "20–30" or "20+".
std::string QuestOfferLevels(const QuestDefinition& quest);
// Returns the teleport nearest to the quest's giver, the first among equals. Null without a teleport or a place.
const TeleportDestination* QuestOfferPlace(const QuestDefinition& quest, const TeleportCatalog* teleports);

}  // namespace orvessa
