#pragma once

#include <vector>

#include "measure/base.h"
#include "runtime/bytes.h"
#include "state/manor/manor_store.h"

namespace orvessa {

struct ManorRequest {
  enum : int {
    BuySeeds = 0xC5,
    SellCrops = Extended(0x0002),
    SeedSettings = Extended(0x0003),
    CropSettings = Extended(0x0004),
  };
};

// The functions that return a request throw ArgumentError for values that the server would refuse.
struct ManorRequests {
  static Bytes BuySeed(const ManorRow& row, std::int64_t count);
  static Bytes SellCrop(const ManorRow& row, std::int64_t count);
  // `values` name every row of the table.
  static Bytes Settings(std::int32_t manorId, const std::vector<ManorSetting>& source,
                        const std::vector<ManorSettingValue>& values, bool crops);

  // True when `count` of them are on offer, and the total price fits into the packet.
  static bool CanTrade(const ManorRow& row, std::int64_t count);
};

}  // namespace orvessa
