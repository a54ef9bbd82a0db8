/*
 * Turns a chosen trade or a filled-in table into a request packet, and throws ArgumentError
 * instead of returning bytes when the values break a rule. Both trades go through RequireTrade,
 * which rests on CanTrade, the test that ManorStore::BeginTrade also applies. Settings compares
 * each value with the server's row for it. Nothing is stored here, so ManorStore::BeginSettings
 * can call Settings merely to test a table.
 */
#include "state/manor/manor_requests.h"

#include <algorithm>
#include <limits>
#include <set>

#include "state/requests.h"

namespace orvessa {
namespace {

constexpr std::int64_t MostAtOnce = std::numeric_limits<std::int32_t>::max();

void RequireArgumentIs(bool holds, const char* message) {
  if (!holds) throw ArgumentError(message);
}

void RequireTrade(const ManorRow& row, std::int64_t count) {
  RequireArgumentIs(row.itemId > 0 && row.manorId > 0 && ManorRequests::CanTrade(row, count),
                    "Invalid manor trade selection");
}

// With an amount of 0 the price may lie outside the row's price limits; any other amount needs a
// price within them and, for crops, a reward of 1 or 2.
bool IsAllowed(const ManorSetting& row, const ManorSettingValue& value, bool crops) {
  if (!Between(value.amount, 0, row.limit) || !Between(value.price, 0, MostAtOnce) || !Between(value.reward, 0, 2))
    return false;
  return value.amount == 0 ||
         (Between(value.price, row.minimumPrice, row.maximumPrice) && (!crops || value.reward > 0));
}

}  // namespace

bool ManorRequests::CanTrade(const ManorRow& row, std::int64_t count) {
  // Dividing avoids an overflow in count * price, and the first test rules out a division by 0.
  // For a count of 3 the highest price is 2147483647 / 3 = 715827882.
  return Between(count, 1, MostAtOnce) && row.amount >= count && row.price > 0 && row.price <= MostAtOnce / count;
}

Bytes ManorRequests::BuySeed(const ManorRow& row, std::int64_t count) {
  RequireTrade(row, count);
  return BeginRequest(ManorRequest::BuySeeds).D(row.manorId).D(1).D(row.itemId).Q(count).Bytes();
}

Bytes ManorRequests::SellCrop(const ManorRow& row, std::int64_t count) {
  RequireTrade(row, count);
  RequireArgumentIs(row.objectId >= 1 && row.owned >= count && Between(row.reward, 1, 2), "Invalid crop selection");
  return BeginRequest(ManorRequest::SellCrops).D(1).D(row.objectId).D(row.itemId).D(row.manorId).Q(count).Bytes();
}

Bytes ManorRequests::Settings(std::int32_t manorId, const std::vector<ManorSetting>& source,
                              const std::vector<ManorSettingValue>& values, bool crops) {
  RequireArgumentIs(
      manorId > 0 && Between(std::ssize(source), 1, ManorStore::MaximumRows) && values.size() == source.size(),
      "Complete manor settings required");
  std::set<std::int32_t> left;
  for (const ManorSetting& row : source)
    RequireArgumentIs(row.item.manorId == manorId && left.insert(row.item.itemId).second, "Invalid settings source");

  WireWriter writer = BeginRequest(crops ? ManorRequest::CropSettings : ManorRequest::SeedSettings);
  writer.D(manorId).D(int(values.size()));
  for (const ManorSettingValue& value : values) {
    const auto row = std::ranges::find(source, value.itemId, [](const ManorSetting& each) { return each.item.itemId; });
    // An unknown or repeated id fails at the erase, before `row` is dereferenced. As both lists
    // are equally long, no row can be missing once all values have passed.
    RequireArgumentIs(left.erase(value.itemId) > 0 && IsAllowed(*row, value, crops), "Invalid manor setting selection");
    writer.D(value.itemId).Q(value.amount).Q(value.price);
    if (crops) writer.C(value.reward);
  }
  RequireArgumentIs(std::ranges::any_of(values, [](const auto& value) { return value.amount > 0; }),
                    "Server does not accept empty next-period settings");
  return writer.Bytes();
}

}  // namespace orvessa
