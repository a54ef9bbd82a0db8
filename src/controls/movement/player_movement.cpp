/*
 * Sends the character's moves and stops, and holds it back while the ground it needs is not
 * loaded. Moves pass from the shared commands through `road`, whose check in GroundedMoveCommand
 * can close the gate and queue a stop. Once closed, the gate is opened by ResumeGroundMovement,
 * which has to be called repeatedly: it waits for the ground and for the stop, and starts retries
 * when loading fails or stalls. `wait` holds the failure shown to the player, and
 * `groundRecoveryCount` the automatic retries since the last block or success.
 */
#include "controls/movement/player_movement.h"

#include "actors/motion/avatar_grounding.h"
#include "content/transfer/asset_transport_policy.h"
#include "controls/movement/movement.h"
#include "engine/device/device.h"
#include "protocol/localization.h"
#include "runtime/flow.h"
#include "runtime/numbers.h"
#include "session/senders/movement_senders.h"
#include "ui/shell/combat_world_bar.h"
#include "ui/shell/interface_document.h"
#include "world/engine_position.h"
#include "world/water/water_zones.h"

namespace orvessa {
namespace {

constexpr double GroundRecoveryIdleSeconds = 1.5, GroundRecoveryStallSeconds = 8,
                 GroundRecoveryActiveTransferSeconds = 2;
constexpr int GroundRecoveryAttempts = 6;
constexpr double StopPatienceSeconds = 5;
// In the server's units.
constexpr int DeckHalfWidth = 250, DeckBow = -780, DeckStern = 450;
constexpr int DiveDepth = 30, DiveLift = 22;

// Returns the point at this distance on the way to the target, or the target itself if it is nearer.
Vec3 Towards(Vec3 from, Vec3 target, float distance) {
  // Equal points return here for a distance of zero or more, so Unit is not given a zero vector.
  return glm::distance(from, target) <= distance ? target : from + Unit(target - from) * distance;
}

// Returns the vehicle that carries the actor, if it is known.
const VehicleState* VehicleOf(const WorldState& world, const WorldEntity& actor) {
  return actor.passenger ? world.Vehicles().Find(actor.passenger->vehicleId) : nullptr;
}

}  // namespace

// The functions of `road` look up the player and session when they are called. Nothing may be read
// through `m` here, as it is still being built.
PlayerMovement::PlayerMovement(Movement& movement)
    : m(movement),
      road{.current = [this] { return m.Entered() && m.Player(); },
           .currentOrigin = [this] { return m.LogicalPlayerPosition(); },
           .directionalTarget = [this](Vec3 origin, Vec3 way) { return m.stick.ResolveJoystickTarget(origin, way); },
           .canMove = [this](Vec3 target) { return GroundedMoveCommand(target); },
           .sendMove =
               [this](Vec3 target, Vec3 origin) {
                 m.stick.LogMovementDispatch(target, origin);
                 m.marker.DispatchMovementClickMarker(target);
                 return AsyncAction([&] { return DispatchPlayerMove(ToServer(target), ToServer(origin)); })();
               },
           .sendStop =
               [this] {
                 m.marker.CancelMovementClickMarker();
                 m.stick.LogMovementStop();
                 return AsyncAction([this] { return StopPlayerMove(); })();
               }} {}

// Starts a drain without waiting for it. If one is already running, nothing needs to start, as its
// loop also takes the new work.
void PlayerMovement::FlushMovement() {
  if (m.state.commands.HasWork() && !m.state.commands.Sending() && m.Entered()) Flush().Detach();
}

void PlayerMovement::StopNow() {
  m.state.commands.Stop();
  FlushMovement();
}

Task<> PlayerMovement::Flush() {
  const std::shared_ptr<GameSession> owner = m.client.session;
  try {
    co_await m.state.commands.Drain(&road);
  } catch (const std::exception& error) {
    // A request that fails after the session has changed must not stop the character of the new
    // one.
    if (m.client.session != owner || !m.Entered()) co_return;
    m.marker.CancelMovementClickMarker();
    wait.failure = L::T("Не удалось отправить остановку или движение: ") + ErrorName(error);
    if (m.state.gate.Block(m.Now(), {})) m.state.commands.Stop();
    m.state.ReleaseStick();
    m.state.commands.CancelMove();
    RefreshGroundNotice();
  }
}

// Needs a player and a session. On a vehicle the target is turned into deck coordinates and held
// within the deck: x = 400 becomes 250, and y = -900 becomes -780. The given origin is not used
// there, since the passenger's own place on the deck is sampled instead.
Task<bool> PlayerMovement::DispatchPlayerMove(WorldPosition target, WorldPosition origin) {
  const WorldEntity& player = *m.Player();
  if (const VehicleState* vehicle = VehicleOf(m.client.stores.world, player)) {
    const WorldPosition point = vehicle->ToLocal(target, m.Now());
    return senders::MoveInVehicle(
        *m.client.session, vehicle->objectId,
        {Clamp(point.x, -DeckHalfWidth, DeckHalfWidth), Clamp(point.y, DeckBow, DeckStern), point.z},
        player.passenger->Sample(m.Now()));
  }
  if (m.hooks.dropPendingBoarding) m.hooks.dropPendingBoarding();
  return senders::Move(*m.client.session, SurfaceTarget(target, origin), origin);
}

// Aboard a vehicle, a stop is sent as a move that ends where it starts.
Task<bool> PlayerMovement::StopPlayerMove() {
  const std::optional<PassengerState>& aboard = m.Player()->passenger;
  if (!aboard) return senders::StopMoving(*m.client.session);
  return senders::MoveInVehicle(*m.client.session, aboard->vehicleId, aboard->Sample(m.Now()), aboard->Sample(m.Now()));
}

// A character that walks into water heads for its surface; a swimmer may dive.
WorldPosition PlayerMovement::SurfaceTarget(WorldPosition target, WorldPosition origin) const {
  // Outside water the target stays as it is. With the surface at 100, a walker's target at 60 is
  // raised to 100. A swimmer at 90 who aims at 50 goes more than 30 down, so the target is lifted
  // by 22 to 72; a target at 70 is kept. A swimmer's target is not allowed above the surface.
  const std::optional<float> height = WaterZones::Surface(EnginePosition(target));
  if (!height) return target;
  const int surface = ToServer({0, *height, 0}).z;
  const int lift = target.z < origin.z - DiveDepth ? DiveLift : 0;
  const bool swims = m.Player()->movementMedium == WorldEntity::WaterMedium;
  target.z = swims ? std::min(surface, target.z + lift) : std::max(surface, target.z);
  return target;
}

// Looks once per frame until the stop has been sent, and throws after five seconds or if the
// session ends. A failed stop does not count as settled, so a new one has to be requested before
// waiting.
Task<> PlayerMovement::WaitGroundStop(CancelToken token) {
  const std::shared_ptr<GameSession> owner = m.client.session;
  const double limit = m.Now() + StopPatienceSeconds;
  for (FlushMovement(); !m.state.commands.StopSettled(); co_await NextFrame(token)) {
    if (m.client.session != owner || !m.Entered()) throw CancelledError();
    if (m.Now() >= limit) throw TimeoutError(L::T("Не удалось завершить остановку персонажа перед загрузкой карты."));
  }
}

// Forgets everything, including a queued stop, and leaves the gate open. GroundBoundary keeps the
// queued stop and closes the gate again for a character on the ground.
void PlayerMovement::ResetGroundMovement() {
  m.marker.CancelMovementClickMarker();
  m.state.gate.Reset();
  m.state.commands.Reset();
  m.state.ReleaseStick();
  wait = {};
  groundRecoveryCount = 0;
  RefreshGroundNotice();
}

void PlayerMovement::GroundBoundary() {
  m.marker.CancelMovementClickMarker();
  m.state.gate.Reset();
  m.state.commands.CancelMove();
  m.state.ReleaseStick();
  wait = {};
  if (m.PlayerUsesGround()) BlockPlayerGround(L::T("Подготовка поверхности…"), {});
}

void PlayerMovement::BlockPlayerGround(const std::string& reason, std::optional<Vec3> requiredFloor) {
  if (!m.Entered()) return;
  m.marker.CancelMovementClickMarker();
  // If Block returns false, the failure text and the count of retries stay. Repeated calls during
  // one wait therefore do not start the recovery anew.
  if (m.state.gate.Block(m.Now(), requiredFloor)) {
    wait = {};
    groundRecoveryCount = 0;
    groundRecoveryIdleSince = m.Now();
    m.state.commands.Stop();
    if (m.Player()) {
      LogInfo("[OVGround] blocked · ", reason, " · ", m.world.DescribeNetworkGround(m.LogicalPlayerPosition()),
              requiredFloor ? " · next " + m.world.DescribeNetworkGround(*requiredFloor) : "");
    }
  }
  // Also done for a repeated block, since the player may have pushed the stick or tapped in the
  // meantime.
  m.state.ReleaseStick();
  m.state.commands.CancelMove();
  m.client.message = reason;
  FlushMovement();
  RefreshGroundNotice();
}

// Limits the request to the look-ahead distance, so a far target does not ask for the whole way at
// once.
void PlayerMovement::RequestCoverage(Vec3 from, Vec3 towards) {
  m.world.RequestNetworkStreamCoverage(from, Towards(from, towards, GroundLookAheadDistance));
}

// Returns false as well when the ground under the character itself is missing; StepOrBlock then
// blocks for that place.
bool PlayerMovement::RejectUnavailableGroundMove(Vec3 current, Vec3 target) {
  const std::optional<std::string> reason = m.world.TryDescribeUnavailableNetworkCoverage(target);
  if (!reason || !m.world.NetworkGroundReady(current)) return false;
  // Names the present place as the required floor, because it is loaded. Waiting for the target
  // would not end.
  BlockPlayerGround(*reason, current);
  if (m.hooks.refused) m.hooks.refused(*reason);
  return true;
}

// Succeeds only with an open gate and ground at both points. Otherwise the gate waits for the
// nearer gap: the present place if that is missing, else the next one.
bool PlayerMovement::StepOrBlock(Vec3 current, Vec3 next, const char* reason) {
  const bool stands = m.world.NetworkGroundReady(current).has_value();
  if (stands && !m.state.gate.Blocked() && m.world.NetworkGroundReady(next)) return true;
  BlockPlayerGround(L::T(reason), stands ? next : current);
  return false;
}

bool PlayerMovement::GroundedPlayerStep(Vec3 current, Vec3 next) {
  if (m.Halted()) return false;
  if (!m.PlayerUsesGround()) return true;
  if (!m.Entered() || RejectUnavailableGroundMove(current, next)) return false;
  // A step is short, so its direction is drawn out to the full look-ahead distance to load ground
  // in good time.
  RequestCoverage(current, current + Unit(next - current) * GroundLookAheadDistance);
  return StepOrBlock(current, next, L::N("Подгружается территория рядом с персонажем…"));
}

// Tests the ground only as far as one frame's walk; GroundedPlayerStep tests the rest step by
// step. With a frame of 0.02 s and a speed of 200, that is 4 server units, converted to metres.
bool PlayerMovement::GroundedMoveCommand(Vec3 target) {
  if (m.Halted()) return false;
  if (!m.PlayerUsesGround()) return m.LivingPlayer();
  const Vec3 current = m.LogicalPlayerPosition();
  if (m.state.gate.Blocked() || !m.client.worldLoadError.empty() || RejectUnavailableGroundMove(current, target))
    return false;
  RequestCoverage(current, target);
  const float step = float(m.engine.frame.step * m.Player()->MovementSpeed()) * MetresInServerUnit;
  return StepOrBlock(current, Towards(current, target, step), L::N("Подгружается путь перед персонажем…"));
}

// Does not wait for a floor that the release does not contain.
Vec3 PlayerMovement::FloorToWaitFor(Vec3 latest, bool groundReady) {
  GroundMovementGate& gate = m.state.gate;
  // A timeout may be dropped together with the floor, but other failures keep it. Without a
  // required floor the character's own position is used.
  if (gate.requiredFloor && groundReady && !m.world.NetworkStreamFailed() && (wait.failure.empty() || wait.expired)) {
    if (const std::optional<std::string> reason = m.world.TryDescribeUnavailableNetworkCoverage(*gate.requiredFloor)) {
      gate.CancelUnavailableFloor();
      wait = {.anchorRetry = wait.anchorRetry};
      if (m.hooks.refused) m.hooks.refused(*reason);
    }
  }
  return gate.requiredFloor.value_or(latest);
}

bool PlayerMovement::ResumeGroundMovement() {
  GroundMovementGate& gate = m.state.gate;
  // Somebody who now swims, flies or rides a vehicle needs no ground, so the block is lifted at
  // once.
  if (gate.Blocked() && !m.PlayerUsesGround()) ResetGroundMovement();
  if (!gate.Blocked()) return true;
  if (m.Halted() || !m.Player()) return false;

  const Vec3 latest = EnginePosition(m.Player()->position);
  const bool groundReady = m.world.NetworkGroundReady(latest).has_value();
  const Vec3 floor = FloorToWaitFor(latest, groundReady);
  RequestCoverage(latest, floor);

  const bool failed = m.world.NetworkStreamFailed();
  if (failed && groundRecoveryCount >= GroundRecoveryAttempts) {
    const std::string& why = m.world.NetworkStreamFailure();
    wait.failure = why.empty() ? L::T("Не удалось загрузить территорию.") : why;
    // Keeps `mayGiveUp` false, so this failure is not waived like a mere timeout.
    wait.expired = false;
  } else if (wait.failure.empty() && gate.TimedOut(m.Now())) {
    wait.failure = L::T("Поверхность ещё не загружена. Повторите загрузку территории.");
    wait.expired = true;
  }

  const bool settled = m.state.commands.StopSettled(), moving = m.Player()->moving;
  const bool floorReady = !gate.requiredFloor || m.world.NetworkGroundReady(floor);
  // After a timeout the gate may open without the required floor if the character has ground, the
  // stop is settled and the server reports it as standing. While it is still moving, the floor
  // must be ready too. Clearing `wait` in the next step removes the timeout text, which would
  // otherwise fail the test after it.
  const bool mayGiveUp = groundReady && wait.expired && !failed && settled, waived = mayGiveUp && !moving;
  if (waived || (mayGiveUp && floorReady)) wait = {.anchorRetry = wait.anchorRetry};
  if (!wait.failure.empty() || !groundReady || (wait.anchorRetry && moving) || !(waived || floorReady) || !settled) {
    FlushMovement();
    RecoverStalledGround();
    RefreshGroundNotice();
    return false;
  }
  // The gate opens although the floor ahead is missing, so its loading is requested again.
  if (!floorReady) m.world.RetryNetworkStreamCoverage(latest, latest);
  SynchronizeGroundAnchor(latest);
  return true;
}

void PlayerMovement::RecoverStalledGround() {
  const double now = m.Now();
  const bool failed = m.world.NetworkStreamFailed(), stalled = !failed && m.world.NetworkStreamPending();
  const bool arriving = stalled && AssetTransferActivity::SecondsSinceLast() < GroundRecoveryActiveTransferSeconds;
  // Moves the start of the waiting time to now while a retry runs, data has arrived in the last
  // two seconds, or the attempts are used up. The test below then returns.
  if (groundRetrying || arriving || !m.client.worldLoadError.empty() || groundRecoveryCount >= GroundRecoveryAttempts)
    groundRecoveryIdleSince = now;
  // A stalled stream gets 8 s and an idle one 1.5 s. After failures the wait grows with the count:
  // 1.5 s before the first retry, 3 s before the second, and 9 s before the sixth.
  const double patience =
      stalled ? GroundRecoveryStallSeconds : GroundRecoveryIdleSeconds * (failed ? groundRecoveryCount + 1 : 1);
  if (now - groundRecoveryIdleSince < patience) return;
  groundRecoveryIdleSince = now;
  ++groundRecoveryCount;
  if (m.engine.device.facts.isDevelopmentBuild) {
    LogInfo("[OVWorld] ground auto-retry ", groundRecoveryCount,
            failed    ? " failed: " + m.world.NetworkStreamFailure()
            : stalled ? " stalled"
                      : " idle");
  }
  RetryGroundCoverage().Detach();
}

// Does nothing while another retry is running. It waits for the stop before asking for the ground
// again, and goes on only if the gate still has the same epoch, as the character may have been
// moved elsewhere meanwhile.
Task<> PlayerMovement::RetryGroundCoverage() {
  if (groundRetrying || !m.Entered() || !m.Player()) co_return;
  groundRetrying = true;
  GroundMovementGate& gate = m.state.gate;
  const AtExit ended([this] { groundRetrying = false; });
  const std::int64_t epoch = gate.epoch;
  try {
    if (!m.client.worldLoadError.empty()) {
      if (m.hooks.retryWorldRegion) co_await m.hooks.retryWorldRegion();
    } else {
      if (!m.state.commands.StopSettled()) m.state.commands.Stop();
      co_await WaitGroundStop({});
      if (gate.epoch == epoch && gate.Blocked() && m.Entered() && !m.Halted()) {
        const Vec3 latest = EnginePosition(m.Player()->position);
        m.world.RetryNetworkStreamCoverage(latest, latest);
        wait = {.anchorRetry = true};
        gate.Reset();
        // Closes the gate directly, because BlockPlayerGround could set the count of retries back
        // to zero and so undo their limit.
        gate.Block(m.Now(), {});
        ResumeGroundMovement();
      }
    }
  } catch (const std::exception& error) {
    if (gate.epoch == epoch) wait = {L::T("Загрузка территории не завершена: ") + error.what()};
  }
  // Cleared before the notice is refreshed; `ended` would do it only afterwards, and the button
  // would stay disabled.
  groundRetrying = false;
  RefreshGroundNotice();
}

// Checks once and throws instead of waiting, so the caller has to have the ground loaded and the
// stop settled beforehand.
void PlayerMovement::AcceptPreparedGround() {
  if (!m.Player()) throw CancelledError();
  const Vec3 latest = EnginePosition(m.Player()->position);
  if (!m.PlayerUsesGround()) {
    ResetGroundMovement();
    // PlaceFigure sets only the recorded position and the motion, so the avatar itself is moved
    // here.
    if (ShownActor* shown = PlaceFigure(latest)) shown->avatar->SetPosition(latest);
    return;
  }
  if (!m.world.TryPreparedNetworkGround(latest)) {
    LogWarning("[OVGround] entry refused · ", m.world.DescribeNetworkGround(latest));
    throw InvalidOperationError(L::T("Под персонажем ещё нет загруженной поверхности карты."));
  }
  if (m.state.gate.Blocked() && !m.state.commands.StopSettled())
    throw InvalidOperationError(L::T("Ожидание подтверждения остановки персонажа."));
  SynchronizeGroundAnchor(latest);
}

// Moves the figure to the server's position. The figure decides when the border between two regions is crossed, so it
// must not stay behind.
ShownActor* PlayerMovement::PlaceFigure(Vec3 latest) {
  ShownActor* shown = m.actors.Find(m.Player()->objectId);
  if (!shown) return nullptr;
  shown->position = latest;
  shown->positionRevision = m.Player()->positionRevision;
  shown->motion.Reset();
  return shown;
}

// Opens the gate, and places the character at the server's position.
void PlayerMovement::SynchronizeGroundAnchor(Vec3 latest) {
  m.state.gate.Resume();
  wait = {};
  groundRecoveryCount = 0;
  // Comes after the gate is opened, since the notice is removed only if the gate is not blocked.
  RefreshGroundNotice();
  ShownActor* shown = PlaceFigure(latest);
  if (!shown) return;
  if (shown->view.grounding) shown->view.grounding->Place(latest, m.Now());
  // Read after the grounding has placed the figure, so that the camera starts from its final
  // height.
  m.actors.cameraAnchor->SetPosition(shown->avatar->Position() + Vec3(0, ActorState::CameraAnchorHeight, 0));
}

void PlayerMovement::BuildNotice() {
  groundNotice = CombatWorldElement(m.engine, m.document, "ground-stream-notice");
  groundNoticeText = ToolkitUI::Text(groundNotice, {});
  groundRetry = ToolkitUI::HudButton(groundNotice, L::T("Повторить"), [this] { RetryGroundCoverage().Detach(); },
                                     {.name = "ground-stream-retry", .kind = ButtonKind::Primary});
}

// Without a failure the notice only asks for patience. The button appears with a failure text, and
// is disabled while a retry is running.
void PlayerMovement::RefreshGroundNotice() {
  if (!m.state.gate.Blocked() || !m.client.InWorld()) {
    if (groundNotice) groundNotice->Remove();
    return;
  }
  if (!groundNotice) BuildNotice();
  groundNoticeText->SetText(wait.failure.empty()
                                ? L::T("Подгружается территория. Персонаж остановлен у загруженной поверхности.")
                                : wait.failure);
  groundRetry->Show(!wait.failure.empty());
  groundRetry->SetEnabled(!groundRetrying);
}

}  // namespace orvessa
