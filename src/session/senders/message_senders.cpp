#include "session/senders/message_senders.h"

#include "state/messages/chat.h"

namespace orvessa::senders {

// The server accepts commands only from a client that has sent a hello. Requests are sent in the order of the calls,
// and whatever stops the hello also stops the request after it, so only the latter is awaited.

Task<bool> Say(GameSession& session, std::string_view text, std::int32_t channel, std::string_view recipient) try {
  if (ChatRequests::IsLocationCommand(text)) return session.SendWorld(ChatRequests::Location());
  Bytes request = ChatRequests::Say(text, channel, recipient);
  if (ChatRequests::IsVoicedCommand(text)) SendTavrinHello(session).Ignore();
  return session.SendWorld(std::move(request));
} catch (...) {
  return Task<bool>::Failed(std::current_exception());
}

Task<bool> TavrinCommand(GameSession& session, std::string_view command) try {
  if (command.empty()) return Task<bool>::Done(false);
  SendTavrinHello(session).Ignore();
  return session.SendWorld(TavrinUiProtocol::Command(command));
} catch (...) {
  return Task<bool>::Failed(std::current_exception());
}

}  // namespace orvessa::senders
