/*
 * Builds the request packets about residences and their sieges as finished bytes, without sending
 * them. BeginRequest writes the opcode, and the chained calls append the fields, so their order is
 * the wire format. Nothing is kept between calls, and only the text for the monument is checked
 * before it is packed.
 */
#include "state/residences/residence_requests.h"

#include "protocol/localization.h"
#include "runtime/errors.h"
#include "state/requests.h"

namespace orvessa {

using Opcode = ResidenceRequestOpcode;

Bytes ResidenceRequests::AttackerList(std::int32_t residenceId) {
  return BeginRequest(Opcode::AttackerList).D(residenceId).Bytes();
}

Bytes ResidenceRequests::DefenderList(std::int32_t castleId) {
  return BeginRequest(Opcode::DefenderList).D(castleId).Bytes();
}

Bytes ResidenceRequests::Join(std::int32_t residenceId, bool attacker, bool joining) {
  // Both flags go out as full D fields holding 0 or 1, the side first: signing up as a defender
  // writes 0, then 1.
  return BeginRequest(Opcode::Join).D(residenceId).D(attacker).D(joining).Bytes();
}

Bytes ResidenceRequests::ConfirmDefender(std::int32_t castleId, std::int32_t clanId, bool approved) {
  return BeginRequest(Opcode::ConfirmDefender).D(castleId).D(clanId).D(approved).Bytes();
}

Bytes ResidenceRequests::SetSiegeTime(std::int32_t castleId, std::int32_t unixSeconds) {
  return BeginRequest(Opcode::SetSiegeTime).D(castleId).D(unixSeconds).Bytes();
}

Bytes ResidenceRequests::AllCastles() { return BeginRequest(Opcode::AllCastles).Bytes(); }
Bytes ResidenceRequests::AllFortresses() { return BeginRequest(Opcode::AllFortresses).Bytes(); }
Bytes ResidenceRequests::AllHalls() { return BeginRequest(Opcode::AllHalls).Bytes(); }

Bytes ResidenceRequests::HeroWords(std::string_view text) {
  // The limit is in 16-bit units, not in bytes of the string: 300 units pass, and 301 throw before
  // a packet is begun.
  if (Length16(text) > HeroWordsMaximum) throw ArgumentError(L::F("Не более {0} символов.", HeroWordsMaximum), "text");
  return BeginRequest(Opcode::HeroWords).S(text).Bytes();
}

}  // namespace orvessa
