/*
 * Turns server positions, headings and packets into what is shown of each actor. Per actor,
 * Reconcile chooses where a frame's step starts, Step advances towards a target, and PlaceAvatar
 * puts the avatar there. Revisions stored in ShownActor tell whether the server has sent something
 * new. Packets arrive through ObserveMotionPresentation, which reads the stores for the result, so
 * the stores must have taken the packet first. Teleports, deaths, vehicles and rotations each
 * reset part of the smoothing or the local facing.
 */
#include "actors/motion/actor_motion.h"

#include "actors/actor_state.h"
#include "engine/device/device.h"
#include "protocol/wire_packet.h"
#include "runtime/format.h"
#include "runtime/log.h"
#include "runtime/preferences.h"
#include "session/client_state.h"
#include "state/world/world_opcodes.h"
#include "world/engine_position.h"

namespace orvessa {
namespace {

constexpr double StanceFacingSwings = 2, StanceFacingSeconds = 0.5;  // an actor faces its target between two swings
constexpr double FacingLogSeconds = 60;
constexpr int FacingLogsInWindow = 16;
constexpr std::size_t ExtendedHeader = 3;

// Returns the target that the actor faces; 0 for none.
int FacedTarget(const WorldEntity& actor, double now) {
  // The caller must have checked that `combatVisuals` is not null. A cast takes precedence over an
  // attack. With an attack duration of 1.5 seconds, an actor in stance that stands still keeps
  // facing its target for 2 * 1.5 + 0.5 = 3.5 seconds after the swing started.
  const ActorCombatPresentation& fight = *actor.combatVisuals;
  if (fight.IsCasting(now)) return fight.castTargetId;
  const bool betweenSwings =
      fight.attackStance && !actor.moving && fight.attackDuration > 0 &&
      now < fight.attackStarted + StanceFacingSwings * fight.attackDuration + StanceFacingSeconds;
  return betweenSwings || fight.IsAttacking(now) ? fight.attackTargetId : 0;
}

}  // namespace

// The preference is read once, so changing it has no effect on an existing object.
ActorMotion::ActorMotion(const Engine& engine, const ClientState& client, ActorState& actors, ActorGround& ground)
    : engine(engine),
      client(client),
      actors(actors),
      ground(ground),
      traceEnabled(engine.device.facts.isDevelopmentBuild || Prefs().GetInt("mobile.motiontrace") == 1) {}

bool ActorMotion::IsPlayer(int id) const { return id == client.stores.world.PlayerId(); }

// ---- Place

MotionPoint ActorMotion::Step(const WorldEntity& actor, const MotionPoint& current, const MotionPoint& target,
                              double seconds) {
  // The negated comparison also rejects NaN, which `seconds < 0` would let through.
  if (!(seconds >= 0) || !std::isfinite(seconds)) throw RangeError("Invalid frame time", "seconds");
  const double step = actor.MovementSpeed() / ServerUnitsInMetre * seconds;
  if (!actor.moving || actor.dead || !(step > 0)) return current;
  // Only the horizontal distance counts on the ground, so that slopes do not slow a walker down.
  const MotionPoint way = target - current;
  const double distance = actor.movementMedium != 0 || actor.FlyingMounted() ? way.Length() : way.HorizontalLength();
  // When the step covers the distance, the target itself is returned, which avoids overshooting
  // and a division by zero. Otherwise all three axes shrink by the same share: a step of 0.1 over
  // a distance of 0.4 covers a quarter of the way, height included.
  return step >= distance ? target : current + way * (step / distance);
}

Vec3 ActorMotion::Reconcile(const WorldEntity& actor, ShownActor& shown) {
  // The new revision is not stored here, so later calls repeat the comparison until the caller
  // stores it.
  if (shown.positionRevision == actor.positionRevision) return shown.position;
  const Vec3 authoritative = EnginePosition(actor.position);
  // An actor that stands still is corrected at once, however small the difference. A moving one
  // keeps its shown position unless it is more than SnapMetres away, because small jumps would be
  // visible while walking.
  const bool snaps = !actor.moving || glm::distance(shown.position, authoritative) > SnapMetres;
  if (traceEnabled && IsPlayer(actor.objectId)) trace.Reconcile(actor.moving, snaps, shown.position - authoritative);
  const Vec3 start = snaps ? authoritative : shown.position;
  // The motion gets the old position and the start; they differ only when the actor snaps.
  shown.motion.Reconcile(actor.positionRevision, MotionPointFor(shown.position), MotionPointFor(start));
  return start;
}

void ActorMotion::PlaceAvatar(const WorldEntity& actor, ShownActor& shown, Vec3 presented, double now,
                              AvatarGrounding::Placing how) {
  // Cleared first, so that only the swimming branch can set it and leaving the water ends it.
  shown.onBed = false;
  // Flyers and passengers come before the check for water, because neither floor nor water decides
  // their height.
  if (actor.FlyingMounted() || actor.passenger || !shown.view.grounding) {
    shown.avatar->SetPosition(presented);
  } else if (actor.movementMedium == WorldEntity::WaterMedium) {
    const PlayerControl::SwimmerPlace place = actors.control->PlaceSwimmer(actor, presented);
    shown.avatar->SetPosition(place.position);
    shown.onBed = place.onBed;
  } else {
    shown.view.grounding->Place(presented, now, how);
  }
}

void ActorMotion::Restart(const WorldEntity& actor, ShownActor& shown) {
  shown.position = EnginePosition(actor.position);
  // Both revisions are taken over along with the values, so that Reconcile and ApplyNetworkFacing
  // do not treat the same state as new.
  shown.positionRevision = actor.positionRevision;
  shown.headingRevision = actor.headingRevision;
  shown.avatar->SetRotation(ServerRotation(actor.heading));
  PlaceAvatar(actor, shown, shown.position, client.clock.Now());
  shown.motion.Reset();
  shown.motion.Project(MotionPointFor(shown.position), 0);
  if (IsPlayer(actor.objectId)) trace.ResetPlayer();
}

void ActorMotion::SnapTeleportedPresentation(int id) {
  ShownActor* shown = actors.Find(id);
  if (shown) shown->motion.Reset();
  // For the own character only the smoothing and the local facing are reset and the control is
  // told; other actors are moved at once.
  if (IsPlayer(id)) {
    // The own character stays where it is until there is ground for it.
    actors.localFacing.Reset();
    actors.control->ObservePlayerSnapped();
    trace.ResetPlayer();
  } else if (const WorldEntity* actor = client.stores.world.Find(id); actor && shown) {
    Restart(*actor, *shown);
  }
}

void ActorMotion::ResetMotionPresentation() {
  actors.localFacing.Reset();
  trace.ResetPlayer();
  for (auto& [id, shown] : actors.visible) {
    shown.motion.Reset();
    const WorldEntity* actor = client.stores.world.Find(id);
    if (!actor || !shown.avatar) continue;
    // Passengers and flyers need no floor. The own character is grounded only if the control does
    // not block it and its ground is ready; otherwise its avatar keeps its place.
    if (actor->passenger || actor->FlyingMounted())
      shown.avatar->SetPosition(EnginePosition(actor->position));
    else if (!IsPlayer(id) || (!actors.control->GroundBlocked() && ground.GroundReady(shown.position)))
      PlaceAvatar(*actor, shown, shown.position, client.clock.Now());
  }
  // Comes last, since the anchor follows the avatar that the loop may have moved.
  PlaceCameraAnchor();
}

void ActorMotion::PlaceCameraAnchor(Vec3 offset) {
  if (const SceneObject* player = actors.Avatar(client.stores.world.PlayerId()))
    actors.cameraAnchor->SetPosition(player->Position() + Vec3(0, ActorState::CameraAnchorHeight, 0) + offset);
}

// ---- Facing

void ActorMotion::ApplyNetworkFacing(const WorldEntity& actor, ShownActor& shown) {
  // The exchange stores the revision even if the local facing refuses the heading, so a refused
  // heading is not tried again. ApplyHeading is asked only about a new revision.
  if (std::exchange(shown.headingRevision, actor.headingRevision) != actor.headingRevision &&
      actors.localFacing.ApplyHeading(actor.objectId, actor.headingRevision))
    shown.avatar->SetRotation(ServerRotation(actor.heading));
}

void ActorMotion::ApplyCombatFacing() {
  const WorldState& world = client.stores.world;
  const double now = client.clock.Now();
  for (auto& [id, shown] : actors.visible) {
    const WorldEntity* actor = world.Find(id);
    if (!actor || !actor->combatVisuals || actor->dead || actor->passenger || !shown.avatar) continue;
    const WorldEntity* target = world.Find(FacedTarget(*actor, now));
    if (!target || target == actor || target->dead) continue;
    const SceneObject* other = actors.Avatar(target->objectId);
    // The target's visible place is preferred to the server's, which may be ahead of it. An avatar
    // not yet moved in this frame would give an outdated direction.
    const Vec3 way = (other ? other->Position() : EnginePosition(target->position)) - shown.avatar->Position();
    // Leaving out the height keeps the avatar upright. If the two are at the same place
    // horizontally, there is no direction and the rotation stays.
    if (LocalMovementFacing::HasHorizontalStep(way.x, way.z)) shown.avatar->SetRotation(LookAlong({way.x, 0, way.z}));
  }
}

// ---- Packets

void ActorMotion::ObserveMotionPresentation(const WorldPacket& packet) {
  const WorldState& world = client.stores.world;
  const ByteSpan bytes = packet.bytes;
  // Read only in the cases that need it, because the id is elsewhere in some packets.
  const auto subject = [&] { return WirePacket::Int32At(bytes, 1); };
  switch (const int key = PacketKey(bytes)) {
    case WorldOpcode::Die:
      // The frozen point becomes the shown position, so that the body stays where it died instead
      // of going on to its target.
      if (ShownActor* shown = actors.Find(world.lifecycle.LastObjectId()))
        shown->position = EnginePoint(shown->motion.Freeze(MotionPointFor(shown->position)));
      break;
    case WorldOpcode::Teleport: SnapTeleportedPresentation(world.lifecycle.LastObjectId()); break;
    case WorldOpcode::MoveToLocation:
    case WorldOpcode::MoveToTarget:
    case WorldOpcode::StopMove:
    case WorldOpcode::ValidateLocation: {
      // The movement that the store has decoded is reused. If it has none, the packet is read
      // here, and `value()` throws when that fails too.
      const std::optional<WorldMovement> decoded = world.TryLastMovement(bytes);
      ObserveMovement(decoded ? *decoded : WorldMovement::TryRead(bytes).value());
      break;
    }
    case WorldOpcode::StartRotation:
    case WorldOpcode::StopRotation:
      if (!IsPlayer(subject())) break;
      actors.localFacing.Reset();
      LogLocalFacing(key, false);
      break;
    case WorldOpcode::RotationEnd:
      // The id follows the longer header here, at byte 3 instead of 1.
      if (IsPlayer(WirePacket::Int32At(bytes, ExtendedHeader))) actors.localFacing.Reset();
      break;
    case WorldOpcode::GetOnVehicle:
      if (ShownActor* shown = actors.Find(subject())) shown->motion.Reset();
      if (!IsPlayer(subject())) break;
      actors.localFacing.Reset();
      actors.control->ObservePlayerBoarded();
      break;
    case WorldOpcode::GetOffVehicle: SnapTeleportedPresentation(subject()); break;
    case WorldOpcode::FlyToLocation:
      // A dead actor is not moved, which would undo the frozen position.
      if (const WorldEntity* actor = world.Find(subject()); actor && !actor->dead)
        SnapTeleportedPresentation(subject());
      break;
  }
  const WorldEntity* player = traceEnabled ? world.Player() : nullptr;
  // Traces one update for each change of the position revision, whichever packet caused it.
  if (player && std::exchange(tracedRevision, player->positionRevision) != player->positionRevision)
    trace.ServerUpdate(bytes[0], packet.age);
}

void ActorMotion::ObserveMovement(const WorldMovement& movement) {
  const int id = movement.objectId;
  // Stands before the lookups, so that the control hears of the approach even if no avatar is
  // shown.
  if (IsPlayer(id) && movement.opcode == WorldOpcode::MoveToTarget) actors.control->ObservePlayerPawnApproach();
  const WorldEntity* actor = client.stores.world.Find(id);
  ShownActor* shown = actors.Find(id);
  if (!actor || !shown) return;
  shown->motion.PermitRevision(actor->positionRevision);
  if (!IsPlayer(id)) return;
  // A movement that both starts and ends in one packet counts as a stop, so it goes on to Stopped
  // below.
  if (movement.StartsMovement() && !movement.EndsMovement()) return actors.localFacing.NewRoute(id);
  const bool retained = actors.localFacing.Stopped(id, actor->headingRevision);
  if (!movement.StartsMovement()) LogLocalFacing(movement.opcode, retained);
}

// ---- The trace

void ActorMotion::LogLocalFacing(int opcode, bool retained) {
  const WorldEntity* player = client.stores.world.Player();
  if (!engine.device.facts.isDevelopmentBuild || !player) return;
  // The window starts with the first line after the previous one has expired; the 17th and later
  // lines within 60 seconds are dropped.
  if (const double now = client.clock.Now(); now - facingLogWindow >= FacingLogSeconds) {
    facingLogWindow = now;
    facingLogs = 0;
  }
  if (++facingLogs > FacingLogsInWindow) return;
  const SceneObject* avatar = actors.Avatar(player->objectId);
  LogInfo(Format(Culture::Invariant(),
                 "OVHeading op=0x{0:X2} server={1} heading_revision={2} visible_yaw={3:F1} retain_local={4}", opcode,
                 player->heading, player->headingRevision, avatar ? Angles(avatar->Rotation()).y : 0.f, int(retained)));
}

void ActorMotion::TraceMotionStep(const WorldEntity& player, const ShownActor& shown, Vec3 from, Vec3 presented) {
  if (!traceEnabled) return;
  // The distance in metres that the server's speed permits in this step, for comparison with the
  // distance made.
  const double allowed = player.MovementSpeed() / ServerUnitsInMetre * engine.frame.step;
  trace.PlayerStep({from, shown.position, allowed, presented, shown.avatar->Position()});
}

void ActorMotion::ReportMotionDiagnostics() {
  if (!traceEnabled) return;
  // Every frame is recorded; the gate only decides when the collected figures are written.
  trace.Frame(engine.frame.delta);
  if (reportGate.Due(client.clock.Now())) LogInfo(trace.Take().ToString());
}

}  // namespace orvessa
