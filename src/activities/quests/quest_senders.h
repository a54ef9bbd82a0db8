/*
 * Sends the quest requests: each function has QuestJournalRequests build the packet and returns
 * the task of SendWorld unchanged. The task yields just a bool, so the quest data itself has to
 * reach the client by another way.
 */
#pragma once

#include "session/game_session.h"
#include "state/quests/quest_journal_requests.h"

namespace orvessa::senders {

inline Task<bool> RequestQuestJournal(GameSession& session) { return session.SendWorld(QuestJournalRequests::List()); }

inline Task<bool> RequestQuestProgress(GameSession& session) {
  return session.SendWorld(QuestJournalRequests::Progress());
}

inline Task<bool> RequestAcceptableQuests(GameSession& session) {
  return session.SendWorld(QuestJournalRequests::Acceptable());
}

inline Task<bool> TeleportToQuest(GameSession& session, std::int32_t clientQuestId) {
  return session.SendWorld(QuestJournalRequests::Teleport(clientQuestId));
}

inline Task<bool> AbortQuest(GameSession& session, std::int32_t clientQuestId) {
  return session.SendWorld(QuestJournalRequests::Abort(clientQuestId));
}

}  // namespace orvessa::senders
