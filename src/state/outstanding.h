#pragma once

#include <cmath>
#include <optional>
#include <span>
#include <string>
#include <utility>

#include "protocol/localization.h"

namespace orvessa {

// The only request of a store that is waiting for its answer. Operation{} means none.
template <class Operation>
struct Outstanding {
  double seconds, sentAt = 0;
  Operation current{};
  int serial = 0;  // number of the newest request. Its sender keeps it, so that a late failure cannot end a newer one

  bool Pending() const { return current != Operation{}; }
  // Returns false while a request is outstanding, and for a time that is not finite.
  bool Begin(Operation operation, double now) {
    if (Pending() || !std::isfinite(now)) return false;
    current = operation;
    sentAt = now;
    ++serial;
    return true;
  }
  Operation End() { return std::exchange(current, Operation{}); }
  // Ends the request, and makes the number that its sender keeps invalid, too.
  Operation Forget() {
    ++serial;
    return End();
  }
  // True while the request with this number is outstanding.
  bool Waits(int number) const { return Pending() && number == serial; }
  bool Overdue(double now) const { return Pending() && now - sentAt > seconds; }

  bool operator==(const Outstanding&) const = default;
};

// Returns the translated text that `table` has for a system message, or nothing when the message is not an answer.
inline std::optional<std::string> AnswerText(std::span<const CodedText> table, int messageId) {
  for (const CodedText& row : table) {
    if (row.code == messageId) return L::T(row.source);
  }
  return std::nullopt;
}

}  // namespace orvessa
