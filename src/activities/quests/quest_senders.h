#pragma once

#include "session/game_session.h"
#include "state/quests/quest_journal_requests.h"

namespace orvessa::senders {

inline Task<bool> RequestQuestJournal(GameSession& session) {
  return session.SendWorld(MainQuestJournalRequests::List());
}

inline Task<bool> RequestQuestProgress(GameSession& session) {
  return session.SendWorld(MainQuestJournalRequests::Progress());
}

inline Task<bool> RequestAcceptableQuests(GameSession& session) {
  return session.SendWorld(MainQuestJournalRequests::Acceptable());
}

inline Task<bool> TeleportToQuest(GameSession& session, std::int32_t clientQuestId) {
  return session.SendWorld(MainQuestJournalRequests::Teleport(clientQuestId));
}

inline Task<bool> AbortQuest(GameSession& session, std::int32_t clientQuestId) {
  return session.SendWorld(MainQuestJournalRequests::Abort(clientQuestId));
}

}  // namespace orvessa::senders
