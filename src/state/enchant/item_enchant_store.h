#pragma once

#include <map>
#include <optional>
#include <string>

#include "state/opcodes.h"
#include "state/outstanding.h"
#include "state/packet_checks.h"

namespace orvessa {

struct ItemEnchantOpcode {
  enum : int {
    ScrollArmed = 0x7C,
    Result = 0x87,
    TargetAnswer = Extended(0x82),
    ScrollAnswer = Extended(0x153),
    FailReward = Extended(0x2E3),
    Chances = Extended(0x2E4)
  };
};

enum class ItemEnchantPending { None, Target, Attempt, Cancel, Scroll };

struct ItemEnchantResult {
  enum Code : std::int32_t { Succeeded = 0, Crystallized = 1, CancelledByServer = 2, Vanished = 4, Kept = 10 };

  std::int32_t code = 0;
  std::int32_t itemId = 0;  // the item; after a crystallization the crystal
  std::int64_t count = 0;
  std::int32_t enchantLevel = 0;
  bool requested = false;  // true when the result answers an attempt of this client

  bool Success() const { return code == Succeeded; }
  bool Cancelled() const { return code == CancelledByServer; }
  bool SafeFailure() const { return code == Kept; }
  bool Destroyed() const { return code == Crystallized || code == Vanished; }
  bool operator==(const ItemEnchantResult&) const = default;
};

// The remains of an item when an attempt on it fails.
struct ItemEnchantFailReward {
  std::int32_t itemId = 0;
  std::int64_t count = 0;

  bool Keeps(std::int32_t item) const { return item > 0 && item == itemId && count == 1; }
  bool operator==(const ItemEnchantFailReward&) const = default;
};

// Enchanting of one item: the scroll, the item that the server has accepted for it, and the result. The caller sends a
// request when its Begin function has returned true.
class ItemEnchantStore {
 public:
  static constexpr double AnswerSeconds = 10;
  static constexpr int MaximumChances = 2730, MaximumRewards = 8189, WholeChance = 10'000;

  // Returns whether the packet was meant for this store. A DataError leaves the store unchanged.
  bool Apply(ByteSpan packet);
  void Observe(double now);
  // Opens the window for the player, without a scroll.
  void OpenLocal();
  void Close();
  void Reset();

  bool BeginScroll(std::int32_t objectId, std::int32_t itemId, double now);
  bool BeginTarget(std::int32_t objectId, double now);
  // Called when the player has taken the item back: the answer to its check no longer makes it the target.
  void ReleaseTarget(std::int32_t objectId);
  bool BeginAttempt(double now);
  // Replaces any other outstanding operation.
  bool BeginCancel(double now);
  // Ends the outstanding operation as failed; does nothing when there is none. What the server did is then uncertain.
  void Fail(std::optional<std::string> reason = std::nullopt);
  // Called when the scroll has been used up.
  void ForgetScroll(std::string text = {});

  bool IsOpen() const { return isOpen; }
  std::int32_t ScrollItemId() const { return scrollItemId; }
  // Changes with each scroll that is armed or lost, also with one of the same kind.
  std::int64_t ScrollRevision() const { return scrollRevision; }
  std::int32_t SelectedObjectId() const { return selectedObjectId; }
  std::int32_t AcceptedObjectId() const { return acceptedObjectId; }
  const std::optional<std::int32_t>& ChanceBasisPoints() const { return chance; }
  ItemEnchantPending Pending() const { return operation.current; }
  const std::optional<ItemEnchantResult>& LastResult() const { return lastResult; }
  // True after an unknown outcome: no item can be chosen until a scroll is armed anew or a result arrives.
  bool Uncertain() const { return uncertain; }
  const std::string& Notice() const { return notice; }
  // Both by object id.
  const std::map<std::int32_t, std::int32_t>& Chances() const { return chances; }
  const std::map<std::int32_t, ItemEnchantFailReward>& FailRewards() const { return failRewards; }
  std::int64_t FailRewardRevision() const { return failRewardRevision; }
  // Called when the item's enchantment level has changed.
  void ForgetFailReward(std::int32_t objectId);
  std::int64_t Revision() const { return revision; }
  bool CanSelect() const { return isOpen && scrollItemId >= 1 && !operation.Pending() && !uncertain; }
  bool CanEnchant() const { return CanSelect() && TargetReady(); }
  bool TargetReady() const { return acceptedObjectId > 0 && acceptedObjectId == selectedObjectId && chance; }

  bool operator==(const ItemEnchantStore&) const = default;

 private:
  using Operation = ItemEnchantPending;
  struct Scroll {
    std::int32_t objectId = 0, itemId = 0;
    bool operator==(const Scroll&) const = default;
  };

  void ApplyScrollArmed(WireReader& reader);
  void ApplyResult(WireReader& reader);
  void ApplyTargetAnswer(WireReader& reader);
  void ApplyScrollAnswer(WireReader& reader);
  void ApplyFailReward(WireReader& reader);
  void ApplyChances(WireReader& reader);
  void Arm(std::int32_t itemId);
  void ForgetTarget();
  void FinishTarget();

  bool isOpen = false, uncertain = false;
  bool attemptOutstanding = false;  // an attempt of this client has no result yet
  std::int32_t scrollItemId = 0, selectedObjectId = 0, acceptedObjectId = 0;
  std::optional<std::int32_t> chance;
  Outstanding<Operation> operation{AnswerSeconds};
  Scroll pendingScroll;
  std::optional<ItemEnchantResult> lastResult;
  std::string notice;
  std::map<std::int32_t, std::int32_t> chances;
  std::map<std::int32_t, ItemEnchantFailReward> failRewards;
  std::int64_t scrollRevision = 0, failRewardRevision = 0, revision = 0;
};

}  // namespace orvessa
