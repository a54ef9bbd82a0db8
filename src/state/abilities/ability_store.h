#pragma once

#include <optional>
#include <utility>

#include "state/abilities/ability_tree.h"
#include "state/opcodes.h"

namespace orvessa {

struct AbilityOpcode {
  enum : int { List = Extended(0x0160), Show = Extended(0x0166), Close = Extended(0x0168) };
};

struct AbilitySnapshot {
  enum Result { Refused, Listed, PresetChanged };

  int result = Refused, preset = 0;
  std::int32_t remainingA = 0, remainingB = 0;  // unspent points of either preset
  std::int64_t resetSp = 0;
  std::int32_t totalPoints = 0, usedPoints = 0;
  AbilityTree::Levels levels{};  // in the active preset

  std::int32_t Remaining() const { return preset != 0 ? remainingB : remainingA; }
  bool operator==(const AbilitySnapshot&) const = default;
};

// The abilities as last reported by the server, and its requests to show or close their window.
class AbilityStore {
 public:
  static constexpr int MaximumSkills = 72;

  // Returns whether the packet was meant for this store. A DataError leaves the store unchanged.
  bool Apply(ByteSpan packet);
  void Reset();

  const std::optional<AbilitySnapshot>& Snapshot() const { return snapshot; }
  std::int64_t Revision() const { return revision; }
  // Both return each request of the server once.
  bool TakeShowRequest() { return std::exchange(showRequested, false); }
  bool TakeCloseRequest() { return std::exchange(closeRequested, false); }

  bool operator==(const AbilityStore&) const = default;

 private:
  std::optional<AbilitySnapshot> snapshot;
  bool showRequested = false, closeRequested = false;
  std::int64_t revision = 0;
};

}  // namespace orvessa
