#include "state/party/party_records.h"

#include "protocol/localization.h"
#include "state/packet_checks.h"

namespace orvessa {

std::string PartyLootRule::Name(std::int32_t rule) {
  static constexpr const char* Names[] = {LOOTNAMES};
  RequireArgument(Between(rule, 0, Last), "rule");
  return L::T(Names[rule]);
}

}  // namespace orvessa
