#pragma once

#include <cmath>
#include <string>
#include <string_view>

#include "ui/presses/presses.h"

namespace orvessa {

// Makes a destructive action require two presses. The first one arms its key for `seconds`.
struct SecondPress {
  double seconds = INFINITY, armedAt = 0;
  std::string armed;

  // Returns true for the second press, if it cannot be an accidental repetition of the first: the button stays at the
  // same place.
  bool Press(std::string_view key, double now) {
    const double began = now - GreatestPressAge();
    const bool second = !key.empty() && Armed(now) == key;
    // A button may have ignored the last press of the series.
    const bool tooSoon = second && (began < armedAt + RepeatSeconds || PauseBeforePress() < RepeatSeconds);
    armedAt = now;  // also after a press that came too soon: the same series may continue
    if (tooSoon) return false;
    armed = second ? "" : key;
    return second;
  }
  // Returns the armed key, or an empty text. Add it to the view's key.
  std::string_view Armed(double now) const { return now - armedAt <= seconds ? std::string_view(armed) : ""; }
};

}  // namespace orvessa
