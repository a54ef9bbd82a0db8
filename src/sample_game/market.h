#pragma once

#include <span>

#include "sample_game/items.h"

// What can be had for money or for other things.
namespace orvessa::sample {

struct Ware {
  int itemId;
  int stock = 0;  // 0: as many as one likes
};
// On Ivona's counter.
std::span<const Ware> ShopWares();
// What a merchant gives for a thing; 0 when nobody wants it.
std::int64_t SellingPrice(const Item& item);

// A count of 0 is an empty place.
struct ExchangePart {
  int itemId = 0;
  int count = 0;
  int enchant = 0;
};
struct Exchange {
  ExchangePart gives[2], takes[3];
  bool many = true;  // several times at once
};
// Tilda's.
std::span<const Exchange> Exchanges();

// The item shop. Categories: 1 enchanting, 2 supplies, 3 jewellery, 4 special, 5 the rest. Badges: 1 offer, 2 sale,
// 3 new, 4 favourite of all.
struct ShopArticle {
  int id, category, itemId, count, price;
  int badge = 0, salePercent = 0, minLevel = 0;
};
std::span<const ShopArticle> ShopArticles();

}  // namespace orvessa::sample
