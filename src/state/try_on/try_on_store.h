#pragma once

#include <array>
#include <optional>
#include <set>
#include <span>
#include <string>
#include <vector>

#include "runtime/collections.h"
#include "state/messages/system_message.h"
#include "state/outstanding.h"

namespace orvessa {

struct TryOnOpcode {
  enum : int { List = 0xF5, Result = 0xF6 };
};

struct MerchantPreviewOffer {
  std::int32_t itemId = 0, type2 = 0;
  std::int64_t bodyPart = 0, price = 0;  // `price` is the fee for trying the item on

  bool operator==(const MerchantPreviewOffer&) const = default;
};

// The slots of a result. They are those of the paper doll.
enum class MerchantPreviewSlot {
  Underwear,
  RightEar,
  LeftEar,
  Neck,
  RightFinger,
  LeftFinger,
  Head,
  RightHand,
  LeftHand,
  Gloves,
  Chest,
  Legs,
  Feet,
  Cloak,
  RightHandAlternate,
  Hair,
  Face,
  RightBracelet,
  LeftBracelet,
  Last = LeftBracelet
};

struct MerchantPreviewResult {
  std::int32_t ItemAt(MerchantPreviewSlot slot) const { return slots.at(int(slot)); }

  std::array<std::int32_t, int(MerchantPreviewSlot::Last) + 1> slots{};
};

// Items that the player can try on for a fee. A list is valid until a try has failed or the window has closed.
class MerchantPreviewStore {
 public:
  static constexpr int MaximumSelection = 100, MaximumOffers = 2977;
  static constexpr double AnswerSeconds = 8;

  using Selection = std::span<const std::int32_t>;

  // Returns whether the packet was meant for this store. A DataError leaves the store unchanged.
  bool Apply(ByteSpan packet);
  // Returns the price of the selection, or nothing when it cannot be requested.
  std::optional<std::int64_t> Quote(Selection selected) const;
  bool Affordable(Selection selected) const;
  // Throws ArgumentError for a selection that Affordable refuses, or other than the one that is outstanding.
  void RequireSelection(Selection selected) const;
  bool BeginPreview(Selection selected, double now);
  // All of these end the wait for an answer, and do nothing when there is none.
  void Observe(double now);
  void Fail(std::string reason);
  void ServerMessage(const SystemMessage& message);
  // Closes the window. The answer to a request that was sent may still arrive.
  void Close();
  void Reset();

  bool IsOpen() const { return isOpen; }
  bool Pending() const { return !expected.empty(); }
  bool RequiresRefresh() const { return requiresRefresh; }
  bool Editable() const { return !Pending() && !requiresRefresh; }
  std::int32_t ListId() const { return listId; }
  std::int64_t Ostra() const { return ostra; }
  const std::vector<MerchantPreviewOffer>& Offers() const { return offers; }
  const Snapshot<MerchantPreviewResult>& LastResult() const { return lastResult; }
  const std::string& Notice() const { return notice; }
  std::int64_t Revision() const { return revision; }

  bool operator==(const MerchantPreviewStore&) const = default;

 private:
  void ApplyList(WireReader& reader);
  void ApplyResult(WireReader& reader);

  std::set<std::int32_t> expected;  // the items that were sent
  double sentAt = 0;
  bool isOpen = false, requiresRefresh = false;
  std::int32_t listId = 0;
  std::int64_t ostra = 0;
  std::vector<MerchantPreviewOffer> offers;
  Snapshot<MerchantPreviewResult> lastResult;
  std::string notice;
  std::int64_t revision = 0;
};

}  // namespace orvessa
