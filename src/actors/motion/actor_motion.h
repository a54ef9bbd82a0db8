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
struct MainWorldMovement;
struct ShownActor;
struct WorldEntity;

// Turns the server's jumps into walking: where an actor gets to in a frame, where its avatar is put, which way it
// looks, and what a packet does to all that.
class ActorMotion {
 public:
  static constexpr float SnapMetres = 2.5f;  // a walker who is further than this from the server's word is put there

  ActorMotion(const Engine& engine, const ClientState& client, ActorState& actors, ActorGround& ground);

  // As far towards the target as the actor gets in that time.
  static MotionPoint Step(const WorldEntity& actor, const MotionPoint& current, const MotionPoint& target,
                          double seconds);
  // The point from which this frame's step starts. It takes up the server's latest position, if that is a new one:
  // until a step was taken, so that whoever is held back has still to go there.
  Vec3 Reconcile(const WorldEntity& actor, ShownActor& shown);
  // In the air, in the water or on the ground.
  void PlaceAvatar(const WorldEntity& actor, ShownActor& shown, Vec3 presented, double now,
                   AvatarGrounding::Placing how = {});
  // At the server's position and heading, with nothing left to smooth.
  void Restart(const WorldEntity& actor, ShownActor& shown);

  void ApplyNetworkFacing(const WorldEntity& actor, ShownActor& shown);
  // For all who are shown, after they have moved: whoever fights looks at his target.
  void ApplyCombatFacing();

  // After the stores have taken it.
  void ObserveMotionPresentation(const WorldPacket& packet);
  void SnapTeleportedPresentation(int id);
  // After a pause or a change of the world.
  void ResetMotionPresentation();
  // `offset` is a spectator's.
  void PlaceCameraAnchor(Vec3 offset = {});

  // ---- The trace: a line a second about the own character, in development builds or by a preference
  bool TraceEnabled() const { return traceEnabled; }
  void TraceMotionStep(const WorldEntity& player, const ShownActor& shown, Vec3 from, Vec3 presented);
  // Once a frame.
  void ReportMotionDiagnostics();

 private:
  bool IsPlayer(int id) const;
  void ObserveMovement(const MainWorldMovement& movement);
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
