#pragma once

#include <optional>

#include "engine/scene/scene_object.h"
#include "objects/doors/server_door_catalog.h"

namespace orvessa {

struct WorldEntity;

// Calculates how far a door is open, from 0 to 1. Starts with the state in which the door is first seen, and then moves
// without a jump.
class DoorMotion {
 public:
  explicit DoorMotion(const DoorHinge& hinge) : moveTime(hinge.moveTime), eased(hinge.eased) {}

  // A change takes effect from the moment at which its packet arrived.
  float Sample(bool nextClosed, double changedAt, double now);

  static Quat Rotation(Vec3 rotator);
  // Takes the short way round.
  static Vec3 RotatorLerp(Vec3 from, Vec3 to, float share);

 private:
  void AdvanceTo(double moment);

  float moveTime;
  bool eased, closed = true;
  std::optional<double> sampledAt;
  float parameter = 0;
};

// Moves its object like the door, and shows the model that fits the damage.
class ServerDoorVisual final : public Component {
 public:
  explicit ServerDoorVisual(const ServerDoorDefinition& definition)
      : permanentId(definition.id), hinge(definition.hinge), motion(hinge) {}

  void OnCreate() override;
  void ObserveAt(const WorldEntity& door, double now);

  int PermanentId() const { return permanentId; }
  float Opening() const { return shownOpen; }
  bool Ready() const { return bool(body); }
  const std::string& LoadError() const { return loadError; }

 private:
  void Pose(float open);
  Task<> LoadModel(std::string path);

  int permanentId;
  DoorHinge hinge;
  DoorMotion motion;
  float shownOpen = -1;
  Ref<SceneObject> geometry;
  Owned<SceneObject> body;
  std::string requested, loadError;
  int generation = 0;
};

}  // namespace orvessa
