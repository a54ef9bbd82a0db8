#include "session/senders/message_senders.h"

#include "state/messages/chat.h"

namespace orvessa::senders {

// The server takes commands only from a client that has said hello. Requests leave in the order of the calls, and
// whatever stops the hello also stops the request behind it, so only that one is waited for.

Task<bool> Say(GameSession& session, std::string_view text, std::int32_t channel, std::string_view recipient) try {
  if (MainChatRequests::IsLocationCommand(text)) return session.SendWorld(MainChatRequests::Location());
  Bytes request = MainChatRequests::Say(text, channel, recipient);
  if (MainChatRequests::IsVoicedCommand(text)) SendTavrinHello(session).Ignore();
  return session.SendWorld(std::move(request));
} catch (...) {
  return Task<bool>::Failed(std::current_exception());
}

Task<bool> TavrinCommand(GameSession& session, std::string_view command) try {
  if (command.empty()) return Task<bool>::Done(false);
  SendTavrinHello(session).Ignore();
  return session.SendWorld(TavrinUiProtocol::Bypass(command));
} catch (...) {
  return Task<bool>::Failed(std::current_exception());
}

}  // namespace orvessa::senders
