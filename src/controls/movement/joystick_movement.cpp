/*
 * Turns the stick into moves in two stages. Once a frame HandleMovement reads the input, and while
 * it is pushed Steer hands a direction relative to the camera to the commands at a limited rate.
 * ResolveJoystickTarget turns a direction into a point on the floor, passing it through the wall
 * sliding and then through JoystickFloor, which knows stairs, water and drops. The frame yaw lasts
 * for one push. The settle record starts at the release and keeps the character in place until the
 * server's route agrees, a new push begins or its time runs out.
 */
#include "controls/movement/joystick_movement.h"

#include "actors/motion/avatar_grounding.h"
#include "controls/movement/movement.h"
#include "engine/device/device.h"
#include "engine/input/input.h"
#include "measure/game_performance.h"
#include "runtime/format.h"
#include "runtime/preferences.h"
#include "session/senders/movement_senders.h"
#include "ui/shell/interface_document.h"
#include "world/camera/game_camera.h"
#include "world/engine_position.h"
#include "world/obstruction/joystick_walk.h"
#include "world/water/water_zones.h"

namespace orvessa {
namespace {

constexpr double JoystickSettleSeconds = 0.6, ValidationSeconds = 1, DispatchLogSeconds = 5;
constexpr int MostStopLogs = 16;
constexpr float ShortestMove = 0.05f;
constexpr float TapFloorTolerance = 0.25f, TapSkyDistance = 12, TapMinimumDistance = 0.5f;
constexpr float JoystickClimbSink = 0.3f, JoystickClimbRise = 0.6f, JoystickTreadRise = 0.5f, LowestTread = 0.02f;
constexpr float JoystickKeepLevelDrop = 1.2f, WaterReach = 2;
constexpr float DropHoleRadius = 0.3f, DropMaxDepth = 25, DropProbeStep = 3.1f;
constexpr float OriginReach = 1, OriginRise = 3;
// In server units, while the lengths above are in metres.
constexpr int JoystickFallDropServer = 120;
constexpr float SpectatorPanSpeed = 9, SpectatorPanRadius = 45;

JoystickGeoSlide::Plan PlanOf(Vec3 v) { return {v.x, v.z}; }

bool IsPushed(Vec2 stick, const MobileJoystick& joystick) { return glm::length(stick) > joystick.deadZone; }

// The stick's y becomes z before the turn. The length is kept, so a half push gives a vector of
// length 0.5.
Vec3 InFrame(Vec2 stick, float yaw) { return TurnAbout({0, 1, 0}, yaw) * Vec3(stick.x, 0, stick.y); }

}  // namespace

Vec2 JoystickMovement::ReadStick() {
  m.state.joystick.ReadInput(m.engine.input, m.ui.joystickArea, float(m.engine.device.facts.height));
  // While the player is typing, letters and arrow keys do not move the character.
  const bool typing = bool(RefAs<TextField>(m.document.panel->Focused()));
  // The two sources are added, so the sum can be longer than 1. The on-screen stick still counts
  // while typing.
  return m.state.joystick.Value() + (typing ? Vec2(0) : m.engine.input.Stick());
}

void JoystickMovement::Rest() {
  if (m.state.wasMoving) m.state.commands.Stop();
  m.state.ReleaseStick();
  frameYaw.reset();
  m.player.FlushMovement();
}

void JoystickMovement::HandleMovement() {
  MovementState& state = m.state;
  if (m.ui.open.hudEditor || !m.LivingPlayer()) return Rest();
  if (state.gate.Blocked() || m.Halted()) {
    state.commands.CancelMove();
    // Cleared before Rest, which would otherwise send a Stop on top of the CancelMove.
    state.wasMoving = false;
    return Rest();
  }
  if (state.spectating) return HandleSpectatorStick();

  const Vec2 stick = ReadStick();
  const bool moving = IsPushed(stick, m.state.joystick);
  // Both branches need wasMoving as the last frame left it: Steer to notice the start of a push,
  // HandleRelease to notice its end. It may be overwritten only after them.
  moving ? Steer(stick) : HandleRelease();
  state.wasMoving = moving;
  m.player.FlushMovement();
  if (moving) ValidateMovingPosition();
}

void JoystickMovement::Steer(Vec2 stick) {
  if (!m.state.wasMoving) {
    previousDispatch.reset();
    maxDispatchGap = 0;
  }
  settle.reset();
  m.marker.CancelMovementClickMarker();
  m.routed.CancelMapMovement(AfterRoute::GoOn);
  if (m.hooks.cancelMacro) m.hooks.cancelMacro();
  // Turning the camera by hand takes the yaw anew each frame, so the path follows the player's own
  // turn but not the camera's.
  if (!frameYaw || m.camera.ManualControlActive()) frameYaw = m.camera.Yaw();
  // What stands above runs in every frame of a push; only the command itself is held to the
  // interval.
  if (!m.state.joystickIntent.Due(m.Now(), true)) return;
  if (m.hooks.closeChatKeyboard) m.hooks.closeChatKeyboard();
  m.state.commands.MoveDirection(InFrame(stick, *frameYaw));
}

// Runs in every frame without a push, so it also watches over the settle that an earlier release
// began.
void JoystickMovement::HandleRelease() {
  frameYaw.reset();
  m.state.joystickIntent.Reset();
  if (settle && m.Now() > settle->until) {
    // When the time is up, a Stop is sent only if the character still runs the way it ran at the
    // release. With the release at 0 and the old destination at x = 10, a destination at x = 6
    // gives 60 and is stopped; one at x = -3 gives -30, belongs to another move and is left alone.
    const Vec3 onward = EnginePosition(m.Player()->destination) - settle->point;
    if (m.Player()->moving && glm::dot(PlanOf(onward), PlanOf(settle->away - settle->point)) > 0)
      m.state.commands.Stop();
    settle.reset();
  }
  if (m.state.wasMoving && !SettleJoystickRelease()) m.state.commands.Stop();
}

// Asks the server to end the route where the character is drawn. A stop would end it wherever the server has the
// character by then.
bool JoystickMovement::SettleJoystickRelease() {
  // In these cases no settle is recorded, and HandleRelease falls back to a plain Stop.
  const WorldEntity& player = *m.Player();
  if (!player.moving || player.passenger || player.FlyingMounted() || !m.Entered() ||
      m.state.commands.StopOutstanding())
    return false;
  settle = {m.LogicalPlayerPosition(), EnginePosition(player.destination), m.Now() + JoystickSettleSeconds};
  m.state.commands.Move(settle->point);
  return true;
}

// The settle ends once the server has the character standing, or heading for a point within 5 cm
// of the settle point. Until then the given target is overruled.
Vec3 JoystickMovement::JoystickSettleTarget(const WorldEntity& player, Vec3 target) {
  if (settle && (!player.moving || Flat(EnginePosition(player.destination) - settle->point) < ShortestMove))
    settle.reset();
  return settle ? settle->point : target;
}

void JoystickMovement::HandleSpectatorStick() {
  // The exchange makes this happen once, in the first frame of spectating after a move.
  if (std::exchange(m.state.wasMoving, false)) m.player.StopNow();
  frameYaw.reset();
  const Vec2 stick = ReadStick();
  if (!IsPushed(stick, m.state.joystick)) return;
  Vec3& offset = m.state.spectatorOffset;
  // Only sticks longer than 1 are shortened: keys and stick together do not pan faster, while a
  // half push still pans at half speed.
  offset += InFrame(stick / std::max(glm::length(stick), 1.f), m.camera.Yaw()) * SpectatorPanSpeed *
            float(m.engine.frame.step);
  // Pulls the offset back onto a circle of 45 m. At 60 m the factor is 0.75; inside the circle it
  // is 1.
  offset *= SpectatorPanRadius / std::max(Flat(offset), SpectatorPanRadius);
}

void JoystickMovement::ValidateMovingPosition() {
  // The preference is read once and then kept, so a later change has no effect on this object.
  if (!validatePositionEnabled) validatePositionEnabled = Prefs().GetInt("ov.validatePosition") == 1;
  if (!*validatePositionEnabled || m.Now() < nextPositionValidation || !m.Entered() || m.Player()->passenger) return;
  nextPositionValidation = m.Now() + ValidationSeconds;
  senders::ReportPosition(*m.client.session, ToServer(m.LogicalPlayerPosition()), m.Player()->heading).Ignore();
}

double JoystickMovement::CurrentMovementMetresPerSecond() const {
  return m.Player()->MovementSpeed() * MetresInServerUnit;
}

// The order of the cases matters: a passenger moves by the vehicle's rules, and a character off
// the ground by the swimming ones, before falls and floors are considered.
std::optional<Vec3> JoystickMovement::ResolveJoystickTarget(Vec3 origin, Vec3 direction) {
  const Vec3 way = direction * JoystickMovementIntent::TargetDistanceMetres(CurrentMovementMetresPerSecond());
  if (m.Player()->passenger)
    return m.hooks.resolveVehicleTarget ? m.hooks.resolveVehicleTarget(origin, origin + way) : origin + way;
  if (!m.PlayerUsesGround()) return m.swimming.BedWalkTarget(origin + way);
  // During a fall the present destination is returned again, so the stick cannot redirect it.
  if (FallInProgress()) return EnginePosition(m.Player()->destination);

  const Vec3 from = JoystickOrigin(origin);
  // LeadScale is read before GeoSlideTarget calls Observe, so it is the value that the previous
  // command left. A way of 5 m at a scale of 0.4 becomes 2 m.
  const Vec3 slid = GeoSlideTarget(from, from + way * float(geoSlide.LeadScale()));
  const Vec3 end = JoystickTarget(from, slid, std::bind_front(&JoystickMovement::JoystickFloor, this), AtWall::Slide);
  const float length = Flat(end - from);
  if (length < ShortestMove) return std::nullopt;
  // Records the heading that is really asked for, after JoystickTarget may have changed it. The
  // length is at least 5 cm here, so the division is defined.
  geoSlide.Sent(PlanOf(end - from) / double(length), length, m.Now());
  return end;
}

// On a stair the body stands above the straight line of its route, so the origin is raised to the body.
Vec3 JoystickMovement::JoystickOrigin(Vec3 route) const {
  // Only the height changes, and only upwards. A body 0.4 m above the route raises the origin by
  // 0.4 m; one more than 3 m above or 1 m aside is too far off to tell the height of the stair. In
  // the air the body's height says nothing about the floor.
  const ShownActor* shown = m.actors.Find(m.Player()->objectId);
  if (!shown || (shown->view.grounding && shown->view.grounding->Airborne())) return route;
  const Vec3 apart = shown->avatar->Position() - route;
  if (Flat(apart) <= OriginReach && apart.y > 0 && apart.y <= OriginRise) route.y += apart.y;
  return route;
}

bool JoystickMovement::FallInProgress() const {
  const WorldEntity& player = *m.Player();
  // The server's z is the height. A fall drops at least 120 units and more than it goes across:
  // 300 down and 200 across is a fall, 300 down and 400 across a slope.
  const double drop = double(player.position.z) - player.destination.z;
  return player.moving && drop >= JoystickFallDropServer &&
         HorizontalDistance(player.position, player.destination) < drop;
}

// Changes the heading alone; length and height stay those of the way to the target. The two points
// must differ horizontally, since a way of zero has no heading.
Vec3 JoystickMovement::GeoSlideTarget(Vec3 from, Vec3 to) {
  const WorldEntity& player = *m.Player();
  const float length = Flat(to - from);
  const int roundTrip = std::max(m.client.session->RoundTripMilliseconds(), 0);
  geoSlide.Observe(m.Now(),
                   {player.routeRevision, PlanOf(EnginePosition(player.position)),
                    PlanOf(EnginePosition(player.destination)), player.moving, PlanOf(from), roundTrip / 1000.0});
  const Vec2 heading = geoSlide.Steer(glm::normalize(PlanOf(to - from)), m.Now());
  return {from.x + heading.x * length, to.y, from.z + heading.y * length};
}

std::optional<Vec3> JoystickMovement::JoystickFloor(Vec3 requested) {
  const auto at = [requested](float height, std::string_view counter) {
    GamePerformance::Increment(counter);
    return Vec3(requested.x, height, requested.z);
  };
  const std::optional<Vec3> ground = m.world.NetworkGroundReady(requested);
  // If everything is loaded but there is no floor, NetworkGroundReady returns the requested height.
  const bool floorless = ground && ground->y == requested.y;
  // Ground at most 0.3 m below the requested height is taken at once. For a request at 10, ground
  // at 9.8 ends the search, while 9.5 may lie under a stair and is checked further.
  if (ground && !floorless && ground->y >= requested.y - JoystickClimbSink) return ground;

  const Tread tread = StairTreadAbove(requested);
  if (tread.height) return at(*tread.height, "Movement.Joystick.StairTread");
  if (!ground) {
    const std::optional<float> water = WaterZones::Surface(requested, WaterReach);
    return water ? std::optional(Vec3(requested.x, *water, requested.z)) : std::nullopt;
  }
  if (const std::optional<float> below = floorless ? DropFloorBelow(requested) : std::nullopt)
    return at(*below, "Movement.Joystick.DropFloor");
  // With a tread overhead, ground more than 1.2 m down is taken for the floor under the stair, and
  // the height is kept. For a request at 10, ground at 8 gives 10, but ground at 9 gives 9.
  if (tread.overhead && (floorless || ground->y < requested.y - JoystickKeepLevelDrop))
    return at(requested.y, "Movement.Joystick.KeepLevel");
  return ground;
}

JoystickMovement::Tread JoystickMovement::StairTreadAbove(Vec3 requested) {
  // Looks from 0.6 m higher, to find a tread that the request lies beneath. A rise above 0.02 and
  // up to 0.5 m is a step, and one up to 1.2 m is overhead. No ground counts as a rise of 0, and
  // so as no tread.
  const std::optional<float> height = m.world.TryGround(requested + Vec3(0, JoystickClimbRise, 0));
  const float rise = height.value_or(requested.y) - requested.y;
  if (rise <= LowestTread || rise > JoystickKeepLevelDrop) return {};
  return rise > JoystickTreadRise ? Tread{.overhead = true} : Tread{height};
}

// Returns the floor below a hole. A crack with ground beside it is not a hole.
std::optional<float> JoystickMovement::DropFloorBelow(Vec3 requested) {
  for (const Vec3& aside : {Vec3(0), Vec3(1, 0, 0), Vec3(-1, 0, 0), Vec3(0, 0, 1), Vec3(0, 0, -1)}) {
    if (m.world.TryGround(requested + aside * DropHoleRadius)) return std::nullopt;
  }
  // Probes at 3.1, 6.2 and so on down to 24.8 m. A floor that is not clearly below the request is
  // passed over, so the result always leads down.
  for (float depth = DropProbeStep; depth <= DropMaxDepth; depth += DropProbeStep) {
    const std::optional<float> floor = m.world.TryGround(requested - Vec3(0, depth, 0));
    if (floor && *floor < requested.y - JoystickClimbSink) return floor;
  }
  return std::nullopt;
}

bool JoystickMovement::WalkableTap(Vec3 point) {
  const std::optional<Vec3> ground = m.world.NetworkGroundReady(point);
  return ground && std::abs(ground->y - point.y) <= TapFloorTolerance;
}

std::optional<Vec3> JoystickMovement::TapDirectionTarget(const Ray& ray, Vec3 origin, std::optional<Vec3> hit) {
  constexpr float NoDirection = 0.01f;
  // A hit almost straight above or below the origin gives no direction, so the ray's own is used.
  // If that is vertical too, there is no target.
  const Vec3 way = hit && Flat(*hit - origin) >= NoDirection ? *hit - origin : ray.direction;
  if (Flat(way) < NoDirection) return std::nullopt;
  // A hit 0.2 m away is stretched to 0.5 m; without a hit the way is 12 m.
  const float distance = hit ? std::max(TapMinimumDistance, Flat(*hit - origin)) : TapSkyDistance;
  const Vec3 end = JoystickTarget(origin, origin + way * (distance / Flat(way)),
                                  std::bind_front(&JoystickMovement::JoystickFloor, this), AtWall::Turn);
  return Flat(end - origin) >= ShortestMove ? std::optional(end) : std::nullopt;
}

void JoystickMovement::LogMovementDispatch(Vec3 target, Vec3 origin) {
  if (!m.engine.device.facts.isDevelopmentBuild) return;
  // The first dispatch of a push has a gap of 0, because Steer has cleared the previous time. The
  // pause between two pushes is thus not counted.
  const double now = m.Now(), gap = now - std::exchange(previousDispatch, now).value_or(now);
  if (m.state.wasMoving) maxDispatchGap = std::max(maxDispatchGap, gap);
  if (now < nextDispatchLog) return;
  nextDispatchLog = now + DispatchLogSeconds;
  LogInfo(Format(Culture::Invariant(),
                 "OVMoveDispatch target_m={0:F2} speed_mps={1:F2} max_gap_ms={2:F1} cadence_ms=150 stop_pending={3}",
                 Flat(target - origin), CurrentMovementMetresPerSecond(), std::exchange(maxDispatchGap, 0) * 1000,
                 int(m.state.commands.StopOutstanding())));
}

void JoystickMovement::LogMovementStop() {
  if (!m.engine.device.facts.isDevelopmentBuild || stopLogs.Add(m.Now()) > MostStopLogs) return;
  LogInfo(Format(Culture::Invariant(), "OVMoveStop ground_blocked={0} paused={1} preparing={2} dead={3} input={4}",
                 int(m.state.gate.Blocked()), int(m.client.applicationPaused), int(m.client.preparingWorld),
                 int(m.Player()->dead), int(m.state.wasMoving)));
}

}  // namespace orvessa
