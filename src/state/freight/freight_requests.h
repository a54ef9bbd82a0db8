/*
 * Builds the two freight requests, for the items that can be sent to a recipient and for sending a
 * selection, and throws on invalid arguments before any bytes are returned.
 */
#pragma once

#include <set>
#include <span>

#include "state/freight/freight_store.h"
#include "state/requests.h"

namespace orvessa {

struct FreightRequest {
  enum : int { Items = 0xA7, Send = 0xA8 };
};

struct FreightRequests {
  static Bytes Items(std::int32_t recipientId) {
    RequireArgument(recipientId >= 1, "recipientId");
    return BeginRequest(FreightRequest::Items).D(recipientId).Bytes();
  }
  static Bytes Send(std::int32_t recipientId, std::span<const FreightSelection> items) {
    RequireArgument(recipientId >= 1, "recipientId");
    if (!Between(std::ssize(items), 1, FreightStore::MaximumItems))
      throw ArgumentError("Invalid freight selection", "items");
    WireWriter writer = BeginRequest(FreightRequest::Send).D(recipientId).D(int(items.size()));
    std::set<std::int32_t> seen;
    for (const FreightSelection& item : items) {
      // Insertion fails for an object id already listed, so a stack cannot be sent twice: 7, 9, 7
      // throws at the third entry.
      if (item.objectId < 1 || item.count < 1 || !seen.insert(item.objectId).second)
        throw ArgumentError("Invalid freight item", "items");
      writer.D(item.objectId).Q(item.count);
    }
    return writer.Bytes();
  }
};

}  // namespace orvessa
