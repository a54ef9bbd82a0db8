/*
 * Translates the number of a party loot rule into its name.
 */
#include "state/party/party_records.h"

#include "protocol/localization.h"
#include "state/packet_checks.h"

namespace orvessa {

std::string PartyLootRule::Name(std::int32_t rule) {
  // Indexed by the rule, so the order must follow the enum.
  static constexpr const char* Names[] = {L::N("Забирает поднявший"), L::N("Случайный"), L::N("Случайный + спойл"),
                                          L::N("По очереди"), L::N("По очереди + спойл")};
  // Must precede the table access; 0 to 4 pass.
  RequireArgument(Between(rule, 0, Last), "rule");
  return L::T(Names[rule]);
}

}  // namespace orvessa
