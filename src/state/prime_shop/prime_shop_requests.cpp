/*
 * Builds the gift request: the checked order numbers first, then the receiver, title and content
 * as strings.
 */
#include "state/prime_shop/prime_shop_requests.h"

#include "runtime/text.h"

namespace orvessa {

Bytes PrimeShopRequests::Gift(std::int32_t productId, std::int32_t amount, std::string_view receiver,
                              std::string_view title, std::string_view content) {
  WireWriter writer = Order(PrimeShopRequest::Gift, productId, amount);
  const std::string_view name = Trim(receiver);
  // The trimmed name is both measured and sent, so surrounding blanks do not count towards the
  // limit.
  if (!Between(Length16(name), 1, ReceiverLimit)) throw ArgumentError("Invalid gift receiver");
  if (Length16(title) > TitleLimit || Length16(content) > ContentLimit) throw ArgumentError("Gift text too long");
  return writer.S(name).S(title).S(content).Bytes();
}

}  // namespace orvessa
