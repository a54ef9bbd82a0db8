#pragma once

#include <memory>
#include <optional>

#include "engine/math.h"
#include "settings/base.h"

namespace orvessa {

class MovementClickMarker;
struct Movement;

// Marks a tapped place as soon as the request to walk there is sent, until the character has arrived.
class DestinationMarker {
 public:
  explicit DestinationMarker(Movement& movement);
  ~DestinationMarker();

  void QueueMovementClickMarker(Vec3 target);
  // Call for every move that is sent.
  void DispatchMovementClickMarker(Vec3 target);
  void CancelMovementClickMarker();
  // Once a frame.
  void ObserveMovementClickMarker();
  // Returns the place of the marker while it is shown.
  std::optional<Vec3> Destination() const;

 private:
  struct Pending {
    Vec3 target;
    double until;
  };

  Movement& m;
  std::optional<Pending> pending;
  std::unique_ptr<MovementClickMarker> sign;
};

}  // namespace orvessa
