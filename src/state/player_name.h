#pragma once

#include <string_view>

#include "protocol/localization.h"
#include "state/requests.h"

namespace orvessa {

inline constexpr int MaximumPlayerNameLength = 32;

// Returns whether a request may contain this name of a player.
inline bool IsPlayerName(std::string_view name) {
  return !IsBlank(name) && IsSingleLine(name, MaximumPlayerNameLength);
}

// Returns `name`, or throws ArgumentError with a message for the player.
inline std::string_view CheckedPlayerName(std::string_view name) {
  if (!IsPlayerName(name)) throw ArgumentError(L::T("Введите имя игрока"), "name");
  return name;
}

}  // namespace orvessa
