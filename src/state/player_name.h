#pragma once

#include <string_view>

#include "protocol/localization.h"
#include "state/requests.h"

namespace orvessa {

inline constexpr int MaximumPlayerNameLength = 32;

// Whether a request may name a player so.
inline bool IsPlayerName(std::string_view name) {
  return !IsBlank(name) && IsSingleLine(name, MaximumPlayerNameLength);
}

// The name itself; or an ArgumentError that is fit for the player.
inline std::string_view CheckedPlayerName(std::string_view name) {
  if (!IsPlayerName(name)) throw ArgumentError(L::T("Введите имя игрока"), "name");
  return name;
}

}  // namespace orvessa
