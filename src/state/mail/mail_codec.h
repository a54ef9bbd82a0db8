#pragma once

#include <optional>
#include <string>
#include <vector>

#include "state/inventory/inventory_item.h"
#include "state/opcodes.h"

namespace orvessa {

struct MailOpcode {
  enum : int {
    Arrived = Extended(0x00AA),
    Inbox = Extended(0x00AB),
    ReceivedDetails = Extended(0x00AC),
    Outbox = Extended(0x00AD),
    SentDetails = Extended(0x00AE),
    Items = Extended(0x00B3),
    Changed = Extended(0x00B4),
    Sent = Extended(0x00B5),
    Fee = Extended(0x00B6),
    Unread = Extended(0x013D),
  };
};

enum class MailBoard { Inbox, Outbox };
enum class MailEvent { Inbox, Outbox, ReceivedDetails, SentDetails, Items, Fee, Sent, Arrived, Changed, Unread };

// A row of a board.
struct MailEntry {
  std::int32_t id = 0;
  std::int32_t mailType = 0;  // 0 between characters; any other can be neither answered nor sent back
  std::string subject, correspondent;
  std::int32_t expirationSeconds = 0;  // seconds since 1970, by the server's clock; the highest value: never
  bool locked = false;                 // the recipient has to pay the sender before he gets the items
  bool unread = false, canReply = false, hasAttachments = false, returned = false;

  bool operator==(const MailEntry&) const = default;
};

// An opened letter.
struct MailDetails {
  MailBoard board = MailBoard::Inbox;
  std::int32_t id = 0, mailType = 0;
  std::string correspondent, subject, body;
  bool locked = false, hasAttachments = false, returned = false;
  std::int64_t requiredOstra = 0;  // what the recipient has to pay the sender for the items; 0 unless `locked`
  std::vector<InventoryItem> items;

  bool operator==(const MailDetails&) const = default;
};

struct MailChange {
  enum State : std::int32_t { Gone, Read, Rejected };

  std::int32_t id = 0, state = Gone;
};

// An item that is attached to a letter, and how many of it.
struct MailSelection {
  std::int32_t objectId = 0;
  std::int64_t count = 0;
};

// A decoded packet. `kind` decides which fields are set.
struct MailPacket {
  MailEvent kind = MailEvent::Arrived;
  MailBoard board = MailBoard::Inbox;
  std::int32_t serverTime = 0;               // seconds since 1970
  std::int64_t messageFee = 0, slotFee = 0;  // what a sender pays in ostra: for a letter, and for each attached item
  std::int64_t fee = 0;                      // the server's quote in ostra for the chosen items
  std::int32_t count = 0;                    // of the items that can be attached, or of the unread letters
  std::int32_t part = 0;                     // of the list of these items: 1 has only their count, 2 has the items
  bool success = false;
  std::vector<MailEntry> entries;
  std::vector<InventoryItem> items;
  std::vector<MailChange> changes;
  MailDetails details;
};

struct MailCodec {
  static constexpr int MaximumMessages = 1024, MaximumItems = MaximumInventoryItems, MaximumAttachments = 8;
  static constexpr int MaximumReceiverLength = 24, MaximumSubjectLength = 128, MaximumBodyLength = 1000;

  // Returns nothing for a packet that is not about mail.
  static std::optional<MailPacket> TryDecode(ByteSpan packet);
};

}  // namespace orvessa
