#pragma once

#include <cstdint>
#include <optional>
#include <string>

#include "measure/base.h"
#include "runtime/bytes.h"

namespace orvessa {

struct WorldEntity;

// The text on the sign of a player's store or workshop.
struct PrivateStoreMessage {
  std::int32_t ownerId = 0;
  bool buy = false, manufacture = false;  // neither: a selling store
  std::string title;

  // Returns nothing for another packet.
  static std::optional<PrivateStoreMessage> TryRead(ByteSpan packet);
  void Apply(WorldEntity& actor) const;

  bool operator==(const PrivateStoreMessage&) const = default;
};

}  // namespace orvessa
