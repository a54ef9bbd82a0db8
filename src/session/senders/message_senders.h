#pragma once

#include "session/conversation/session_requests.h"
#include "session/game_session.h"
#include "state/messages/npc_dialogue.h"
#include "state/messages/npc_info_page.h"

namespace orvessa::senders {

// An invalid text fails the task, not the call; the error's message is for the player.
Task<bool> Say(GameSession& session, std::string_view text, std::int32_t channel, std::string_view recipient = {});

inline Task<bool> RequestNpcInfo(GameSession& session, std::int32_t objectId, NpcInfoSection section, int page) {
  return session.SendWorld(NpcInfoPage::Request(objectId, section, page));
}

inline Task<bool> AutoFarmCommand(GameSession& session, std::string_view command) {
  return session.SendWorld(NpcDialogue::AutoFarmCommand(command));
}

inline Task<bool> SendTavrinHello(GameSession& session) { return session.SendWorld(SessionRequests::Hello()); }

// Sends the command of a button or tab in a server form. An invalid command fails the task; an empty one sends nothing.
Task<bool> TavrinCommand(GameSession& session, std::string_view command);

}  // namespace orvessa::senders
