/*
 * Turns a tap on the ground or a point chosen on the map into one shared route and walks the
 * player's character along it. Both entries meet in BeginRoutedMove, which clears other movement
 * input and starts the route afresh. After that HandleMapMovement has to run once a frame: it ends
 * the route if the character can no longer follow it, otherwise it asks the route for its next
 * step and sends a stop, a move or nothing.
 */
#include "controls/movement/routed_movement.h"

#include "controls/movement/movement.h"
#include "protocol/localization.h"
#include "session/senders/movement_senders.h"
#include "settings/controls/control_settings.h"
#include "world/engine_position.h"
#include "world/water/water_zones.h"

namespace orvessa {
namespace {

constexpr float FarthestTap = 95;
constexpr double CoverageSeconds = 0.15, StatusSeconds = 0.5, RoutedNodeHandoverSeconds = 0.4;

std::string StatusOf(const MapMovementIntent& route) {
  switch (route.State()) {
    case MapMovementState::None: return {};
    case MapMovementState::Moving: return L::F("До точки: {0:0} м", std::ceil(route.RemainingMetres()));
    case MapMovementState::WaitingForGround: return L::T("Подгружается путь к выбранной точке…");
    case MapMovementState::Arrived: return L::T("Точка достигнута.");
    case MapMovementState::Cancelled: return L::T("Маршрут остановлен.");
    case MapMovementState::Blocked: break;
  }
  return route.GroundWaitExpired() ? L::T("Не удалось дождаться загрузки пути. Повторите маршрут.")
                                   : L::T("Сервер не нашёл путь к этой точке. Выберите другую.");
}

}  // namespace

bool RoutedMovement::Offer(int taker, Vec2 screen) const {
  return m.hooks.tapTakers[taker] && m.hooks.tapTakers[taker](screen);
}

// The order of the offers decides who gets the tap. The town screen is asked before any check,
// even without a living player, and the others only once the character could act. A pending
// boarding is dropped before ground items are offered, even if tapping to move is switched off.
void RoutedMovement::TapGround(Vec2 screen) {
  if (Offer(MovementHooks::TownScreen, screen)) return;
  const WorldEntity* player = m.LivingPlayer();
  if (!player || m.state.gate.Blocked() || m.Halted() || m.state.joystick.Captured() || m.ui.open.CoversWorld()) return;
  if (Offer(MovementHooks::GroundAim, screen) || m.state.spectating || Offer(MovementHooks::Ships, screen)) return;
  if (m.hooks.dropPendingBoarding) m.hooks.dropPendingBoarding();
  if (Offer(MovementHooks::GroundItems, screen) || !ControlSettings::tapToMove()) return;
  if (!m.Entered() || m.state.commands.StopOutstanding()) return;

  const Ray ray = m.RayThrough(screen);
  const std::optional<Vec3> hit = m.world.TryWorldPoint(ray, Movement::TapReach);
  if (const VehicleState* ship =
          player->passenger ? m.client.stores.world.Vehicles().Find(player->passenger->vehicleId) : nullptr) {
    // A passenger whose ship is known starts no route. The tap leaves a ship that stands still,
    // and is ignored if the ship moves or the ray hit nothing.
    if (hit && !ship->moving) senders::LeaveVehicle(*m.client.session, ship->objectId, ToServer(*hit)).Detach();
    return;
  }
  const Vec3 origin = m.LogicalPlayerPosition();
  const std::optional<Vec3> goal = TappedGoal(ray, hit, origin);
  if (!goal || glm::distance(origin, *goal) > FarthestTap) return;
  CancelMapMovement(AfterRoute::GoOn);
  m.marker.QueueMovementClickMarker(*goal);
  if (m.hooks.closeChatKeyboard) m.hooks.closeChatKeyboard();
  BeginRoutedMove(*goal, RouteSource::Tap);
}

// After a tap on a wall, a roof or the sky, the character walks in that direction.
std::optional<Vec3> RoutedMovement::TappedGoal(const Ray& ray, std::optional<Vec3> hit, Vec3 origin) {
  if (hit && (WaterZones::Surface(*hit) || !m.PlayerUsesGround() || m.stick.WalkableTap(*hit))) return hit;
  if (const std::optional<Vec3> water = hit ? std::nullopt : WaterZones::Raycast(ray, Movement::TapReach)) return water;
  return m.PlayerUsesGround() ? m.stick.TapDirectionTarget(ray, origin, hit) : std::nullopt;
}

std::optional<std::string> RoutedMovement::RoutedMoveUnavailable() const {
  if (!m.Entered() || !m.Player()) return L::T("Для движения нужно войти в мир.");
  if (m.Player()->dead) return L::T("Персонаж погиб и не может двигаться.");
  if (m.Halted() || !m.client.worldLoadError.empty()) return L::T("Дождитесь загрузки территории.");
  return std::nullopt;
}

std::string RoutedMovement::RequestMapMove(double serverX, double serverY) {
  if (m.hooks.mapTeleport && m.hooks.mapTeleport(TruncateTo<int>(serverX), TruncateTo<int>(serverY))) return {};
  if (!MapMovementIntent::IsSupportedServerGoal(serverX, serverY))
    return L::T("Эта точка находится за пределами игрового мира.");
  if (const std::optional<std::string> reason = RoutedMoveUnavailable()) return *reason;

  // The server's x axis runs against the one here, and its y becomes z. A map point has no height,
  // so the character's own height is used unless the loaded ground supplies a floor.
  Vec3 goal{-serverX * MetresInServerUnit, m.LogicalPlayerPosition().y, serverY * MetresInServerUnit};
  std::optional<Vec3> floor;
  if (m.PlayerUsesGround()) {
    if (const std::optional<std::string> reason = m.world.TryDescribeUnavailableNetworkCoverage(goal)) return *reason;
    floor = m.world.NetworkGroundReady(goal);
  }
  goal = floor.value_or(goal);
  BeginRoutedMove(goal, RouteSource::Map);
  // Queued last, because the route begins with a stop, which removes the marker.
  if (floor) m.marker.QueueMovementClickMarker(goal);
  HandleMapMovement();
  return {};
}

bool RoutedMovement::PlayerBusyWithOtherOrder() const {
  return m.Player()->sitting || (m.hooks.fighting && m.hooks.fighting());
}

// The stick and the queued move are cleared first, so that neither competes with the new route. A
// map route sends only its stop here, because RequestMapMove still has to queue the marker before
// it handles the first step. A tap has queued its marker already and goes straight on.
void RoutedMovement::BeginRoutedMove(Vec3 goal, RouteSource source) {
  if (m.hooks.cancelMacro) m.hooks.cancelMacro();
  m.state.ReleaseStick();
  m.stick.ForgetSettle();
  m.state.commands.CancelMove();
  busyAtStart = PlayerBusyWithOtherOrder();
  m.state.route.Begin(m.LogicalPlayerPosition(), goal, m.Now(), source);
  shownState = MapMovementState::None;
  nextStatus = nextCoverage = 0;
  source == RouteSource::Map ? m.player.StopNow() : HandleMapMovement();
}

void RoutedMovement::HandleMapMovement() {
  MapMovementIntent& route = m.state.route;
  if (!route.Active()) return;
  if (!m.Entered() || !m.Player()) return ResetMapMovement();
  if (m.Player()->dead || m.client.applicationPaused || m.client.stores.world.doorConfirmation)
    return CancelMapMovement(AfterRoute::Stop);
  // Sitting or fighting ends a route only if it began on the way. With a fight already on at the
  // start, busyAtStart is true and the route goes on; once that fight ends the flag drops to
  // false, and the next one cancels the route.
  const bool busy = PlayerBusyWithOtherOrder();
  if (busy && !busyAtStart && route.Requests() > 0) return CancelMapMovement(AfterRoute::GoOn);
  busyAtStart &= busy;

  const Vec3 position = m.LogicalPlayerPosition();
  const bool ready = m.client.InWorld() && !m.state.gate.Blocked() && m.state.commands.StopSettled();
  if (ready && m.Now() >= nextCoverage) RequestCoverage(position);
  const MapMovementStep step = route.Next({position, m.Now(), ready, m.Player()->moving});
  if (step == MapMovementStep::Stop) m.player.StopNow();
  if (step == MapMovementStep::Move) {
    m.stick.ForgetSettle();
    m.state.commands.Move(route.Goal());
    m.player.FlushMovement();
  }
  RefreshMapMovementStatus();
}

void RoutedMovement::RequestCoverage(Vec3 position) {
  nextCoverage = m.Now() + CoverageSeconds;
  const Vec3 aim = m.Player()->moving ? EnginePosition(m.Player()->destination) : m.state.route.Goal();
  m.player.RequestCoverage(position, {aim.x, position.y, aim.z});
}

// Does nothing if there was no route to cancel. GoOn sends no stop, which leaves the character
// free for the order that follows.
void RoutedMovement::CancelMapMovement(AfterRoute then) {
  if (!m.state.route.Cancel()) return;
  m.state.commands.CancelMove();
  if (then == AfterRoute::Stop && m.Entered()) m.player.StopNow();
  RefreshMapMovementStatus();
}

void RoutedMovement::RefreshMapMovementStatus() {
  const MapMovementIntent& route = m.state.route;
  // A change of state shows at once, while an unchanged state is renewed at most every 0.5 s.
  // Since the exchange stores the new state, a blocked tap route calls the refused hook once and
  // not in every frame.
  const bool changed = std::exchange(shownState, route.State()) != route.State();
  if (!changed && m.Now() < nextStatus) return;
  nextStatus = m.Now() + StatusSeconds;
  if (route.FromMap()) status = StatusOf(route);
  const bool blocked = changed && !route.FromMap() && route.State() == MapMovementState::Blocked;
  if (blocked && m.hooks.refused) m.hooks.refused(StatusOf(route));
}

const std::string& RoutedMovement::GetMapMovementStatus() {
  RefreshMapMovementStatus();
  if (!m.state.route.FromMap()) status.clear();
  return status;
}

bool RoutedMovement::MapRouteActive() const { return m.state.route.Active() && m.state.route.FromMap(); }

void RoutedMovement::ResetMapMovement() { m.state.route.Reset(); }

// Returns true for 0.4 s after a new position revision is noticed during a route: if that happens
// at 10.0 s, still at 10.3 s but not at 10.5 s. The time runs from the call that sees the change,
// so late calls shift it.
bool RoutedMovement::RoutedNodeHandover(const WorldEntity& actor) {
  if (&actor != m.Player() || !m.state.route.Active()) return false;
  if (std::exchange(handoverRevision, actor.positionRevision) != actor.positionRevision) handoverSince = m.Now();
  return m.Now() - handoverSince < RoutedNodeHandoverSeconds;
}

}  // namespace orvessa
