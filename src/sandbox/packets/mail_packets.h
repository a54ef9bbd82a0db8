#pragma once

#include <span>

#include "state/mail/mail_codec.h"

namespace orvessa::packets {

struct PostFees {
  std::int32_t message = 0, slot = 0;
};

Bytes Inbox(std::int32_t serverTime, std::span<const MailEntry> entries, PostFees fees);
Bytes Outbox(std::int32_t serverTime, std::span<const MailEntry> entries);
Bytes MailDetails(const orvessa::MailDetails& letter);
// The items are sent as an announcement followed by the list.
Bytes SendableItemsStart(int total);
Bytes SendableItems(const std::vector<InventoryItem>& items);
Bytes MailChanges(MailBoard board, std::span<const MailChange> changes);
Bytes MailSent(bool success);
Bytes MailArrived();
Bytes UnreadMail(std::int32_t count);

}  // namespace orvessa::packets
