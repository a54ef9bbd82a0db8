/*
 * Turns command channel actions into packets and sends them through the session. Nothing is
 * checked here: the window makes sure that the character is in the world before each call, and
 * shows a notice when the sending fails.
 */
#pragma once

#include "session/game_session.h"
#include "state/command_channel/command_channel_requests.h"

namespace orvessa::senders {

inline Task<bool> InviteToCommandChannel(GameSession& session, std::string_view name) {
  return session.SendWorld(CommandChannelRequests::Invite(name));
}

inline Task<bool> AnswerCommandChannel(GameSession& session, bool accepted) {
  return session.SendWorld(CommandChannelRequests::Answer(accepted));
}

inline Task<bool> OustFromCommandChannel(GameSession& session, std::string_view leader) {
  return session.SendWorld(CommandChannelRequests::Oust(leader));
}

inline Task<bool> RequestCommandChannelParty(GameSession& session, std::int32_t leaderId) {
  return session.SendWorld(CommandChannelRequests::PartyMembers(leaderId));
}

// The roster query, leaving and dismissing all go through here, told apart by the number.
inline Task<bool> CommandChannelCommand(GameSession& session, std::int32_t command) {
  return session.SendWorld(CommandChannelRequests::UserCommand(command));
}

}  // namespace orvessa::senders
