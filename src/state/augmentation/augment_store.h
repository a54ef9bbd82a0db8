#pragma once

#include <optional>
#include <string>

#include "state/inventory/inventory_item.h"
#include "state/opcodes.h"
#include "state/outstanding.h"
#include "state/packet_checks.h"

namespace orvessa {

struct AugmentOpcode {
  enum : int {
    MakeOpened = Extended(0x52),
    RemoveOpened = Extended(0x53),
    TargetAnswer = Extended(0x54),
    Refiner = Extended(0x55),
    RemoveQuote = Extended(0x56),
    Rolled = Extended(0x57),
    Removed = Extended(0x59),
    Applied = Extended(0x307)
  };
};

enum class AugmentMode { None, Make, Remove };
enum class AugmentOperation { None, Target, Refiner, Roll, Apply, RemoveQuote, Remove };

// The options that an augmentation grants; 0 for an unused field.
struct AugmentOption {
  std::int32_t first = 0, second = 0, third = 0;

  bool operator==(const AugmentOption&) const = default;
};

// The result of a roll, an application or a removal.
struct AugmentOutcome {
  AugmentOperation operation = AugmentOperation::None;
  bool success = false;
  std::int32_t objectId = 0, itemId = 0, stoneItemId = 0;
  std::optional<AugmentOption> option;
  std::string reason;
  bool explained = true;  // false if the server refused the roll without a reason

  bool operator==(const AugmentOutcome&) const = default;
};

struct AugmentThing {
  std::int32_t objectId = 0, itemId = 0;

  bool operator==(const AugmentThing&) const = default;
};

// The server's dialogue in which life stones are melted into items, or taken out. The caller sends a request when its
// Begin function has returned true.
class AugmentStore {
 public:
  static constexpr double AnswerSeconds = 8;

  using Thing = AugmentThing;

  static bool Equipment(const InventoryItem* item);
  static bool LifeStone(const InventoryItem* item);
  static bool Augmented(const InventoryItem* item);

  // Returns whether the packet was meant for this store. A DataError leaves the store unchanged.
  bool Apply(ByteSpan packet);
  void Observe(double now);

  bool BeginTarget(const InventoryItem* item, double now);
  bool BeginRefiner(const InventoryItem* stone, double now);
  bool BeginRoll(double now);
  // Rolls in one step, without a preceding BeginTarget and BeginRefiner.
  bool BeginRoll(const InventoryItem* item, const InventoryItem* stone, double now);
  bool BeginApply(double now);
  bool BeginRemoveQuote(const InventoryItem* item, double now);
  bool BeginRemove(double now);
  bool BeginRemove(const InventoryItem* item, double now);
  // Ends the outstanding operation as failed; does nothing when there is none.
  void Fail(std::optional<std::string> reason = std::nullopt);

  // Closes the window for the player. A request that is still out may be answered later.
  void Close();
  void Reset();
  void ClearRemovalSelection();
  void ClearSuggestedStone();

  AugmentMode Mode() const { return mode; }
  bool IsOpen() const { return mode != AugmentMode::None && !closed; }
  AugmentOperation Operation() const { return operation.current; }
  bool Pending() const { return operation.Pending(); }
  Thing Target() const { return target; }
  Thing Refiner() const { return refiner; }
  const std::optional<AugmentOption>& Candidate() const { return candidate; }  // not applied yet
  const std::optional<AugmentOption>& RemovalOption() const { return removalOption; }
  std::int64_t RemovalPrice() const { return removalPrice; }
  bool RemovalQuoted() const { return removalQuoted; }
  std::int32_t SuggestedStoneObjectId() const { return suggestedStone; }
  const std::optional<AugmentOutcome>& LastOutcome() const { return lastOutcome; }
  std::int64_t OutcomeRevision() const { return outcomeRevision; }  // increases with each outcome
  const std::string& Notice() const { return notice; }
  std::int64_t Revision() const { return revision; }

  bool operator==(const AugmentStore&) const = default;

 private:
  void Open(AugmentMode next);
  bool Begin(AugmentOperation next, double now, Thing about = {});
  void Record(AugmentOperation done, bool success, Thing about, std::optional<AugmentOption> option,
              std::string reason);
  void Refuse(AugmentOperation done, std::string reason);
  void Finish(std::string text = {});
  void ClearSelection();

  void ApplyMakeOpened(WireReader& reader);
  void ApplyTargetAnswer(WireReader& reader);
  void ApplyRefiner(WireReader& reader);
  void ApplyRemoveQuote(WireReader& reader);
  void ApplyRolled(WireReader& reader);
  void ApplyRemoved(WireReader& reader);
  void ApplyApplied(WireReader& reader);

  AugmentMode mode = AugmentMode::None;
  AugmentMode queuedMode = AugmentMode::None;  // the window that the server has opened while an operation was out
  bool closed = false;
  Outstanding<AugmentOperation> operation{AnswerSeconds};
  Thing target, refiner, expected;
  std::optional<AugmentOption> candidate, applied, removalOption;
  std::int64_t removalPrice = 0;
  bool removalQuoted = false;
  std::int32_t suggestedStone = 0;
  std::optional<AugmentOutcome> lastOutcome;
  std::string notice;
  std::int64_t outcomeRevision = 0, revision = 0;
};

}  // namespace orvessa
