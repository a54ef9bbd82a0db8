#pragma once

#include <span>

#include "sample_game/items.h"

// Everything that is sold or exchanged for other items.
namespace orvessa::sample {

struct Ware {
  int itemId;
  int stock = 0;  // 0: unlimited
};
// The items that Ivona sells.
std::span<const Ware> ShopWares();
// Returns what a merchant pays for an item; 0 when it cannot be sold.
std::int64_t SellingPrice(const Item& item);

// One item of an exchange. A count of 0 means that the place is unused.
struct ExchangePart {
  int itemId = 0;
  int count = 0;
  int enchant = 0;
};
struct Exchange {
  ExchangePart gives[2], takes[3];
  bool many = true;  // can be made several times at once
};
// The exchanges that Tilda offers.
std::span<const Exchange> Exchanges();

// The item shop. Categories: 1 enchanting, 2 supplies, 3 jewellery, 4 special, 5 the rest. Badges: 1 offer, 2 sale,
// 3 new, 4 favourite of all.
struct ShopArticle {
  int id, category, itemId, count, price;
  int badge = 0, salePercent = 0, minLevel = 0;
};
std::span<const ShopArticle> ShopArticles();

}  // namespace orvessa::sample
