#include "state/residences/residence_requests.h"

#include "protocol/localization.h"
#include "runtime/errors.h"
#include "state/requests.h"

namespace orvessa {

Bytes MainResidenceRequests::HeroWords(std::string_view text) {
  if (Length16(text) > HeroWordsMaximum) throw ArgumentError(L::F("Не более {0} символов.", HeroWordsMaximum), "text");
  return BeginRequest(ResidenceRequestOpcode::HeroWords).S(text).Bytes();
}

}  // namespace orvessa
