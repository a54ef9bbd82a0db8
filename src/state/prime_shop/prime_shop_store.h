#pragma once

#include <array>
#include <set>
#include <string_view>
#include <vector>

#include "protocol/wire_reader.h"
#include "state/opcodes.h"

namespace orvessa {

struct PrimeShopOpcode {
  enum : int {
    OpenMarker = Extended(0x39),  // shared: told by its text
    Points = Extended(0xD7),
    List = Extended(0xD8),
    Money = Extended(0xD9),
    Bought = Extended(0xDA),
    Given = Extended(0x11B),
    Notified = Extended(0x13B),
  };
};

// An article of the item shop: a number of one item.
struct PrimeShopProduct {
  std::int32_t id = 0, category = 0, paymentType = 0;
  std::int32_t price = 0;  // in ostra
  std::int32_t panel = 0, recommended = 0, salePercent = 0, minLevel = 0, maxLevel = 0, stock = 0;
  std::int32_t itemId = 0, count = 0, weight = 0;
  bool tradable = false;

  bool operator==(const PrimeShopProduct&) const = default;
};

enum class PrimeShopList { Catalog, Recent, Favorites };

class PrimeShopStore {
 public:
  static constexpr std::int32_t ResultSuccess = 1;
  static constexpr std::string_view OpenMarker = "__TAVRIN_CASHSHOP_OPEN_V1__";
  static constexpr int ProductLimit = 256, ItemLimit = 8;
  using Products = std::vector<PrimeShopProduct>;

  // Returns whether the packet was meant for this store. A DataError leaves the store unchanged.
  bool Apply(ByteSpan packet);
  void Reset();

  const Products& List(PrimeShopList list) const { return lists[int(list)]; }
  // Returns how often the list has arrived since the last reset.
  int Received(PrimeShopList list) const { return received[int(list)]; }
  bool IsFavorite(std::int32_t productId) const { return favorites.contains(productId); }
  // Looks in the catalog, then in the other lists. Returns null when no list has the product.
  const PrimeShopProduct* Find(std::int32_t productId) const;
  std::int64_t Ostra() const { return ostra; }
  std::int64_t Points() const { return points; }
  std::int32_t LastResult() const { return lastResult; }  // failures are negative
  bool LastResultGift() const { return lastResultGift; }
  std::int64_t Revision() const { return revision; }  // changes with the lists
  // Both survive a reset. They count the answers to purchases and gifts, and the server's requests to show the shop.
  std::int64_t ResultRevision() const { return resultRevision; }
  std::int64_t OpenRevision() const { return openRevision; }

  bool operator==(const PrimeShopStore&) const = default;

 private:
  void ApplyList(WireReader& reader);

  std::array<Products, 3> lists;
  std::array<int, 3> received{};
  std::set<std::int32_t> favorites;
  std::int64_t ostra = 0, points = 0;
  std::int32_t lastResult = 0;
  bool lastResultGift = false;
  std::int64_t revision = 0, resultRevision = 0, openRevision = 0;
};

}  // namespace orvessa
