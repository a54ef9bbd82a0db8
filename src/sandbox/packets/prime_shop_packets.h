#pragma once

#include "state/prime_shop/prime_shop_store.h"

namespace orvessa::packets {

Bytes PrimeShopProducts(PrimeShopList list, std::int64_t ostra, const PrimeShopStore::Products& products);
Bytes PrimeShopResult(bool gift, std::int32_t result);
// Asks the client to show the shop.
Bytes PrimeShopOpen();

}  // namespace orvessa::packets
