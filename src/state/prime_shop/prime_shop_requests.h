/*
 * Turns actions in the item shop into finished request packets. The builders keep no state: they
 * start a request with its opcode, append the fields in wire order and return the bytes. Buy and
 * Gift share one private step that checks the numbers, so that both send a product and an amount
 * under the same rules.
 */
#pragma once

#include <string_view>

#include "state/prime_shop/prime_shop_store.h"
#include "state/requests.h"

namespace orvessa {

struct PrimeShopRequest {
  enum : int {
    Points = Extended(0x87),
    List = Extended(0x88),
    Info = Extended(0x89),
    Buy = Extended(0x8A),
    Recent = Extended(0x8B),
    Gift = Extended(0xB4),
    AddFavorite = Extended(0xD0),
    RemoveFavorite = Extended(0xD1),
  };
};

// Buy and Gift throw ArgumentError for invalid values.
struct PrimeShopRequests {
  static constexpr int MaximumAmount = 99, ReceiverLimit = 24, TitleLimit = 128, ContentLimit = 1000;

  static Bytes Points() { return BeginRequest(PrimeShopRequest::Points).Bytes(); }
  static Bytes List(PrimeShopList list) { return BeginRequest(PrimeShopRequest::List).D(int(list)).Bytes(); }
  static Bytes Info(std::int32_t productId) { return BeginRequest(PrimeShopRequest::Info).D(productId).Bytes(); }
  static Bytes Recent() { return BeginRequest(PrimeShopRequest::Recent).Bytes(); }
  static Bytes Buy(std::int32_t productId, std::int32_t amount) {
    return Order(PrimeShopRequest::Buy, productId, amount).Bytes();
  }
  static Bytes Gift(std::int32_t productId, std::int32_t amount, std::string_view receiver, std::string_view title,
                    std::string_view content);
  static Bytes Favorite(std::int32_t productId, bool add) {
    return BeginRequest(add ? PrimeShopRequest::AddFavorite : PrimeShopRequest::RemoveFavorite).D(productId).Bytes();
  }

 private:
  // Checks before writing: a product id from 1 and an amount from 1 to 99, so 0 and 100 are
  // refused. Gift appends its text to the returned writer.
  static WireWriter Order(int opcode, std::int32_t productId, std::int32_t amount) {
    RequireArgument(productId >= 1, "productId");
    RequireArgument(Between(amount, 1, MaximumAmount), "amount");
    return BeginRequest(opcode).D(productId).D(amount);
  }
};

}  // namespace orvessa
