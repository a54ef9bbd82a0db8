#pragma once

#include "controls/movement/movement.h"

namespace orvessa {

// Picks up the items that the player taps, one at a time. The character is stopped first, and the request is sent only
// after the stop.
class GroundPickup final : public MainTasks {
 public:
  explicit GroundPickup(Movement& movement) : m(movement) {}
  ~GroundPickup() { StopTasks(); }

  bool GroundItemsAvailable() const;
  // Returns whether the tap is used up.
  bool PickGroundItem(int objectId);
  // Call after the stores have applied the packet.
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
