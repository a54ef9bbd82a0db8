#pragma once

#include "session/game_session.h"
#include "state/mail/mail_requests.h"
#include "state/mail/mail_store.h"

namespace orvessa::senders {

inline Task<bool> RequestMailList(GameSession& session, MailBoard board) {
  return session.SendWorld(MainMailRequests::List(board));
}

inline Task<bool> RequestMailDetails(GameSession& session, MailBoard board, std::int32_t id) {
  return session.SendWorld(MainMailRequests::Details(board, id));
}

inline Task<bool> RequestMailItems(GameSession& session) { return session.SendWorld(MainMailRequests::Items()); }

inline Task<bool> SendMail(GameSession& session, const MailDraft& letter, std::int64_t payment,
                           const std::vector<MainMailSelection>& items) {
  return session.SendWorld(
      MainMailRequests::Send(letter.recipient, letter.subject, letter.body, letter.cod, payment, items));
}

inline Task<bool> ReceiveMailAttachments(GameSession& session, std::int32_t id) {
  return session.SendWorld(MainMailRequests::Receive(id));
}

inline Task<bool> RejectMailAttachments(GameSession& session, std::int32_t id) {
  return session.SendWorld(MainMailRequests::Reject(id));
}

inline Task<bool> CancelSentMailAttachments(GameSession& session, std::int32_t id) {
  return session.SendWorld(MainMailRequests::CancelSent(id));
}

inline Task<bool> DeleteMail(GameSession& session, MailBoard board, const std::vector<std::int32_t>& ids) {
  return session.SendWorld(MainMailRequests::Delete(board, ids));
}

}  // namespace orvessa::senders
