#pragma once

#include <span>
#include <string_view>

#include "state/mail/mail_codec.h"

namespace orvessa {

struct MailRequest {
  enum : int {
    Items = Extended(0x0062),
    Send = Extended(0x0063),
    Inbox = Extended(0x0064),
    DeleteInbox = Extended(0x0065),
    ReceivedDetails = Extended(0x0066),
    Receive = Extended(0x0067),
    Reject = Extended(0x0068),
    Outbox = Extended(0x0069),
    DeleteOutbox = Extended(0x006A),
    SentDetails = Extended(0x006B),
    CancelSent = Extended(0x006C),
    Fee = Extended(0x006D),
  };
};

// The functions that return a request throw ArgumentError for values that the server would refuse.
struct MailRequests {
  static constexpr std::size_t MaximumDeletions = 240;

  // Returns whether the text can be sent: no NUL, no half surrogate pair, at most `maximumLength` 16-bit units.
  static bool ValidText(std::string_view text, int maximumLength);

  static Bytes List(MailBoard board);
  static Bytes Details(MailBoard board, std::int32_t id);
  static Bytes Items();
  static Bytes Fee(std::span<const MailSelection> items);
  // `payment` is used only with `cod`, payment on delivery.
  static Bytes Send(std::string_view recipient, std::string_view subject, std::string_view body, bool cod,
                    std::int64_t payment, std::span<const MailSelection> items);
  static Bytes Receive(std::int32_t id);
  static Bytes Reject(std::int32_t id);
  static Bytes CancelSent(std::int32_t id);
  static Bytes Delete(MailBoard board, std::span<const std::int32_t> ids);
};

}  // namespace orvessa
