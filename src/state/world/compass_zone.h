#pragma once

#include <cstdint>

#include "measure/base.h"
#include "runtime/bytes.h"

namespace orvessa {

// The kind of zone in which the own character stands.
class CompassZoneStore {
 public:
  static constexpr std::int32_t Siege = 10, Peace = 11, ThreeBanners = 12, PvP = 14, General = 15;

  bool Apply(ByteSpan packet);
  void Reset() { Set(0); }

  std::int32_t Code() const { return code; }  // 0: none
  std::int64_t Revision() const { return revision; }

  bool operator==(const CompassZoneStore&) const = default;

 private:
  void Set(std::int32_t value);

  std::int32_t code = 0;
  std::int64_t revision = 0;
};

}  // namespace orvessa
