#pragma once

#include "actors/motion/actor_ground.h"
#include "actors/motion/avatar_grounding.h"
#include "actors/motion/player_motion_diagnostics.h"
#include "engine/engine.h"
#include "session/drain/packet_chain.h"
#include "world/motion_point.h"

namespace orvessa {

struct ActorState;
struct ClientState;
struct WorldMovement;
struct ShownActor;
struct WorldEntity;

// Converts the server's positions into continuous movement: an actor's position in each frame, the place of its avatar,
// its facing, and the effect of packets on these.
class ActorMotion {
 public:
  static constexpr float SnapMetres = 2.5f;  // a walker farther from the server's position is moved there at once

  ActorMotion(const Engine& engine, const ClientState& client, ActorState& actors, ActorGround& ground);

  // Returns the position after `seconds` of movement towards the target.
  static MotionPoint Step(const WorldEntity& actor, const MotionPoint& current, const MotionPoint& target,
                          double seconds);
  // Returns the start of this frame's step. Takes a new position from the server into account until a step has been
  // made, so that an actor that is held back still goes there.
  Vec3 Reconcile(const WorldEntity& actor, ShownActor& shown);
  // Places the avatar in the air, in the water or on the ground.
  void PlaceAvatar(const WorldEntity& actor, ShownActor& shown, Vec3 presented, double now,
                   AvatarGrounding::Placing how = {});
  // Places the actor at the server's position and heading, without smoothing.
  void Restart(const WorldEntity& actor, ShownActor& shown);

  void ApplyNetworkFacing(const WorldEntity& actor, ShownActor& shown);
  // Called after all shown actors have moved: turns those who fight towards their target.
  void ApplyCombatFacing();

  // Called after the stores have processed the packet.
  void ObserveMotionPresentation(const WorldPacket& packet);
  void SnapTeleportedPresentation(int id);
  // Called after a pause or a change of the world.
  void ResetMotionPresentation();
  // `offset` is used for spectators.
  void PlaceCameraAnchor(Vec3 offset = {});

  // ---- The trace: a line a second about the own character, in development builds or by a preference
  bool TraceEnabled() const { return traceEnabled; }
  void TraceMotionStep(const WorldEntity& player, const ShownActor& shown, Vec3 from, Vec3 presented);
  // Once a frame.
  void ReportMotionDiagnostics();

 private:
  bool IsPlayer(int id) const;
  void ObserveMovement(const WorldMovement& movement);
  void LogLocalFacing(int opcode, bool retained);

  const Engine& engine;
  const ClientState& client;
  ActorState& actors;
  ActorGround& ground;

  const bool traceEnabled;
  PlayerMotionDiagnostics trace;
  MotionReportGate reportGate;
  std::int32_t tracedRevision = 0;
  double facingLogWindow = 0;
  int facingLogs = 0;
};

}  // namespace orvessa
