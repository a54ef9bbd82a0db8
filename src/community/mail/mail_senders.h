/*
 * Each function here builds one world packet with MailRequests and gives it to the session, and
 * the task it returns yields SendWorld's own result. MailWindow::Deliver takes these functions as
 * its sender argument and turns a false result or an Error into a failure in the store.
 */
#pragma once

#include "session/game_session.h"
#include "state/mail/mail_requests.h"
#include "state/mail/mail_store.h"

namespace orvessa::senders {

inline Task<bool> RequestMailList(GameSession& session, MailBoard board) {
  return session.SendWorld(MailRequests::List(board));
}

inline Task<bool> RequestMailDetails(GameSession& session, MailBoard board, std::int32_t id) {
  return session.SendWorld(MailRequests::Details(board, id));
}

inline Task<bool> RequestMailItems(GameSession& session) { return session.SendWorld(MailRequests::Items()); }

// The recipient, the texts and the cod come from the draft. The payment and the items travel
// beside it, and ConfirmSend takes both from the store.
inline Task<bool> SendMail(GameSession& session, const MailDraft& letter, std::int64_t payment,
                           const std::vector<MailSelection>& items) {
  return session.SendWorld(
      MailRequests::Send(letter.recipient, letter.subject, letter.body, letter.cod, payment, items));
}

inline Task<bool> ReceiveMailAttachments(GameSession& session, std::int32_t id) {
  return session.SendWorld(MailRequests::Receive(id));
}

inline Task<bool> RejectMailAttachments(GameSession& session, std::int32_t id) {
  return session.SendWorld(MailRequests::Reject(id));
}

inline Task<bool> CancelSentMailAttachments(GameSession& session, std::int32_t id) {
  return session.SendWorld(MailRequests::CancelSent(id));
}

inline Task<bool> DeleteMail(GameSession& session, MailBoard board, const std::vector<std::int32_t>& ids) {
  return session.SendWorld(MailRequests::Delete(board, ids));
}

}  // namespace orvessa::senders
