/*
 * Builds the packets that ask the server about quests: three consist of an opcode alone, while
 * teleporting and giving a quest up also carry the client quest id.
 */
#pragma once

#include "state/requests.h"

namespace orvessa {

struct QuestJournalRequest {
  enum : int {
    Teleport = Extended(0x26A),
    Abort = Extended(0x26C),
    Progress = Extended(0x26E),
    List = Extended(0x26F),
    Acceptable = Extended(0x270),
  };
};

struct QuestJournalRequests {
  static Bytes List() { return BeginRequest(QuestJournalRequest::List).Bytes(); }
  static Bytes Progress() { return BeginRequest(QuestJournalRequest::Progress).Bytes(); }
  static Bytes Acceptable() { return BeginRequest(QuestJournalRequest::Acceptable).Bytes(); }
  static Bytes Teleport(std::int32_t clientQuestId) { return Quest(QuestJournalRequest::Teleport, clientQuestId); }
  static Bytes Abort(std::int32_t clientQuestId) { return Quest(QuestJournalRequest::Abort, clientQuestId); }

 private:
  static Bytes Quest(int opcode, std::int32_t clientQuestId) {
    // Ids start at 1, and 0 stands for no quest in the journal store, so a smaller id is refused
    // before a packet is begun.
    RequireArgument(clientQuestId >= 1, "clientQuestId");
    return BeginRequest(opcode).D(clientQuestId).Bytes();
  }
};

}  // namespace orvessa
