#pragma once

#include <memory>
#include <optional>

#include "engine/math.h"
#include "settings/base.h"

namespace orvessa {

class MovementClickMarker;
struct Movement;

// Shows the sign at a tapped place once the request for just that place has left, until the character is there.
class DestinationMarker {
 public:
  explicit DestinationMarker(Movement& movement);
  ~DestinationMarker();

  void QueueMovementClickMarker(Vec3 target);
  // For every move that is sent.
  void DispatchMovementClickMarker(Vec3 target);
  void CancelMovementClickMarker();
  // Once a frame.
  void ObserveMovementClickMarker();
  // Where it stands, while it is shown.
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
