/*
 * Moves a door's object between its closed and open poses, and swaps its model as the damage
 * changes. ObserveAt passes the server's state to DoorMotion, whose result Pose turns into a
 * position and rotation. Models load asynchronously, and a generation number makes sure that only
 * the latest request is shown.
 */
#include "objects/doors/server_door_visual.h"

#include "engine/engine.h"
#include "engine/resources.h"
#include "objects/thing_model.h"
#include "runtime/log.h"
#include "state/world/world_entity.h"
#include "world/engine_position.h"
#include "world/sky/air_layer.h"

namespace orvessa {
namespace {

constexpr float FullTurn = 65536;

Vec3 Point(Vec3 server) { return Vec3(-server.x, server.z, server.y) * MetresInServerUnit; }

}  // namespace

float DoorMotion::Sample(bool nextClosed, double changedAt, double now) {
  // A door first seen open starts fully open instead of swinging.
  if (!sampledAt) {
    sampledAt = now;
    parameter = nextClosed ? 0 : 1;
  }
  // Finishes the old direction up to the change, and the line below covers the rest in the new
  // one. With a moveTime of 2 s, a closed door sampled at 10.0 that opens at 10.1 is at 0.05 by
  // 10.2.
  if (nextClosed != closed) AdvanceTo(std::min(now, changedAt));
  closed = nextClosed;
  AdvanceTo(now);
  // Only the result is eased; the parameter stays linear, so a reversal starts from the right
  // place.
  return eased ? glm::smoothstep(0.0f, 1.0f, parameter) : parameter;
}

void DoorMotion::AdvanceTo(double moment) {
  // Time never runs back: a change dated before the last sample counts from that sample.
  if (!(moment > *sampledAt)) return;
  parameter = MoveTowards(parameter, closed ? 0 : 1, float(moment - *sampledAt) / moveTime);
  sampledAt = moment;
}

Quat DoorMotion::Rotation(Vec3 rotator) {
  const Vec3 degrees = rotator * (360 / FullTurn);
  return TurnAbout({0, 1, 0}, degrees.y) * TurnAbout({0, 0, 1}, -degrees.x) * TurnAbout({1, 0, 0}, degrees.z);
}

Vec3 DoorMotion::RotatorLerp(Vec3 from, Vec3 to, float share) {
  // Wraps the difference into half a turn either way. From 65000 to 500 it is 1036, not -64500.
  return from + (glm::mod(to - from + FullTurn / 2, FullTurn) - FullTurn / 2) * share;
}

void ServerDoorVisual::OnCreate() {
  SceneObject& scaled = SceneObject::Create("Source draw scale", &Owner());
  scaled.SetLocalScale({hinge.scale.x, hinge.scale.z, hinge.scale.y});
  // The pivot offset lies inside the scaled object, so it is scaled along with the model.
  geometry = SceneObject::Create("Source pre-pivot", &scaled);
  geometry->SetLocalPosition(-Point(hinge.pivot));
  Pose(0);
}

void ServerDoorVisual::Pose(float open) {
  // The object may have been placed at the server's position of the actor, which is not where the door hangs.
  const Vec3 place = Point(glm::mix(hinge.closedPosition, hinge.openPosition, open));
  // The initial shownOpen of -1 makes the first call apply the pose.
  if (std::exchange(shownOpen, open) == open && Owner().Position() == place) return;
  Owner().SetPosition(place);
  Owner().SetRotation(DoorMotion::Rotation(DoorMotion::RotatorLerp(hinge.closedRotation, hinge.openRotation, open)));
}

void ServerDoorVisual::ObserveAt(const WorldEntity& door, double now) {
  Pose(motion.Sample(door.door->closed, door.door->stateChangedAt, now));
  // A destroyed door is shown only if it has a model of its own for that.
  const std::string_view ruin = hinge.grades.back() == hinge.grades.front() ? std::string_view() : hinge.grades.back();
  const std::string_view path = door.dead ? ruin : hinge.grades.at(door.door->damageGrade);
  if (path == requested) return;
  requested = path;
  // Makes a load still under way stale, even if no new model is wanted. As the path is already
  // noted, a failed load is not repeated until another path is needed.
  ++generation;
  body = {};
  if (!path.empty()) LoadModel(requested).Detach();
}

Task<> ServerDoorVisual::LoadModel(std::string path) {
  // Noted before the wait, during which another request may raise the generation.
  const int request = generation;
  try {
    const Ref<SceneObject> model = co_await Engine::Current().resources.Model(path);
    if (request != generation) co_return;
    if (!model) throw DataError("Original door prefab missing: " + path);
    body = Owned<SceneObject>(ShowThing(*model, *geometry));
    loadError.clear();
  } catch (const std::exception& error) {
    if (request == generation) LogError(loadError = error.what());
  }
}

}  // namespace orvessa
