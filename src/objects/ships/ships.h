#pragma once

#include <map>

#include "controls/control_context.h"
#include "objects/ships/server_vehicle_visual.h"

namespace orvessa {

class ActorFeatures;
class PlayerMovement;
struct ShownActor;

// Shows the ships near the player and their passengers, and lets the player go on board and walk on the deck.
class Ships final : public MainTasks {
 public:
  static constexpr float ShownWithin = 350, KeptWithin = 400;

  Ships(const ControlContext& context, ActorFeatures& actorFeatures, PlayerMovement& movement)
      : c(context), actorFeatures(actorFeatures), movement(movement) {}
  ~Ships() { StopTasks(); }

  // Once a frame, before the actors.
  void Update();
  // Returns false if the actor is not on board.
  bool PresentPassenger(WorldEntity& actor, ShownActor& shown);
  // Returns true if the tap has hit a ship.
  bool TryVehicleTap(Vec2 pixels);
  // Returns the farthest point towards the target that the player can reach on the deck of his ship; nullopt if he
  // cannot move at all.
  std::optional<Vec3> ResolveVehicleTarget(Vec3 origin, Vec3 target) const;
  void DropPendingBoarding() { boarding.reset(); }
  void Reset();

  // Returns how far from the anchor the camera can be, at most `distance`, without entering a ship.
  float CameraLimit(Vec3 anchor, Vec3 direction, float distance, float radius) const;

  const ServerVehicleVisual* Visual(int id) const;

 private:
  struct Boarding {
    int vehicleId;
    WorldPosition point;  // on the deck
    double until;
  };

  void BoardWhenNear();
  void UpdateVisuals();
  Task<> WalkAboard(int vehicleId, WorldPosition point, WorldPosition from);
  std::optional<Vec3> VehicleFloor(Vec3 point) const;
  bool IsOwnShip(const Hit& hit) const;

  const ControlContext c;
  ActorFeatures& actorFeatures;
  PlayerMovement& movement;
  double now = 0;  // shared by ships and passengers, who would otherwise tremble on the deck
  std::map<int, Owned<SceneObject>> visuals;
  std::optional<Boarding> boarding;
};

}  // namespace orvessa
