/*
 * Takes the selected actors through one frame: present, dress, move, settle, choose a clip and
 * measure new boots. A Turn carries one actor's data between these steps; Move fills in its
 * points, which the later steps read, so their order matters. The player's own character has extra
 * ground checks, and a refused step ends in Hold instead of the remaining steps. The pass also
 * tells the player control about the character's motion, even in a frame where the character did
 * not get that far.
 */
#include "client/world/actor_pass.h"

#include "actors/actor_features.h"
#include "actors/animation/avatar_animation.h"
#include "actors/animation/combat_animation_selection.h"
#include "actors/dressing/avatar_armor.h"
#include "measure/game_performance.h"
#include "measure/run_step.h"
#include "session/client_state.h"
#include "world/engine_position.h"

namespace orvessa {
namespace {

// An actor this close to its target counts as arrived.
constexpr float ArrivedMetres = 0.02f;
constexpr float DiveSlope = 0.3f;  // a swimmer turns only if he moves sideways by this share of his rise
constexpr float SettledWeight = 0.999f;
// Passed to the swim glide for a flying mount, in place of the actor's own medium.
constexpr int AirMedium = 2;

}  // namespace

// State of one actor during one frame.
struct ActorPass::Turn {
  // With 0.05 m left a moving actor is under way; with 0.01 m it is not, even if its moving flag
  // is still set.
  bool UnderWay() const { return actor.moving && glm::distance(next, target) > ArrivedMetres; }

