#pragma once

#include <optional>
#include <span>
#include <string>
#include <vector>

#include "state/outstanding.h"
#include "state/requests.h"

namespace orvessa {

struct MultiEnchantOpcode {
  // The first three packets tell nothing that the client needs.
  enum : int {
    Opened = Extended(0x2E5),
    FirstNote = Extended(0x2E6),
    SecondNote = Extended(0x2E7),
    StartAnswer = Extended(0x2E8),
    CheckAnswer = Extended(0x2E9),
    Result = Extended(0x2EA)
  };
};
struct MultiEnchantRequest {
  enum : int { Start = Extended(0x22C), Check = Extended(0x230), Enchant = Extended(0x231) };
};

enum class MultiEnchantPending { None, Start, Check, Enchant };

struct MultiEnchantItem {
  std::int32_t objectId = 0, level = 0;  // after the attempt
  bool destroyed = false;

  bool operator==(const MultiEnchantItem&) const = default;
};

struct MultiEnchantResult {
  struct Reward {
    std::int32_t itemId = 0, count = 0;
    bool operator==(const Reward&) const = default;
  };

  bool ok = false;  // the server has carried out the round
  std::vector<MultiEnchantItem> successes, failures;
  std::vector<Reward> rewards;  // remains of destroyed items

  bool operator==(const MultiEnchantResult&) const = default;
};

// Enchanting of many items in one request: a scroll is armed, the list of items is checked, and each gets an attempt.
// The caller sends a request when its Begin function has returned true.
class MultiEnchantStore {
 public:
  static constexpr double ReplySeconds = 10;
  static constexpr int MaximumRecords = 8189;

  // Returns whether the packet was meant for this store. A DataError leaves the store unchanged.
  bool Apply(ByteSpan packet);
  void Observe(double now);
  void Reset();
  bool BeginStart(std::int32_t scroll, double now);
  bool BeginCheck(double now);
  bool BeginEnchant(double now);
  // Ends the outstanding operation as failed; does nothing when there is none.
  void Fail(std::optional<std::string> reason = std::nullopt);

  MultiEnchantPending Pending() const { return operation.current; }
  std::int32_t ScrollObjectId() const { return scrollObjectId; }
  bool StartRefused() const { return startRefused; }
  // Empty while the last check has no answer.
  const std::optional<bool>& CheckOk() const { return checkOk; }
  const std::optional<MultiEnchantResult>& LastResult() const { return lastResult; }
  const std::string& Notice() const { return notice; }
  std::int64_t Revision() const { return revision; }

  bool operator==(const MultiEnchantStore&) const = default;

 private:
  using Operation = MultiEnchantPending;

  void ApplyStartAnswer(WireReader& reader);
  // Ends the operation `asked`. Returns false when it is not the outstanding one.
  bool Answers(Operation asked);

  Outstanding<Operation> operation{ReplySeconds};
  std::int32_t scrollObjectId = 0, pendingScroll = 0;
  bool startRefused = false;
  std::optional<bool> checkOk;
  std::optional<MultiEnchantResult> lastResult;
  std::string notice;
  std::int64_t revision = 0;
};

struct MultiEnchantRequests {
  static Bytes Start(std::int32_t scrollObjectId) {
    RequireArgument(scrollObjectId >= 1, "scrollObjectId");
    return BeginRequest(MultiEnchantRequest::Start).D(scrollObjectId).Bytes();
  }
  static Bytes Check(std::span<const std::int32_t> objectIds) {
    return List(BeginRequest(MultiEnchantRequest::Check), objectIds);
  }
  static Bytes Enchant(std::span<const std::int32_t> objectIds) {
    return List(BeginRequest(MultiEnchantRequest::Enchant).C(0), objectIds);
  }

 private:
  static Bytes List(WireWriter writer, std::span<const std::int32_t> objectIds);
};

}  // namespace orvessa
