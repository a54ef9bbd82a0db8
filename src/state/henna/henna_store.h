#pragma once

#include <array>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "state/messages/system_message.h"
#include "state/outstanding.h"

namespace orvessa {

struct HennaOpcode {
  enum : int { DrawInfo = 0xE4, Installed = 0xE5, RemoveInfo = 0xE6, DrawList = 0xEE };
};

enum class HennaView { None, DrawList, DrawInfo, RemoveList, RemoveInfo };
enum class HennaOperation { None, Details, Draw };

// A symbol and its cost: a number of one dye, and a price.
struct HennaOffer {
  std::int32_t symbolId = 0, itemId = 0;
  std::int64_t count = 0, price = 0;
  bool eligible = false;  // for the character's class

  bool operator==(const HennaOffer&) const = default;
};

struct HennaStat {
  std::string_view name;
  std::int32_t current = 0, result = 0;

  std::int32_t Delta() const { return result - current; }
  bool operator==(const HennaStat&) const = default;
};

struct HennaDetails {
  HennaOffer offer;
  std::int64_t ostra = 0;
  bool removal = false;
  std::vector<HennaStat> stats;

  bool operator==(const HennaDetails&) const = default;
};

struct InstalledHenna {
  std::int32_t symbolId = 0;
  bool active = false;  // it works for the character's class

  bool operator==(const InstalledHenna&) const = default;
};

// Symbols that are drawn on the character and change its attributes. The caller sends a request when its Begin function
// has returned true.
class HennaStore {
 public:
  static constexpr int SlotCount = 3, MaximumOffers = 2047;
  static constexpr double AnswerSeconds = 8;
  static constexpr std::array<std::string_view, 8> StatNames{"INT", "STR", "CON", "MEN", "DEX", "WIT", "LUC", "CHA"};

  // Returns whether the packet was meant for this store. A DataError leaves the store unchanged.
  bool Apply(ByteSpan packet);
  bool BeginDetails(std::int32_t symbolId, bool removal, double now);
  // Draws the symbol whose details are shown.
  bool BeginDraw(double now);
  // Observe, Fail and ServerMessage may end the outstanding operation; they do nothing when there is none.
  void Observe(double now);
  void Fail(std::optional<std::string> reason = std::nullopt);
  void ServerMessage(const SystemMessage& message);
  void ShowList();
  void Reset();

  HennaView View() const { return view; }
  HennaOperation Operation() const { return operation.current; }
  bool Pending() const { return operation.Pending(); }
  const std::vector<HennaOffer>& Offers() const { return offers; }
  const HennaOffer* FindOffer(std::int32_t symbolId) const;
  const std::vector<InstalledHenna>& Installed() const { return installed; }
  bool InstalledKnown() const { return installedKnown; }
  const std::vector<HennaStat>& Bonuses() const { return bonuses; }  // the totals, in `result`
  const std::optional<HennaDetails>& Details() const { return details; }
  bool ShowsDrawDetailsOf(std::int32_t symbolId) const {
    return details && !details->removal && details->offer.symbolId == symbolId;
  }
  int MaximumSlots() const { return maximumSlots; }
  std::int64_t Ostra() const { return ostra; }
  const std::string& Notice() const { return notice; }
  std::int64_t Revision() const { return revision; }

  bool operator==(const HennaStore&) const = default;

 private:
  // The subject of the outstanding operation.
  struct Expected {
    std::int32_t symbolId = 0;
    bool removal = false;
    std::optional<int> installedBefore;  // empty when it was not known

    bool operator==(const Expected&) const = default;
  };

  void ApplyDrawList(WireReader& reader);
  void ApplyDetails(WireReader& reader, bool removal);
  void ApplyInstalled(WireReader& reader);
  // Switches to `next`, ends the operation and forgets the details.
  void Show(HennaView next, std::string text = {});
  int CountInstalled(std::int32_t symbolId) const;

  HennaView view = HennaView::None;
  Outstanding<HennaOperation> operation{AnswerSeconds};
  Expected expected;
  std::vector<HennaOffer> offers;
  std::vector<InstalledHenna> installed;
  std::vector<HennaStat> bonuses;
  std::optional<HennaDetails> details;
  bool installedKnown = false;
  int maximumSlots = 0;
  std::int64_t ostra = 0;
  std::string notice;
  std::int64_t revision = 0;
};

}  // namespace orvessa
