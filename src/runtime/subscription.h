#pragma once

#include <utility>

#include "runtime/action.h"

namespace runtime {

// Keeps a handler, a sink or a timer alive. It ends with this object.
class Subscription {
 public:
  Subscription() = default;
  explicit Subscription(Action end) : end(std::move(end)) {}
  Subscription(Subscription&&) noexcept = default;
  Subscription& operator=(Subscription other) noexcept {
    std::swap(end, other.end);
    return *this;
  }
  ~Subscription() { Reset(); }

  void Reset() {
    if (Action last = std::move(end)) last();
  }
  explicit operator bool() const { return bool(end); }

 private:
  Action end;
};

}  // namespace runtime
