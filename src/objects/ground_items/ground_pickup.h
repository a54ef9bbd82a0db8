#pragma once

#include "controls/movement/movement.h"

namespace orvessa {

// Picks up what the player has tapped, one thing at a time: first he stops, and only when that has been sent he asks.
class GroundPickup final : public MainTasks {
 public:
  explicit GroundPickup(Movement& movement) : m(movement) {}
  ~GroundPickup() { StopTasks(); }

  bool GroundItemsAvailable() const;
  // Whether the tap is used up.
  bool PickGroundItem(int objectId);
  // After the stores have had it.
  void GroundItemsPacket(ByteSpan packet);
  // Once a frame.
  void Expire();
  void Clear();

  int Pending() const { return pending; }

 private:
  const GroundItem* InReach(int objectId) const;
  Task<> RequestGroundPickup();
  Task<bool> AwaitStop(std::int64_t request);
  bool IsCurrent(std::int64_t request) const;

  Movement& m;
  int pending = 0;
  double startedAt = 0;
  std::int64_t generation = 0;
};

}  // namespace orvessa
