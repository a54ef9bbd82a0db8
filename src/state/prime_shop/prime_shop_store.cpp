/*
 * Keeps what the server tells about the item shop: its lists, the balances and the last answer to
 * a purchase or gift. Apply picks the packets by opcode and reads one to its end before it changes
 * a field, so a packet that fails a check changes nothing. The revision counters let a caller
 * notice news by comparing numbers.
 */
#include "state/prime_shop/prime_shop_store.h"

#include <algorithm>

#include "state/packet_checks.h"

namespace orvessa {
namespace {

constexpr int ScreenMessageFields = 11;  // in front of its text

// Returns whether the packet opens the shop: a screen message that consists of this text alone is not shown.
bool IsOpenMarker(ByteSpan packet) {
  // The text begins at byte 47: 3 bytes, then 11 fields of 4 bytes.
  const std::size_t textAt = 3 + ScreenMessageFields * sizeof(std::int32_t);
  // Two bytes for a character and the closing zero: the 27 characters take 56 bytes, so a marker
  // packet has exactly 103. This test also keeps the indexes below within the packet.
  if (packet.size() != textAt + 2 * (PrimeShopStore::OpenMarker.size() + 1)) return false;
  for (std::size_t i = 0; i <= PrimeShopStore::OpenMarker.size(); ++i) {
    const char expected = i < PrimeShopStore::OpenMarker.size() ? PrimeShopStore::OpenMarker[i] : '\0';
    if (packet[textAt + 2 * i] != std::uint8_t(expected) || packet[textAt + 2 * i + 1] != 0) return false;
  }
  return true;
}

void SkipD(WireReader& reader, int count) { reader.Skip(count * int(sizeof(std::int32_t))); }

PrimeShopProduct ReadProduct(WireReader& reader) {
  PrimeShopProduct product{.id = reader.D(),
                           .category = reader.C(),
                           .paymentType = reader.C(),
                           .price = reader.D(),
                           .panel = reader.C(),
                           .recommended = reader.D()};
  SkipD(reader, 2);
  reader.Skip(5);
  product.stock = reader.D();
  SkipD(reader, 1);
  product.salePercent = reader.C();
  product.minLevel = reader.C();
  product.maxLevel = reader.C();
  SkipD(reader, 4);
  const int items = reader.C();
  Demand(items <= PrimeShopStore::ItemLimit, "Prime shop items");
  for (int i = 0; i < items; ++i) {
    const std::int32_t itemId = reader.D(), count = reader.D(), weight = reader.D();
    const bool tradable = reader.D() != 0;
    // Further items are read to bring the reader to the next product, but the first one alone is
    // kept. Without items, the item fields stay 0.
    if (i > 0) continue;
    product.itemId = itemId;
    product.count = count;
    product.weight = weight;
    product.tradable = tradable;
  }
  return product;
}

}  // namespace

bool PrimeShopStore::Apply(ByteSpan packet) {
  const int opcode = PacketKey(packet);
  if (opcode == PrimeShopOpcode::OpenMarker) {
    if (!IsOpenMarker(packet)) return false;
    ++openRevision;
    return true;
  }
  if (opcode != PrimeShopOpcode::List && opcode != PrimeShopOpcode::Points && opcode != PrimeShopOpcode::Money &&
      opcode != PrimeShopOpcode::Bought && opcode != PrimeShopOpcode::Given && opcode != PrimeShopOpcode::Notified)
    return false;

  WireReader reader = BodyOf(packet);
  if (opcode == PrimeShopOpcode::List) {
    ApplyList(reader);
  } else if (opcode == PrimeShopOpcode::Points) {
    SkipD(reader, 1);
    const std::int64_t told = reader.Q();
    SkipD(reader, 1);
    reader.End();
    points = told;
  } else if (opcode == PrimeShopOpcode::Money) {
    SkipD(reader, 2);
    SkipD(reader, 4 * reader.Count(ItemLimit));
    const std::int64_t told = reader.Q();
    reader.Skip(2 * sizeof(std::int64_t));
    reader.End();
    ostra = told;
  } else if (opcode == PrimeShopOpcode::Notified) {
    reader.H();
    reader.End();
  } else {
    const std::int32_t result = reader.D();
    reader.End();
    lastResult = result;
    lastResultGift = opcode == PrimeShopOpcode::Given;
    ++resultRevision;
  }
  return true;
}

void PrimeShopStore::ApplyList(WireReader& reader) {
  const std::int64_t money = reader.Q();
  reader.Q();
  const int type = reader.C();
  // The type becomes an index into `lists`, so 3 or more is refused before it is used.
  Demand(type < std::ssize(lists), "Prime shop list type");
  const int count = reader.Count(ProductLimit);
  Products products;
  for (int i = 0; i < count; ++i) products.push_back(ReadProduct(reader));
  reader.End();

  ostra = money;
  // The set mirrors the latest favorites list: it is rebuilt whole, so a product missing from the
  // new list is no longer a favorite.
  if (PrimeShopList(type) == PrimeShopList::Favorites) {
    favorites.clear();
    for (const PrimeShopProduct& product : products) favorites.insert(product.id);
  }
  lists[type] = std::move(products);
  ++received[type];
  ++revision;
}

const PrimeShopProduct* PrimeShopStore::Find(std::int32_t productId) const {
  for (const Products& list : lists) {
    const auto found = std::ranges::find(list, productId, &PrimeShopProduct::id);
    // The pointer reaches into a stored list and dangles once that list is replaced or the store
    // is reset.
    if (found != list.end()) return &*found;
  }
  return nullptr;
}

void PrimeShopStore::Reset() {
  PrimeShopStore fresh;
  // Raised by one instead of starting at 0, so that a reader who compares revisions sees the lists
  // go.
  fresh.revision = revision + 1;
  fresh.resultRevision = resultRevision;
  fresh.openRevision = openRevision;
  *this = std::move(fresh);
}

}  // namespace orvessa
