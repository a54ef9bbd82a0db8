#pragma once

#include <string>
#include <vector>

#include "data/tables/quest_catalog.h"
#include "data/tables/teleport_catalog.h"
#include "state/quests/quest_journal_state.h"

// Which quests the character could take, as far as the client can know it.
namespace orvessa {

struct QuestTaker {
  int level = 0, classId = -1;
};

// Those of the highest level first. None before the journal is known.
std::vector<const QuestDefinition*> QuestOffers(const QuestCatalog& catalog, const MainQuestJournalState& journal,
                                                QuestTaker taker);
// By the server's id: in the journal, in whatever state.
bool QuestOfferIsTaken(const MainQuestJournalState& journal, int questId);
// Whether it is known where the quest is given.
inline bool QuestOfferLocated(const QuestDefinition& quest) { return quest.startX != 0 || quest.startY != 0; }
// "20–30", or "20+".
std::string QuestOfferLevels(const QuestDefinition& quest);
// The teleport next to whoever gives the quest; of equals the first. Null when there is none, or no place.
const TeleportDestination* QuestOfferPlace(const QuestDefinition& quest, const TeleportCatalog* teleports);

}  // namespace orvessa
