#include "state/residences/residence_requests.h"

#include "protocol/localization.h"
#include "runtime/errors.h"
#include "state/requests.h"

namespace orvessa {

using Opcode = ResidenceRequestOpcode;

Bytes MainResidenceRequests::AttackerList(std::int32_t residenceId) {
  return BeginRequest(Opcode::AttackerList).D(residenceId).Bytes();
}

Bytes MainResidenceRequests::DefenderList(std::int32_t castleId) {
  return BeginRequest(Opcode::DefenderList).D(castleId).Bytes();
}

Bytes MainResidenceRequests::Join(std::int32_t residenceId, bool attacker, bool joining) {
  return BeginRequest(Opcode::Join).D(residenceId).D(attacker).D(joining).Bytes();
}

Bytes MainResidenceRequests::ConfirmDefender(std::int32_t castleId, std::int32_t clanId, bool approved) {
  return BeginRequest(Opcode::ConfirmDefender).D(castleId).D(clanId).D(approved).Bytes();
}

Bytes MainResidenceRequests::SetSiegeTime(std::int32_t castleId, std::int32_t unixSeconds) {
  return BeginRequest(Opcode::SetSiegeTime).D(castleId).D(unixSeconds).Bytes();
}

Bytes MainResidenceRequests::AllCastles() { return BeginRequest(Opcode::AllCastles).Bytes(); }
Bytes MainResidenceRequests::AllFortresses() { return BeginRequest(Opcode::AllFortresses).Bytes(); }
Bytes MainResidenceRequests::AllHalls() { return BeginRequest(Opcode::AllHalls).Bytes(); }

Bytes MainResidenceRequests::HeroWords(std::string_view text) {
  if (Length16(text) > HeroWordsMaximum) throw ArgumentError(L::F("Не более {0} символов.", HeroWordsMaximum), "text");
  return BeginRequest(Opcode::HeroWords).S(text).Bytes();
}

}  // namespace orvessa
