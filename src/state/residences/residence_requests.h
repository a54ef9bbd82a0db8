#pragma once

#include <string_view>

#include "measure/base.h"
#include "runtime/bytes.h"
#include "state/opcodes.h"

namespace orvessa {

struct ResidenceRequestOpcode {
  enum : int { HeroWords = Extended(0x0005) };
};

struct MainResidenceRequests {
  static constexpr int HeroWordsMaximum = 300;

  // What the monument of heroes shows for the own character. ArgumentError, fit for the player, for too long a text.
  static Bytes HeroWords(std::string_view text);
};

}  // namespace orvessa
