#pragma once

#include <string_view>

#include "measure/base.h"
#include "runtime/bytes.h"
#include "state/opcodes.h"

namespace orvessa {

struct ResidenceRequestOpcode {
  enum : int {
    AttackerList = 0xAB,
    DefenderList = 0xAC,
    Join = 0xAD,
    ConfirmDefender = 0xAE,
    SetSiegeTime = 0xAF,
    HeroWords = Extended(0x0005),
    AllCastles = Extended(0x0039),
    AllFortresses = Extended(0x003A),
    AllHalls = Extended(0x003B),
  };
};

struct ResidenceRequests {
  static constexpr int HeroWordsMaximum = 300;

  static Bytes AttackerList(std::int32_t residenceId);
  static Bytes DefenderList(std::int32_t castleId);
  // Signs the clan up for a side of the siege, or takes it off the list.
  static Bytes Join(std::int32_t residenceId, bool attacker, bool joining);
  static Bytes ConfirmDefender(std::int32_t castleId, std::int32_t clanId, bool approved);
  static Bytes SetSiegeTime(std::int32_t castleId, std::int32_t unixSeconds);
  static Bytes AllCastles();
  static Bytes AllFortresses();
  static Bytes AllHalls();
  // Sets the text that the monument of heroes shows for the own character. Throws ArgumentError, with a message for the
  // player, when it is too long.
  static Bytes HeroWords(std::string_view text);
};

}  // namespace orvessa
