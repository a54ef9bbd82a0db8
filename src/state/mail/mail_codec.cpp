/*
 * Decodes the server's mail packets into a MailPacket and refuses those that break the format.
 * TryDecode finds the kind by the packet's key, lets one reader function fill the fields of that
 * kind, and then checks the limits that hold for all kinds. The readers consume fields strictly in
 * wire order, so a field read too early or left out shifts all that follow. Repeated IDs are
 * refused because MailStore finds letters and items by them.
 */
#include "state/mail/mail_codec.h"

#include <set>

#include "state/packet_checks.h"

namespace orvessa {
namespace {

// The bytes of a row with empty texts. An inbox row has nine 4-byte numbers and two empty strings
// of 2 bytes: 9 * 4 + 2 * 2 = 40. An outbox row lacks the type and the returned flag, which gives
// 32. The two fees take 8.
constexpr int SmallestInboxRow = 40, SmallestOutboxRow = 32, FeeFields = 8;
constexpr int HighestMailType = 255, HighestFee = 100'000, ReadyPart = 2;
constexpr int NameLimit = 128;

bool Flag(WireReader& reader) { return CheckedFlag(reader.D(), "Invalid mail flag"); }

// Consumes a field that is supported only with the value 0.
void Zero(WireReader& reader) { Demand(reader.D() == 0, "Unsupported mail component"); }

std::int32_t Type(WireReader& reader) {
  const std::int32_t type = reader.D();
  Demand(Between(type, 0, HighestMailType), "Invalid mail type");
  return type;
}

// Rows of the outbox carry neither a type nor a returned flag; these keep their defaults, 0 and
// false.
MailEntry ReadEntry(WireReader& reader, bool inbox) {
  MailEntry entry;
  if (inbox) entry.mailType = Type(reader);
  entry.id = ReadId(reader, "Invalid mail ID");
  entry.subject = reader.S(MailCodec::MaximumSubjectLength);
  entry.correspondent = reader.S(NameLimit);
  entry.locked = Flag(reader);
  entry.expirationSeconds = reader.D();
  Demand(entry.expirationSeconds >= 0, "Invalid mail expiration");
  entry.unread = Flag(reader);
  entry.canReply = Flag(reader);
  entry.hasAttachments = Flag(reader);
  if (inbox) entry.returned = Flag(reader);
  Zero(reader);
  return entry;
}

void ReadBoard(WireReader& reader, MailPacket& mail) {
  const bool inbox = mail.board == MailBoard::Inbox;
  mail.serverTime = reader.D();
  Demand(mail.serverTime >= 0, "Invalid mail clock");
  const int count = reader.Count(MailCodec::MaximumMessages);
  // Compared before any row is read, so a false count fails at once. Three inbox rows need at
  // least 3 * 40 + 8 = 128 bytes.
  const int least = inbox ? count * SmallestInboxRow + FeeFields : count * SmallestOutboxRow;
  Demand(int(reader.Remaining()) >= least, "Truncated mail list");
  std::set<std::int32_t> seen;
  for (int i = 0; i < count; ++i) {
    mail.entries.push_back(ReadEntry(reader, inbox));
    Demand(seen.insert(mail.entries.back().id).second, "Duplicate mail ID");
  }
  // Only the inbox list ends with the fees, which is why the store must have loaded it before a
  // letter can be sent.
  if (!inbox) return;
  mail.messageFee = reader.D();
  mail.slotFee = reader.D();
  Demand(mail.messageFee >= 0 && mail.slotFee >= 0, "Invalid post fee");
}

void ReadDetails(WireReader& reader, MailPacket& mail) {
  MailDetails& details = mail.details;
  details.board = mail.board;
  details.mailType = Type(reader);
  details.id = ReadId(reader, "Invalid mail ID");
  details.locked = Flag(reader);
  // At this place a received letter has one more field, which a sent letter lacks.
  if (mail.board == MailBoard::Inbox) {
    Zero(reader);
  } else {
    Demand(details.mailType == 0, "Unsupported sent mail type");
  }
  details.correspondent = reader.S(NameLimit);
  details.subject = reader.S(MailCodec::MaximumSubjectLength);
  details.body = reader.S(MailCodec::MaximumBodyLength);
  std::set<std::int32_t> seen;
  for (int left = reader.Count(MailCodec::MaximumAttachments); left > 0; --left) {
    const InventoryItem item = InventoryItem::Read(reader, /*product=*/false);
    // The object ID is repeated after each item and has to match it.
    Demand(reader.D() == item.objectId && item.count >= 1 && seen.insert(item.objectId).second,
           "Invalid post attachment");
    details.items.push_back(item);
  }
  details.requiredOstra = reader.Q();
  details.hasAttachments = Flag(reader);
  details.returned = Flag(reader);
  reader.End();
  // A letter is locked exactly when it has a price: locked with 0 is refused, and so is 500
  // without the lock. Items require the attachment flag, but the flag may stand without items.
  Demand(details.requiredOstra >= 0 && details.locked == (details.requiredOstra > 0) &&
             (details.hasAttachments || details.items.empty()),
         "Invalid post payment/attachment state");
}

// The list of items comes in parts, the first of which announces how many items there are.
void ReadItems(WireReader& reader, MailPacket& mail) {
  mail.part = reader.C();
  mail.count = reader.Count(MailCodec::MaximumItems);
  Demand(Between(mail.part, 1, ReadyPart), "Unsupported post item parts");
  // The first part ends after the count. The second goes on with the length of its list, which
  // must equal that count.
  if (mail.part != ReadyPart) return;
  Demand(reader.Count(MailCodec::MaximumItems) == mail.count, "Unsupported post item parts");
  std::set<std::int32_t> seen;
  for (int i = 0; i < mail.count; ++i) {
    const InventoryItem item = InventoryItem::Read(reader, /*product=*/false);
    // Equipped items cannot be sent, so the server must not offer them.
    Demand(item.count >= 1 && !item.equipped && seen.insert(item.objectId).second, "Invalid post sendable item");
    mail.items.push_back(item);
  }
}

void ReadChanges(WireReader& reader, MailPacket& mail) {
  // Unlike the other packets, this one names its board itself, with 1 for the inbox.
  mail.board = Flag(reader) ? MailBoard::Inbox : MailBoard::Outbox;
  std::set<std::int32_t> seen;
  for (int left = reader.Count(MailCodec::MaximumMessages); left > 0; --left) {
    const std::int32_t id = ReadId(reader, "Invalid mail ID");
    const MailChange change{id, reader.D()};
    // The three states are consecutive, from Gone (0) to Rejected (2), so a range check covers
    // them.
    Demand(Between(change.state, MailChange::Gone, MailChange::Rejected) && seen.insert(id).second,
           "Invalid post state change");
    mail.changes.push_back(change);
  }
}

std::optional<MailEvent> EventOf(int packetKey) {
  switch (packetKey) {
    case MailOpcode::Arrived: return MailEvent::Arrived;
    case MailOpcode::Inbox: return MailEvent::Inbox;
    case MailOpcode::ReceivedDetails: return MailEvent::ReceivedDetails;
    case MailOpcode::Outbox: return MailEvent::Outbox;
    case MailOpcode::SentDetails: return MailEvent::SentDetails;
    case MailOpcode::Items: return MailEvent::Items;
    case MailOpcode::Changed: return MailEvent::Changed;
    case MailOpcode::Sent: return MailEvent::Sent;
    case MailOpcode::Fee: return MailEvent::Fee;
    case MailOpcode::Unread: return MailEvent::Unread;
    default: return std::nullopt;
  }
}

}  // namespace

std::optional<MailPacket> MailCodec::TryDecode(ByteSpan packet) {
  // The key is checked before the size, because a large packet that is not about mail is no error
  // here.
  const std::optional<MailEvent> kind = EventOf(PacketKey(packet));
  if (!kind) return std::nullopt;
  Demand(packet.size() <= MaximumPacketSize, "Mail packet too large");
  WireReader reader = BodyOf(packet);
  MailPacket mail{*kind};
  // The kind implies the board. The others keep the default, the inbox, except for changes, whose
  // reader sets it.
  if (mail.kind == MailEvent::Outbox || mail.kind == MailEvent::SentDetails) mail.board = MailBoard::Outbox;
  switch (mail.kind) {
    case MailEvent::Inbox:
    case MailEvent::Outbox: ReadBoard(reader, mail); break;
    case MailEvent::ReceivedDetails:
    case MailEvent::SentDetails: ReadDetails(reader, mail); break;
    case MailEvent::Items: ReadItems(reader, mail); break;
    case MailEvent::Changed: ReadChanges(reader, mail); break;
    case MailEvent::Arrived:
    case MailEvent::Sent: mail.success = Flag(reader); break;
    case MailEvent::Fee: mail.fee = reader.Q(); break;
    case MailEvent::Unread: mail.count = reader.D(); break;
  }
  reader.End();
  // Both checks run for each kind, since a field that the packet did not set is 0 and passes. The
  // count of unread letters is read as a signed number and has no other check.
  Demand(Between(mail.fee, 0, HighestFee), "Invalid server attachment fee");
  Demand(mail.count >= 0, "Invalid unread-mail count");
  return mail;
}

}  // namespace orvessa
