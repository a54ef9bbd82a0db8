#pragma once

#include "state/enchant/item_enchant_store.h"
#include "state/requests.h"

namespace orvessa {

struct ItemEnchantRequest {
  enum : int {
    Enchant = 0x5F,
    Target = Extended(0x49),
    Cancel = Extended(0x4B),
    Scroll = Extended(0xE4),
    FailReward = Extended(0x228)
  };
};

struct ItemEnchantRequests {
  static Bytes Target(std::int32_t objectId) { return Item(ItemEnchantRequest::Target, objectId); }
  // Throws InvalidOperationError, with a message for the player, for an item that the server has not checked.
  static Bytes Enchant(const ItemEnchantStore& store);
  static Bytes Cancel() { return BeginRequest(ItemEnchantRequest::Cancel).Bytes(); }
  // `targetObjectId` is 0 when there is no target.
  static Bytes Scroll(std::int32_t scrollObjectId, std::int32_t targetObjectId) {
    RequireArgument(scrollObjectId >= 1 && targetObjectId >= 0, "scrollObjectId");
    return BeginRequest(ItemEnchantRequest::Scroll).D(scrollObjectId).D(targetObjectId).Bytes();
  }
  static Bytes FailReward(std::int32_t objectId) { return Item(ItemEnchantRequest::FailReward, objectId); }

 private:
  static Bytes Item(int opcode, std::int32_t objectId) {
    RequireArgument(objectId >= 1, "objectId");
    return BeginRequest(opcode).D(objectId).Bytes();
  }
};

}  // namespace orvessa