  WorldEntity& actor;
  ShownActor& shown;
  AvatarAnimation& animation;
  int rank;
  bool own;
  double now;
  // Start is the reconciled position, next the simulated one after this frame's step, and
  // presented the smoothed one that is drawn. They stay zero until Move sets them.
  Vec3 start{}, target{}, next{}, presented{};
};

void ActorPass::Run() {
  const auto scope = GamePerformance::Measure("Actors.UpdateAll");
  const WorldState& world = client.stores.world;
  const WorldActorWindow& window = actors.state.window;
  const double now = client.clock.Now();
  actors.spawner.BeginFrame();
  // Move sets this once it has reported the player's motion. If it is still false after the loop,
  // the control is told that the character stands still.
  playerMotionReported = false;
  for (int rank = 0; rank < window.Count(); ++rank) {
    // The window may still list an actor that the world no longer has.
    WorldEntity* actor = world.Find(window.SelectedAt(rank));
    if (!actor) continue;
    RunStep("actor", [&] {
      ShownActor* shown = actors.spawner.Present(*actor);
      if (!shown) return;
      Turn turn{*actor, *shown, *shown->view.animation, rank, actor->objectId == world.PlayerId(), now};
      Update(turn);
    });
  }
  if (!playerMotionReported) actors.state.control->ObserveAvatarMotion(false, 0);
}

std::optional<Vec3> ActorPass::FollowPlayer() {
  const SceneObject* avatar = actors.state.Avatar(client.stores.world.PlayerId());
  if (!avatar) return {};
  actors.motion.PlaceCameraAnchor(spectatorCameraOffset ? spectatorCameraOffset() : Vec3(0));
  return avatar->Position();
}

void ActorPass::Update(Turn& turn) {
  WorldEntity& actor = turn.actor;
  // Comes before the other steps, so blocked ground also puts off the player's facing and
  // dressing.
  if (turn.own && actors.state.control->GroundBlocked()) return Hold(turn);
  const bool important = IsImportant(turn);
  {
    const auto scope = GamePerformance::Measure("Actors.Update.Prologue");
    const ShownActor* player = actors.state.Find(client.stores.world.PlayerId());
    // Both positions are those of the last settled frame, since Settle writes them later. While
    // the player is not shown, the distance is 0, as if the actor were close by.
    const double distance = player ? glm::distance(player->position, turn.shown.position) : 0;
    turn.animation.BeginVisualLod({turn.rank, distance, important}, float(engine.frame.step));
    actors.motion.ApplyNetworkFacing(actor, turn.shown);
  }
  // NPCs are dressed at any rank; for other actors the level of detail decides.
  if (actor.isNpc || actors.state.lod.Dresses(turn.rank, important)) {
    const auto scope = GamePerformance::Measure("Actors.Update.Appearance");
    actors.spawner.ObserveActorAppearance(actor, turn.shown);
  }
  // A passenger handled by the callback skips the remaining steps. If it is the player, no motion
  // is reported from here, and Run reports standing still.
  if (actor.passenger && presentPassenger && presentPassenger(actor, turn.shown, turn.now)) return;
  if (!Move(turn)) return Hold(turn);
  Settle(turn);
  ChooseClip(turn);
  RecalibrateFeet(turn);
}

bool ActorPass::IsImportant(const Turn& turn) const {
  const int id = turn.actor.objectId;
  return turn.own || id == client.stores.TargetId() ||
         Threatens(turn.actor, client.stores.world.PlayerId(), turn.now) || (isFishing && isFishing(id));
}

// Keeps the player's own character in place, where there is no ground to go on.
void ActorPass::Hold(const Turn& turn) {
  // The same empty point is given as start and end, so the animation sees no distance covered.
  turn.animation.ObserveMovement({}, {}, engine.frame.step, false);
  actors.clips.Animate(turn.actor, turn.shown, turn.actor.dead ? ActorAction::Death : ActorAction::Wait, turn.now);
}

// Returns false if the player's own character must stay where it is.
bool ActorPass::Move(Turn& turn) {
  const auto scope = GamePerformance::Measure("Actors.Update.Motion");
  const WorldEntity& actor = turn.actor;
  ShownActor& shown = turn.shown;
  PlayerControl& control = *actors.state.control;

  turn.start = actors.motion.Reconcile(actor, shown);
  // An actor that is not moving gets its own start as the target. The joystick may then change the
  // target, but only for the player.
  turn.target = actor.moving ? EnginePosition(actor.destination) : turn.start;
  if (turn.own) turn.target = control.JoystickSettleTarget(actor, turn.target);
  turn.next =
      EnginePoint(ActorMotion::Step(actor, MotionPointFor(turn.start), MotionPointFor(turn.target), engine.frame.step));
  // Tested before the avatar is turned or placed, so a refused step leaves both as they were.
  if (turn.own && !control.GroundedPlayerStep(shown.position, turn.next)) return false;
  Face(turn);
  // Comes after Face, so that the reported heading is already that of this step.
  if (turn.own) {
    control.ObserveAvatarMotion(turn.UnderWay(), Angles(shown.avatar->Rotation()).y);
    playerMotionReported = true;
  }

  turn.presented = EnginePoint(shown.motion.Project(MotionPointFor(turn.next), engine.frame.delta));
  // Smoothing can move the drawn point away from the checked one, so that short way needs its own
  // ground check. If it fails, the smoothing starts afresh.
  if (turn.own && turn.presented != turn.next && !control.GroundedPlayerStep(turn.next, turn.presented)) {
    shown.motion.Reset();
    return false;
  }
  // The server reports an actor as "moving" even after it has arrived.
  const bool moving = actor.moving && turn.next != turn.start;
  actors.motion.PlaceAvatar(actor, shown, turn.presented, turn.now,
                            {.cached = !turn.own, .far = turn.animation.Lod() != VisualLod::Full, .moving = moving});
  return true;
}

// Turns the avatar along the level part of its step. In water, a step of 0.1 sideways and 0.5 up
// keeps the old heading, because 0.1 is less than 0.3 * 0.5 = 0.15; with 0.2 sideways it turns.
void ActorPass::Face(const Turn& turn) {
  const Vec3 step = turn.next - turn.start, level(step.x, 0, step.z);
  const bool dives =
      turn.actor.movementMedium == WorldEntity::WaterMedium && glm::length(level) < DiveSlope * std::abs(step.y);
  if (dives || !LocalMovementFacing::HasHorizontalStep(step.x, step.z)) return;
  turn.shown.avatar->SetRotation(LookAlong(level));
  if (turn.own) actors.state.localFacing.Moved(turn.actor.objectId);
}

void ActorPass::Settle(const Turn& turn) {
  const auto scope = GamePerformance::Measure("Actors.Update.Tail");
  const WorldEntity& actor = turn.actor;
  ShownActor& shown = turn.shown;
  const Vec3 placed = shown.avatar->LocalPosition();
  const Vec3 glided =
      shown.swim.Glide(actor.FlyingMounted() ? AirMedium : actor.movementMedium, placed, float(engine.frame.step));
  if (glided != placed) shown.avatar->SetLocalPosition(glided);
  // Runs before the shown position is updated, so the observer still finds the previous one there.
  if (observeStep) observeStep(actor, shown, turn.presented);
  // Stores the simulated point, not the drawn one: the next ground check starts from it, and
  // smoothing must not feed back into movement.
  shown.position = turn.next;
  shown.positionRevision = actor.positionRevision;
  if (turn.own) actors.motion.TraceMotionStep(actor, shown, turn.start, turn.presented);
  turn.animation.ObserveMovement(MotionPointFor(turn.start), MotionPointFor(turn.next), engine.frame.step,
                                 actor.moving);
}

// A fight action comes first, then fishing, then the plain action. Fishing also gives way to a
// feigned death and to an action from the server. Sampling comes last, when the clip is chosen.
void ActorPass::ChooseClip(const Turn& turn) {
  const auto scope = GamePerformance::Measure("Actors.Update.Action");
  WorldEntity& actor = turn.actor;
  const std::string_view fight = CombatAnimationSelection::Action(actor, turn.now);
  const bool fishes = tryAnimateFishing && fight.empty() && !actor.fakeDeath &&
                      turn.animation.ServerAction(actor, turn.now).empty() && tryAnimateFishing(actor, turn.shown);
  if (!fishes) actors.clips.Animate(actor, turn.shown, fight.empty() ? PlainAction(turn) : fight, turn.now);
  turn.animation.SampleVisualLod(actor.objectId, turn.now);
}

std::string_view ActorPass::PlainAction(const Turn& turn) const {
  const WorldEntity& actor = turn.actor;
  if (!actor.isNpc && !actor.Mounted() && !actor.dead && actor.movementMedium == 0 &&
      turn.shown.view.grounding->Airborne())
    return ActorAction::Falling;
  // A handover on a route keeps the walk or run clip going although the current target has been
  // reached.
  const bool goesOn = turn.UnderWay() || (actor.moving && actors.state.control->RoutedNodeHandover(actor));
  return !goesOn ? ActorAction::Wait : actor.running ? ActorAction::Run : ActorAction::Walk;
}

// Measures new boots when their wearer stands completely still.
void ActorPass::RecalibrateFeet(const Turn& turn) {
  const WorldEntity& actor = turn.actor;
  AvatarArmor* armor = turn.shown.view.armor.Get();
  // An unmet condition only postpones the work: the armor is told that its feet are done at the
  // very end, so later frames try again.
  if (!armor || !armor->FeetChanged() || armor->Loading() || actor.movementMedium != 0 || actor.Mounted() || actor.dead)
    return;
  AvatarGrounding& grounding = *turn.shown.view.grounding;
  const ClipState* playing = turn.animation.LastState();
  // The waiting clip must have practically full weight. At 0.98 another clip is still blended in,
  // and the feet would be measured in a mixed pose.
  if (grounding.Airborne() || !playing || !NameStarts(playing->name, ActorAction::Wait) ||
      playing->weight <= SettledWeight)
    return;
  // The pose is brought up to date before the feet are measured in it.
  turn.animation.Player()->Sample();
  grounding.RecalibrateFeet(armor->VisibleFeet());
  armor->FeetRecalibrated();
}

}  // namespace orvessa
