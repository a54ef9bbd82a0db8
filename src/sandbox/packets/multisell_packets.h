/*
 * Carries one page of an exchange list to its packet builder; the defaults describe a single page.
 */
#pragma once

#include "state/multisell/multisell_store.h"

namespace orvessa::packets {

struct MultiSellPage {
  std::int32_t listId = 0;
  int page = 1, pageSize = 1000;
  bool last = true;
  std::vector<ExchangeEntry> entries{};
};
Bytes MultiSell(const MultiSellPage& page);

}  // namespace orvessa::packets
