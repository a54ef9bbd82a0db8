#pragma once

#include <optional>

#include "state/requests.h"
#include "state/world/world_entity.h"

namespace orvessa {

struct StoreQuitOpcode {
  enum : int { Sell = 0x96, Buy = 0x9C, Workshop = 0xBC };
};

// The request that closes what the own character keeps open while he sits. Nothing for any other StoreOperation.
inline std::optional<Bytes> QuitStoreRequest(std::int32_t operation) {
  switch (operation) {
    case StoreOperation::Sell:
    case StoreOperation::PackageSell: return BeginRequest(StoreQuitOpcode::Sell).Bytes();
    case StoreOperation::Buy: return BeginRequest(StoreQuitOpcode::Buy).Bytes();
    case StoreOperation::Manufacture: return BeginRequest(StoreQuitOpcode::Workshop).Bytes();
    default: return std::nullopt;
  }
}

}  // namespace orvessa
