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
struct MainMailEntry {
  std::int32_t id = 0;
  std::int32_t mailType = 0;  // 0 between characters; any other can be neither answered nor sent back
  std::string subject, correspondent;
  std::int32_t expirationSeconds = 0;  // of the server's clock
  bool locked = false;                 // its items are paid for on delivery
  bool unread = false, canReply = false, hasAttachments = false, returned = false;

  bool operator==(const MainMailEntry&) const = default;
};

// An opened letter.
struct MainMailDetails {
  MailBoard board = MailBoard::Inbox;
  std::int32_t id = 0, mailType = 0;
  std::string correspondent, subject, body;
  bool locked = false, hasAttachments = false, returned = false;
  std::int64_t requiredOstra = 0;
  std::vector<InventoryItem> items;

  bool operator==(const MainMailDetails&) const = default;
};

struct MainMailChange {
  enum State : std::int32_t { Gone, Read, Rejected };

  std::int32_t id = 0, state = Gone;
};

// A number of one item from the inventory.
struct MainMailSelection {
  std::int32_t objectId = 0;
  std::int64_t count = 0;
};

// A decoded packet. `kind` decides which fields are set.
struct MainMailPacket {
  MailEvent kind = MailEvent::Arrived;
  MailBoard board = MailBoard::Inbox;
  std::int32_t serverTime = 0;
  std::int64_t messageFee = 0, slotFee = 0, fee = 0;
  std::int32_t count = 0, part = 0;
  bool success = false;
  std::vector<MainMailEntry> entries;
  std::vector<InventoryItem> items;
  std::vector<MainMailChange> changes;
  MainMailDetails details;
};

struct MainMailCodec {
  static constexpr int MaximumMessages = 1024, MaximumItems = MaximumInventoryItems, MaximumAttachments = 8;
  static constexpr int MaximumReceiverLength = 24, MaximumSubjectLength = 128, MaximumBodyLength = 1000;

  // Returns nothing for a packet that is not about mail.
  static std::optional<MainMailPacket> TryDecode(ByteSpan packet);
};

}  // namespace orvessa
