#pragma once

#include <optional>
#include <string>
#include <vector>

#include "state/inventory/inventory_item.h"
#include "state/opcodes.h"
#include "state/outstanding.h"

namespace orvessa {

struct ManorOpcode {
  enum : int {
    BuySeeds = 0xE9,
    Manors = Extended(0x0022),
    Seeds = Extended(0x0023),
    Crops = Extended(0x0024),
    Defaults = Extended(0x0025),
    SeedSettings = Extended(0x0026),
    CropSettings = Extended(0x002B),
    SellCrops = Extended(0x002C),
    CropDestinations = Extended(0x0079),
  };
};

// The list that the steward has shown last.
enum class ManorView { None, Seeds, Crops, Defaults, BuySeeds, SellCrops, SeedSettings, CropSettings };

// A seed or a crop. Each list fills only some of the fields.
struct ManorRow {
  std::int32_t itemId = 0, objectId = 0;
  std::int32_t manorId = 0;  // for a crop for sale: the manor that buys it; -1: none
  std::int32_t level = 0, reward = 0, reward1 = 0, reward2 = 0;
  std::int64_t amount = 0, startAmount = 0, price = 0, seedReferencePrice = 0;
  std::int64_t owned = 0;

  bool operator==(const ManorRow&) const = default;
};

// The entry of a seed or a crop in the next period's table, and the limits of its values.
struct ManorSetting {
  ManorRow item;
  std::int32_t limit = 0, referencePrice = 0, minimumPrice = 0, maximumPrice = 0;
  std::int64_t currentAmount = 0, currentPrice = 0, nextAmount = 0, nextPrice = 0;
  std::int32_t currentReward = 0, nextReward = 0;  // for crops only

  bool operator==(const ManorSetting&) const = default;
};

struct ManorSettingValue {
  std::int32_t itemId = 0;
  std::int64_t amount = 0, price = 0;
  std::int32_t reward = 0;

  bool operator==(const ManorSettingValue&) const = default;
};

// Buying seeds, handing in crops, and the tables of a manor's next period. A trade is confirmed by the bag, a table by
// the next one that the steward shows. After each of them, a new list must arrive before anything else can be sent.
class ManorStore {
 public:
  static constexpr int MaximumRows = 1200;
  static constexpr double AnswerSeconds = 8;

  // Returns whether the packet was meant for this store. A DataError leaves the store unchanged.
  bool Apply(ByteSpan packet);
  // `row` is one of Rows. `held` is how many the character has now: of the seed, or of the crop's stack.
  bool BeginTrade(const ManorRow& row, std::int64_t count, std::int64_t held, double now);
  bool BeginSettings(const std::vector<ManorSettingValue>& values, double now);
  // `items` is null while the content of the bag is not fully known.
  void Observe(const ItemMap* items, double now);
  // Ends the outstanding operation as failed; does nothing when there is none.
  void Fail(std::string text);
  void Close();
  void Reset();

  ManorView View() const { return view; }
  bool ShowsSettings() const { return view == ManorView::SeedSettings || view == ManorView::CropSettings; }
  bool ShowsCropSettings() const { return view == ManorView::CropSettings; }
  bool Trades() const { return view == ManorView::BuySeeds || view == ManorView::SellCrops; }
  std::int32_t ManorId() const { return manorId; }
  const std::vector<std::int32_t>& Manors() const { return manors; }
  const std::vector<ManorRow>& Rows() const { return rows; }
  const std::vector<ManorRow>& CropDestinations() const { return cropDestinations; }
  std::int32_t DetailCropId() const { return detailCropId; }
  const std::vector<ManorSetting>& Settings() const { return settings; }
  std::int64_t Ostra() const { return ostra; }
  bool NextPeriodUnavailable() const { return nextPeriodUnavailable; }
  bool HideButtons() const { return hideButtons; }
  bool Pending() const { return operation.Pending(); }
  bool TradeStale() const { return tradeStale; }
  bool IsOpen() const { return isOpen; }
  const std::string& Notice() const { return notice; }
  std::int64_t Revision() const { return revision; }

  bool operator==(const ManorStore&) const = default;

 private:
  enum class Operation { None, Buy, Sell, Save };
  struct Trade {
    std::int32_t itemId = 0, objectId = 0;
    std::int64_t baseline = 0, quantity = 0;
    bool operator==(const Trade&) const = default;
  };
  struct Expected {
    std::vector<ManorSettingValue> values;
    std::int32_t manorId = 0;
    bool crops = false;
    bool operator==(const Expected&) const = default;
  };

  void ApplySeedShop(WireReader& reader);
  void ApplyManors(WireReader& reader);
  void ApplyPeriod(WireReader& reader, bool crops);
  void ApplyDefaults(WireReader& reader);
  void ApplySettings(WireReader& reader, bool crops);
  void ApplyCropSale(WireReader& reader);
  void ApplyDestinations(WireReader& reader);
  void Publish(ManorView next, std::int32_t manor, std::vector<ManorRow> list, bool hide = false,
               bool unavailable = false);
  void CheckSettings();
  bool Confirmed(const ItemMap& items) const;

  ManorView view = ManorView::None;
  std::int32_t manorId = 0, detailCropId = 0;
  std::vector<std::int32_t> manors;
  std::vector<ManorRow> rows, cropDestinations;
  std::vector<ManorSetting> settings;
  std::int64_t ostra = 0;
  bool nextPeriodUnavailable = false, hideButtons = false, tradeStale = false, isOpen = false;
  Outstanding<Operation> operation{AnswerSeconds};
  Trade trade;
  std::optional<Expected> expected;  // kept after a time-out, as the next table may still confirm it
  std::string notice;
  std::int64_t revision = 0;
};

}  // namespace orvessa
