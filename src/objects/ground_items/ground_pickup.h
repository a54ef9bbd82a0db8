#pragma once

#include <vector>

#include "controls/movement/movement.h"
#include "controls/targeting/combat_interaction.h"

namespace orvessa {

// Picks up the items that the player taps, one at a time. The character is stopped first, and the request is sent only
// after the stop. Items that are tapped meanwhile follow, unless the player walks, or begins to attack or to cast.
class GroundPickup final : public MainTasks {
 public:
  GroundPickup(Movement& movement, const CombatInteraction& combat) : m(movement), combat(combat) {}
  ~GroundPickup() { StopTasks(); }

  bool GroundItemsAvailable() const;
  // Returns whether the tap is used up.
  bool PickGroundItem(int objectId);
  // Call after the stores have applied the packet.
  void GroundItemsPacket(ByteSpan packet);
  // Once a frame.
  void Update();
  void Clear();

  int Pending() const { return pending; }

 private:
  const GroundItem* InReach(int objectId) const;
  Task<> RequestGroundPickup();
  Task<bool> AwaitStop(std::int64_t request);
  bool IsCurrent(std::int64_t request) const;
  void ForgetGoneItems();
  void End();

  Movement& m;
  const CombatInteraction& combat;
  int pending = 0;
  std::vector<int> waiting;  // tapped during the pickup, in this order
  bool walked = false;       // the player has walked since the pickup began, so the server may never answer it
  bool fights = false;       // in the last frame
  double startedAt = 0;
  std::int64_t generation = 0;
};

}  // namespace orvessa
