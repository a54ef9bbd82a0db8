#pragma once

#include <cmath>
#include <string>
#include <string_view>

#include "ui/toolkit/press_delay.h"
#include "ui/toolkit/weighty_button.h"

namespace orvessa {

// What destroys takes two presses. The first arms its key, for so many seconds.
struct SecondPress {
  double seconds = INFINITY, armedAt = 0;
  std::string armed;

  // True the second time, once that cannot be the first one repeated: the button lies where it did.
  bool Press(std::string_view key, double now) {
    const double began = now - LongestPress();
    const bool second = !key.empty() && Armed(now) == key;
    const bool tooSoon = second && began < armedAt + RepeatSeconds;
    armedAt = now;  // also after one that came too soon: more of the same series may follow
    if (tooSoon) return false;
    armed = second ? "" : key;
    return second;
  }
  // Empty for none. It belongs in the view's key.
  std::string_view Armed(double now) const { return now - armedAt <= seconds ? std::string_view(armed) : ""; }
};

}  // namespace orvessa
