#pragma once

#include <cmath>
#include <string>
#include <string_view>

namespace orvessa {

// What destroys takes two presses. The first arms its key, for so many seconds.
struct SecondPress {
  double seconds = INFINITY, armedAt = 0;
  std::string armed;

  // True the second time.
  bool Press(std::string_view key, double now) {
    const bool second = !key.empty() && Armed(now) == key;
    armed = second ? "" : key;
    armedAt = now;
    return second;
  }
  // Empty for none. It belongs in the view's key.
  std::string_view Armed(double now) const { return now - armedAt <= seconds ? std::string_view(armed) : ""; }
};

}  // namespace orvessa
