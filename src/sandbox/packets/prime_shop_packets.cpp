/*
 * Builds the packets of the shop: the product list, the outcome of a purchase or gift, and the
 * marker that opens it.
 */
#include "sandbox/packets/prime_shop_packets.h"

#include "sandbox/packets/packet_fields.h"

namespace orvessa::packets {

Bytes PrimeShopProducts(PrimeShopList list, std::int64_t ostra, const PrimeShopStore::Products& products) {
  WireWriter w = Begin(PrimeShopOpcode::List).Q(ostra).Q(0).C(int(list)).D(int(products.size()));
  for (const PrimeShopProduct& p : products) {
    w.D(p.id).C(p.category).C(p.paymentType).D(p.price).C(p.panel).D(p.recommended).D(0).D(0).Zeros(5).D(p.stock).D(0);
    w.C(p.salePercent).C(p.minLevel).C(p.maxLevel).D(0).D(0).D(0).D(0);
    // This byte tells the reader whether the four item fields follow; with itemId 0 the record
    // ends here.
    w.C(p.itemId != 0);
    if (p.itemId != 0) w.D(p.itemId).D(p.count).D(p.weight).D(p.tradable);
  }
  return w.Bytes();
}

Bytes PrimeShopResult(bool gift, std::int32_t result) {
  return Words(gift ? PrimeShopOpcode::Given : PrimeShopOpcode::Bought, {result});
}

Bytes PrimeShopOpen() {
  constexpr int FieldBytes = 44;
  return Begin(PrimeShopOpcode::OpenMarker).Zeros(FieldBytes).S(PrimeShopStore::OpenMarker).Bytes();
}

}  // namespace orvessa::packets
