#pragma once

#include "sandbox/world/feature.h"

namespace orvessa::sandbox {

// What the players carry. Every change is told to its owner.
class Bag final : public Feature {
 public:
  static constexpr std::int32_t Money = 57;

  explicit Bag(World& world);

  static std::int64_t Count(const Actor& player, std::int32_t itemId);
  void Give(Actor& player, std::int32_t itemId, std::int64_t count = 1);
  // False, and nothing is taken, when he has fewer.
  bool Take(Actor& player, std::int32_t itemId, std::int64_t count = 1);

  void Entered(Actor& player) override;
};

}  // namespace orvessa::sandbox
