/*
 * Orbits the view around an anchor, which is the avatar's focus in the gameplay view and otherwise
 * the target, kept at the centre of a tracked model. Each late update centres the target, takes
 * input, eases currentDistance towards desiredDistance and then places the view. Obstructions
 * shorten only the distance at which the view is placed, so the chosen distance survives them. The
 * permitted range depends on pitch, minimum height and maximum distance, so distances are clamped
 * again after these change. Spectating widens the range for a time and restores it at the end.
 */
#include "world/camera/game_camera.h"

#include "engine/engine.h"
#include "engine/input/input.h"
#include "engine/render/camera.h"
#include "engine/render/mesh_data.h"
#include "measure/game_performance.h"
#include "runtime/format.h"
#include "settings/controls/control_settings.h"
#include "settings/graphics/game_graphics_settings.h"
#include "world/camera/avatar_camera_focus.h"
#include "world/water/water_zones.h"

namespace orvessa {
namespace {

constexpr float FirstYaw = 150, FirstPitch = 55, LowestInspectionPitch = 25;
constexpr StoredNumber StoredPitch{"mobile.controls.camera-pitch", FirstPitch, GameCamera::MinimumGameplayPitch,
                                   GameCamera::MaximumGameplayPitch};
constexpr float NearPlane = 0.015f, NearestInspectionFarPlane = 1200;
constexpr float GameplayZoomRate = 6, InspectionZoomRate = 10, SpectatorShare = 0.35f;
constexpr float AlignTurnRate = 0.55f, AlignEaseSeconds = 0.7f, AlignStartDelay = 0.2f, AlignPauseSeconds = 1;
constexpr float GroundClearance = 0.06f, ShallowPitch = 15;
constexpr double BoundsInterval = 0.25, LimitLogInterval = 3;
constexpr float LoggedFromDistance = 2.5f, LoggedBelowShare = 0.6f;

// Rounding down also brings negative angles into the range from 0 to 360: -30 becomes 330.
float Wrapped(float degrees) { return degrees - std::floor(degrees / 360) * 360; }

}  // namespace

GameCamera::GameCamera(Engine& engine, Camera& view, const UiState& ui, const UiPointerGate& pointerGate)
    : engine(engine),
      view(view),
      ui(ui),
      pointerGate(pointerGate),
      graphicsChanges(GameGraphicsSettings::Changed().Subscribe([this] { RefreshDrawDistance(); })),
      yaw(FirstYaw),
      pitch(FirstPitch),
      gameplayPitch(StoredPitch()) {}

Camera& GameCamera::View() const { return *view; }

// From 25 degrees upwards the nearest camera position keeps its height above the anchor; below that it keeps its
// distance.
CameraZoomRange GameCamera::Zoom() const {
  // With a minimum height of 1 the nearest distance is 2 at 30 degrees and about 1.22 at 55. Below
  // 25 degrees it stays at about 2.37, as the sine would otherwise approach 0 and the distance
  // grow without bound.
  const double nearest = minimumHeight / CameraZoomRange::PitchSine(std::max(pitch, LowestInspectionPitch));
  // The nearest distance is capped because the range refuses a minimum above its maximum.
  return {std::min<double>(nearest, maximumDistance), maximumDistance};
}

void GameCamera::ClampDistances() {
  desiredDistance = float(Zoom().Clamp(desiredDistance));
  currentDistance = float(Zoom().Clamp(currentDistance));
}

void GameCamera::RefreshDrawDistance() {
  if (!view) return;
  // For inspection the far plane grows with the permitted distance, so a large model seen from far
  // away is not cut off.
  view->farPlane = gameplayView ? GameGraphicsSettings::CameraDrawDistance()
                                : std::max(NearestInspectionFarPlane, maximumDistance + resetDistance);
}

void GameCamera::SetGameplayView(bool enabled) {
  // Gestures and pitch are touched only on a real change. Repeating the current mode still resets
  // the running time and the draw distance.
  if (std::exchange(gameplayView, enabled) != enabled) {
    CancelPointerGestures();
    if (enabled) pitch = gameplayPitch;
  }
  if (!enabled) {
    TrackGameplayAvatar(nullptr, nullptr);
    // gameplayPitch is left alone, so the player's own angle returns with the gameplay view.
    pitch = std::max(pitch, LowestInspectionPitch);
  }
  avatarRunningSince.reset();
  RefreshDrawDistance();
}

void GameCamera::SetTarget(Ref<SceneObject> next, float distance, float maximum, float height) {
  // Once the orbit around a followed avatar is set up, a new target keeps the current distances
  // and the maximum can only grow.
  const bool followed = gameplayView && gameplayFocus, keep = followed && gameplayOrbitInitialized;
  maximum = std::max({maximum, distance, keep ? maximumDistance : 0});
  CameraZoomRange(height, std::max(maximum, height)).Clamp(distance);  // refuses before anything has changed
  target = next;
  minimumHeight = height;
  maximumDistance = maximum;
  // Forgets the previous model, whose bounds would otherwise pull the new target away. TrackModel
  // therefore has to be called after SetTarget.
  TrackModel({});
  if (!keep) {
    // Zoom reads the minimum height and maximum distance, so both must have been assigned by now.
    resetDistance = desiredDistance = currentDistance = float(Zoom().Clamp(distance));
    obstructionRecovery.Reset();
  }
  ClampDistances();
  CancelPointerGestures();
  // Set only after the distance was chosen, so the first target with a followed avatar still gets
  // the distance it asks for.
  gameplayOrbitInitialized |= followed;
  view->nearPlane = NearPlane;
  RefreshDrawDistance();
}

void GameCamera::TrackGameplayAvatar(SceneObject* avatar, SceneObject* stableVisualRoot) {
  avatarRunningSince.reset();
  gameplayFocus = avatar ? &AvatarCameraFocus::Of(*avatar) : nullptr;
  if (avatar) return gameplayFocus->Calibrate(stableVisualRoot);
  // Reached only without an avatar. The next SetTarget then takes its own distance again.
  gameplayOrbitInitialized = false;
  canopyVisibility.Clear();
}

void GameCamera::ObserveAvatarMotion(bool running, float heading) {
  if (!running) return avatarRunningSince.reset();
  // The start of the run is kept over repeated calls, because AlignBehind eases in from that
  // moment.
  if (!avatarRunningSince) avatarRunningSince = engine.frame.now;
  if (std::isfinite(heading)) avatarHeading = heading;
}

void GameCamera::TrackModel(std::vector<Ref<Renderer>> renderers, std::function<Bounds()> bounds) {
  trackedRenderers = std::move(renderers);
  posedBounds = std::move(bounds);
  // Makes the new bounds due in the next frame instead of after what is left of the old interval.
  nextBoundsUpdate = 0;
}

void GameCamera::BeginSpectatorView(float maximum, std::optional<float> newYaw, std::optional<float> newPitch) {
  // Only the first call stores the distances. A second one while spectating would overwrite them
  // with widened values.
  if (!beforeSpectating) beforeSpectating = {maximumDistance, desiredDistance};
  maximumDistance = std::max(maximumDistance, maximum);
  if (newYaw && std::isfinite(*newYaw)) yaw = Wrapped(*newYaw);
  // Changes only the pitch in use, not gameplayPitch, so EndSpectatorView can bring the player's
  // angle back.
  if (newPitch && std::isfinite(*newPitch)) pitch = Clamp(*newPitch, MinimumGameplayPitch, MaximumGameplayPitch);
  desiredDistance = float(Zoom().Clamp(std::max(desiredDistance, maximum * SpectatorShare)));
}

void GameCamera::EndSpectatorView() {
  if (!beforeSpectating) return;
  std::tie(maximumDistance, desiredDistance) = *std::exchange(beforeSpectating, std::nullopt);
  // The pitch is restored before the clamping, since the nearest distance depends on it. The yaw
  // stays where spectating left it.
  if (gameplayView) pitch = gameplayPitch;
  ClampDistances();
}

void GameCamera::SetGameplayPitchDegrees(float degrees) {
  if (!std::isfinite(degrees)) return;
  gameplayPitch = Clamp(degrees, MinimumGameplayPitch, MaximumGameplayPitch);
  if (gameplayView) pitch = gameplayPitch;
}

void GameCamera::LookTowards(Vec3 direction) {
  // The comparison is negated so that a length that is not a number is refused along with one too
  // short to have a direction.
  if (!(glm::dot(direction, direction) >= 1e-6f) || !IsFinite(direction)) return;
  direction = Unit(direction);
  yaw = glm::degrees(std::atan2(direction.x, direction.z));
  // Pitch counts downwards: a unit direction with y at -0.5 gives 30 degrees. Outside the gameplay
  // view the value is only kept for later.
  SetGameplayPitchDegrees(-glm::degrees(std::asin(Clamp(direction.y, -1, 1))));
}

void GameCamera::ResetCamera() {
  yaw = FirstYaw;
  pitch = gameplayView ? gameplayPitch : FirstPitch;
  // Yaw and pitch jump at once, while the distance glides because only the desired one is set.
  desiredDistance = float(Zoom().Clamp(resetDistance));
}

void GameCamera::OnLateUpdate() {
  const auto scope = GamePerformance::Measure("Camera.LateUpdate");
  if (!target || !view) return canopyVisibility.Clear();
  CentreOnModel();
  {
    const auto input = GamePerformance::Measure("Camera.Input");
    if (!gameplayView)
      ReadInspectionPointer();
    else
      engine.input.Touches().empty() ? ReadGameplayMouse() : ReadGameplayTouches();
  }
  if (gameplayView) AlignBehind();
  ReadWheelAndPan();

  const float seconds = float(engine.frame.delta), rate = gameplayView ? GameplayZoomRate : InspectionZoomRate;
  desiredDistance = float(Zoom().Clamp(desiredDistance));
  // Closes a share of the gap that depends on elapsed time, not on the number of frames. At a rate
  // of 6, a frame of 0.1 seconds covers about 45 percent.
  currentDistance += (desiredDistance - currentDistance) * (1 - std::exp(-seconds * rate));
  if (benchSpinDegreesPerSecond != 0) yaw = Wrapped(yaw + benchSpinDegreesPerSecond * seconds);
  Place();
  // Raised after Place, so listeners find the view where it is for this frame.
  if (gameplayView) Placed.Raise();
}

void GameCamera::CentreOnModel() {
  if (posedBounds && engine.frame.now >= nextBoundsUpdate) {
    nextBoundsUpdate = engine.frame.now + BoundsInterval;
    return target->SetPosition(posedBounds().center);
  }
  BoundsOfPoints all;
  for (const Ref<Renderer>& renderer : trackedRenderers) {
    if (renderer && renderer->IsRunning()) all.Add(renderer->WorldBounds());
  }
  // If no tracked renderer is running, the target stays where it was.
  if (!all.IsEmpty()) target->SetPosition(all.Box().center);
}

void GameCamera::AlignBehind() {
  const double now = engine.frame.now;
  if (!gameplayFocus) return;
  // Pushed on in every frame of manual control, so turning resumes one second after the player
  // lets go.
  if (ManualControlActive()) alignPausedUntil = now + AlignPauseSeconds;
  if (!avatarRunningSince || now < alignPausedUntil || !ControlSettings::cameraFollowRun()) return;
  // Nothing turns for the first 0.2 seconds of a run. The rate reaches half at 0.55 seconds and
  // its full value at 0.9.
  const float ease = glm::smoothstep(0.f, AlignEaseSeconds, float(now - *avatarRunningSince) - AlignStartDelay);
  // Takes the shorter way round: a heading of 350 seen from a yaw of 10 gives 340, which becomes
  // -20.
  const float turn = Wrapped(avatarHeading - yaw), shortWay = turn > 180 ? turn - 360 : turn;
  const float rate = ease * AlignTurnRate * ControlSettings::cameraFollowSpeed();
  yaw += (1 - std::exp(-rate * float(engine.frame.delta))) * shortWay;
}

void GameCamera::Place() {
  const Vec3 anchor = gameplayView && gameplayFocus ? gameplayFocus->Position() : target->Position();
  const Quat rotation = Turn({pitch, yaw, 0});
  const Vec3 back = rotation * Vec3(0, 0, -1);
  const float radius = CameraObstruction::NearPlaneRadius(*view);

  auto limiting = GamePerformance::Measure("Camera.Limit");
  float safe = CameraObstruction::Limit(anchor, back, currentDistance, radius);
  // The limit from actors can only shorten the distance further, never lengthen it.
  if (gameplayView && actorLimit) safe = std::min(safe, actorLimit(anchor, back, safe, radius));
  limiting.Dispose();
  const float visible = obstructionRecovery.Step(safe, float(engine.frame.delta));
  if (gameplayView) LogLimit(anchor, safe, visible);

  Vec3 position = anchor + back * visible;
  // At shallow angles the camera can dip to the floor. The correction only raises it and leaves
  // the rotation as it is.
  if (gameplayView && pitch < ShallowPitch && groundHeight) {
    // Looked up at the anchor's height at most: the camera may be nearer to the floor of the storey above.
    if (const auto ground = groundHeight({position.x, std::min(position.y, anchor.y), position.z}))
      position.y = std::max(position.y, *ground + GroundClearance);
  }
  view->Owner().SetPosition(position);
  view->Owner().SetRotation(rotation);

  const auto canopy = GamePerformance::Measure("Camera.Canopy");
  if (gameplayView && ControlSettings::hideCanopies())
    canopyVisibility.Update(anchor, position, radius, engine.frame.now);
  else
    canopyVisibility.Clear();
}

void GameCamera::LogLimit(Vec3 anchor, float safe, float visible) {
  if (engine.frame.now < nextLimitLog) return;
  const std::optional<float> water = WaterZones::Surface(anchor, 1);
  // Out of water, a desired distance of 10 is logged when 5 is visible but not at 7. The next log
  // time moves only when a line is written, so a new case is reported at once after a quiet spell.
  if (!water && (desiredDistance < LoggedFromDistance || desiredDistance * LoggedBelowShare < visible)) return;
  nextLimitLog = engine.frame.now + LimitLogInterval;
  LogInfo(Format(Culture::Invariant(),
                 "OVCameraLimit desired={0:F2} current={1:F2} safe={2:F2} visible={3:F2} pitch={4:F0} "
                 "anchor={5:F2}/{6:F2}/{7:F2} water={8} hit={9}",
                 desiredDistance, currentDistance, safe, visible, pitch, anchor.x, anchor.y, anchor.z,
                 water ? Format(Culture::Invariant(), "{0:F2}", *water) : "-", CameraObstruction::LastCameraHit()));
}

void GameCamera::OnFocus(bool focused) {
  // A finger lifted while the window is out of focus may go unreported, and its drag would
  // otherwise continue on return.
  if (!focused) CancelPointerGestures();
}

void GameCamera::OnDisable() {
  canopyVisibility.Clear();
  CancelPointerGestures();
}

}  // namespace orvessa
