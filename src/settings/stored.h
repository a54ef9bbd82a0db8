#pragma once

#include <string_view>

#include "runtime/numbers.h"
#include "runtime/preferences.h"
#include "settings/base.h"

// Settings that only consist of a stored preference: `if (ControlSettings::tapToMove())`. Whatever is stored, the value
// read is always valid.
namespace orvessa {

struct StoredFlag {
  std::string_view key;
  bool defaultValue;

  bool operator()() const { return Prefs().GetInt(key, defaultValue) != 0; }
  void Set(bool value) const {
    Prefs().Set(key, int(value));
    Prefs().Save();
  }
};

struct StoredNumber {
  std::string_view key;
  float defaultValue, lowest, highest;

  float operator()() const { return Clamp(Prefs().GetFloat(key, defaultValue), lowest, highest); }
  // Ignores values that are not finite.
  void Set(float value) const {
    if (!std::isfinite(value)) return;
    Prefs().Set(key, Clamp(value, lowest, highest));
    Prefs().Save();
  }
};

// The member of an enumeration that counts from 0 to `last`; any other stored number reads as `otherwise`.
template <class E>
E ReadChoice(std::string_view key, E otherwise, E last) {
  const int stored = Prefs().GetInt(key, int(otherwise));
  return stored >= 0 && stored <= int(last) ? E(stored) : otherwise;
}

template <class E>
struct StoredChoice {
  std::string_view key;
  E defaultValue, last;

  E operator()() const { return ReadChoice(key, defaultValue, last); }
  void Set(E value) const {
    Prefs().Set(key, int(value));
    Prefs().Save();
  }
};

}  // namespace orvessa
