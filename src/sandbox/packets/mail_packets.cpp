/*
 * Builds the packets of the post: the two boards, a single letter, the items that can be sent, and
 * short notices. Inbox and Outbox share one writer of entries, and items use the records of the
 * inventory packets. Subjects and bodies pass through Spoken, but a correspondent's name does not.
 */
#include "sandbox/packets/mail_packets.h"

#include "sandbox/packets/inventory_packets.h"
#include "sandbox/packets/packet_fields.h"
#include "sandbox/packets/spoken.h"

namespace orvessa::packets {
namespace {

// Returns an open writer, so that Inbox can add the fees after the entries while Outbox finishes
// at once.
WireWriter Board(int opcode, std::int32_t serverTime, std::span<const MailEntry> entries) {
  const bool inbox = opcode == MailOpcode::Inbox;
  WireWriter w = Begin(opcode);
  w.D(serverTime).D(int(entries.size()));
  for (const MailEntry& e : entries) {
    // The fields that only the inbox has stand at the start and near the end of an entry, so the
    // two boards need different readers.
    if (inbox) w.D(e.mailType);
    w.D(e.id).S(Spoken(e.subject)).S(e.correspondent).D(e.locked).D(e.expirationSeconds).D(e.unread).D(e.canReply);
    w.D(e.hasAttachments);
    if (inbox) w.D(e.returned);
    w.D(0);
  }
  return w;
}

}  // namespace

Bytes Inbox(std::int32_t serverTime, std::span<const MailEntry> entries, PostFees fees) {
  return Board(MailOpcode::Inbox, serverTime, entries).D(fees.message).D(fees.slot).Bytes();
}

Bytes Outbox(std::int32_t serverTime, std::span<const MailEntry> entries) {
  return Board(MailOpcode::Outbox, serverTime, entries).Bytes();
}

Bytes MailDetails(const orvessa::MailDetails& letter) {
  const bool inbox = letter.board == MailBoard::Inbox;
  WireWriter w = Begin(inbox ? MailOpcode::ReceivedDetails : MailOpcode::SentDetails);
  w.D(letter.mailType).D(letter.id).D(letter.locked);
  if (inbox) w.D(0);
  w.S(letter.correspondent).S(Spoken(letter.subject)).S(Spoken(letter.body)).D(int(letter.items.size()));
  // Records are made one at a time because each is followed by the object id, although the record
  // already contains it.
  for (const InventoryItem& item : letter.items) w.B(ItemRecords({item})).D(item.objectId);
  return w.Q(letter.requiredOstra).D(letter.hasAttachments).D(letter.returned).Bytes();
}

Bytes SendableItemsStart(int total) { return Begin(MailOpcode::Items).C(1).D(total).Bytes(); }

Bytes SendableItems(const std::vector<InventoryItem>& items) {
  const int count = int(items.size());
  // Marked 2 after the announcement's 1, with the count written twice. Unlike ItemList, it ends
  // with the last record.
  return Begin(MailOpcode::Items).C(2).D(count).D(count).B(ItemRecords(items)).Bytes();
}

Bytes MailChanges(MailBoard board, std::span<const MailChange> changes) {
  WireWriter w = Begin(MailOpcode::Changed);
  // The board is reduced to a flag: 1 for the inbox, 0 for anything else.
  w.D(board == MailBoard::Inbox).D(int(changes.size()));
  for (const MailChange& change : changes) w.D(change.id).D(change.state);
  return w.Bytes();
}

Bytes MailSent(bool success) { return Words(MailOpcode::Sent, {success}); }
Bytes MailArrived() { return Words(MailOpcode::Arrived, {1}); }
Bytes UnreadMail(std::int32_t count) { return Words(MailOpcode::Unread, {count}); }

}  // namespace orvessa::packets
