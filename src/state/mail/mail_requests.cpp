/*
 * Builds the client's mail requests as bytes. Each function checks its arguments and throws before
 * it returns anything, so a faulty request never reaches the caller. MailStore decides whether an
 * action is possible at the moment; here only the form of the values counts.
 */
#include "state/mail/mail_requests.h"

#include <set>

#include "runtime/text.h"
#include "state/requests.h"

namespace orvessa {
namespace {

int OnBoard(MailBoard board, int inbox, int outbox) { return board == MailBoard::Inbox ? inbox : outbox; }

// The common form of requests about a single letter: the opcode and an ID, which starts at 1.
Bytes Message(int opcode, std::int32_t id) {
  RequireArgument(id >= 1, "id");
  return BeginRequest(opcode).D(id).Bytes();
}

// Writes the number of items, then the object ID and count of each. Two entries for one object are
// refused rather than added up; an empty list is written as 0.
void WriteItems(WireWriter& writer, std::span<const MailSelection> items) {
  if (items.size() > MailCodec::MaximumAttachments)
    throw ArgumentError("Mail allows at most eight attachments", "items");
  std::set<std::int32_t> seen;
  writer.D(int(items.size()));
  for (const MailSelection& item : items) {
    if (item.objectId < 1 || item.count < 1 || !seen.insert(item.objectId).second)
      throw ArgumentError("Invalid post selection", "items");
    writer.D(item.objectId).Q(item.count);
  }
}

}  // namespace

bool MailRequests::ValidText(std::string_view text, int maximumLength) {
  return Length16(text) <= maximumLength && text.find('\0') == text.npos && IsWellFormed(text);
}

Bytes MailRequests::List(MailBoard board) {
  return BeginRequest(OnBoard(board, MailRequest::Inbox, MailRequest::Outbox)).Bytes();
}

Bytes MailRequests::Details(MailBoard board, std::int32_t id) {
  return Message(OnBoard(board, MailRequest::ReceivedDetails, MailRequest::SentDetails), id);
}

Bytes MailRequests::Items() { return BeginRequest(MailRequest::Items).Bytes(); }

Bytes MailRequests::Fee(std::span<const MailSelection> items) {
  WireWriter writer = BeginRequest(MailRequest::Fee);
  WriteItems(writer, items);
  return writer.Bytes();
}

Bytes MailRequests::Send(std::string_view recipient, std::string_view subject, std::string_view body, bool cod,
                         std::int64_t payment, std::span<const MailSelection> items) {
  recipient = Trim(recipient);
  // Written apart because the items follow the texts in the packet but are to be checked first.
  WireWriter attached;
  WriteItems(attached, items);
  // Payment on delivery needs both a price and something to pay for. A negative payment is refused
  // even without it.
  if (recipient.empty() || !ValidText(recipient, MailCodec::MaximumReceiverLength) ||
      !ValidText(subject, MailCodec::MaximumSubjectLength) || !ValidText(body, MailCodec::MaximumBodyLength) ||
      payment < 0 || (cod && (payment == 0 || items.empty())))
    throw ArgumentError("Invalid post draft");
  // Without payment on delivery the price goes out as 0, whatever was passed.
  return BeginRequest(MailRequest::Send)
      .S(recipient)
      .D(cod)
      .S(subject)
      .S(body)
      .B(attached.Bytes())
      .Q(cod ? payment : 0)
      .Bytes();
}

Bytes MailRequests::Receive(std::int32_t id) { return Message(MailRequest::Receive, id); }
Bytes MailRequests::Reject(std::int32_t id) { return Message(MailRequest::Reject, id); }
Bytes MailRequests::CancelSent(std::int32_t id) { return Message(MailRequest::CancelSent, id); }

Bytes MailRequests::Delete(MailBoard board, std::span<const std::int32_t> ids) {
  // From 1 to 240 letters fit in one request. MailStore::CanDelete checks the same limit, so an
  // allowed action does not throw here.
  if (ids.empty() || ids.size() > MaximumDeletions) throw ArgumentError("Invalid post deletion", "ids");
  WireWriter writer = BeginRequest(OnBoard(board, MailRequest::DeleteInbox, MailRequest::DeleteOutbox));
  writer.D(int(ids.size()));
  std::set<std::int32_t> seen;
  for (const std::int32_t id : ids) {
    // A bad ID in the middle of the list discards the whole request, as the writer is local.
    if (id < 1 || !seen.insert(id).second) throw ArgumentError("Invalid/duplicate post ID", "ids");
    writer.D(id);
  }
  return writer.Bytes();
}

}  // namespace orvessa
