#pragma once

#include <cmath>
#include <optional>
#include <span>
#include <string>
#include <utility>

#include "protocol/localization.h"

namespace orvessa {

// The one request of a store that waits for its answer. Operation{} is none.
template <class Operation>
struct Outstanding {
  double seconds, sentAt = 0;
  Operation current{};
  int serial = 0;  // of the newest. Its sender keeps the number, so a send that fails late ends no later wait

  bool Pending() const { return current != Operation{}; }
  // False while one is out, and for a time that is no number.
  bool Begin(Operation operation, double now) {
    if (Pending() || !std::isfinite(now)) return false;
    current = operation;
    sentAt = now;
    ++serial;
    return true;
  }
  Operation End() { return std::exchange(current, Operation{}); }
  // Its sender is not to speak of it any more, either.
  Operation Forget() {
    ++serial;
    return End();
  }
  // Whether that one is still out.
  bool Waits(int number) const { return Pending() && number == serial; }
  bool Overdue(double now) const { return Pending() && now - sentAt > seconds; }

  bool operator==(const Outstanding&) const = default;
};

// The translated text that a table has for a system message, if the message is an answer at all.
inline std::optional<std::string> AnswerText(std::span<const CodedText> table, int messageId) {
  for (const CodedText& row : table) {
    if (row.code == messageId) return L::T(row.source);
  }
  return std::nullopt;
}

}  // namespace orvessa
