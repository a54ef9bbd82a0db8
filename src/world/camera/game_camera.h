#pragma once

#include <functional>
#include <optional>
#include <vector>

#include "engine/scene/scene_object.h"
#include "runtime/event.h"
#include "world/camera/camera_gestures.h"
#include "world/obstruction/camera_canopy_visibility.h"
#include "world/obstruction/camera_obstruction.h"

namespace engine {
class Camera;
class Engine;
struct Touch;
}  // namespace engine

namespace orvessa {

class AvatarCameraFocus;
class UiPointerGate;
struct UiState;

// Places the main camera. In the gameplay view it circles the avatar's head, keeps out of walls and turns behind a
// running character; in the inspection view it circles a model or a region. The player's choices are ControlSettings.
// Distances are metres, angles degrees, and screen points pixels from the bottom left.
class GameCamera final : public Component {
 public:
  static constexpr int Order = 10;
  static constexpr float MinimumGameplayPitch = -45, MaximumGameplayPitch = 80, GameplayMaximumDistance = 32;
  static constexpr float FastDegreesPerPoint = 0.35f;

  GameCamera(Engine& engine, Camera& view, const UiState& ui, const UiPointerGate& pointerGate);

  // ---- Target
  void SetGameplayView(bool enabled);
  bool GameplayView() const { return gameplayView; }
  // Sets the target. For the avatar that is already followed, the range never shrinks and the camera does not move.
  void SetTarget(Ref<SceneObject> target, float distance, float maximum, float minimumHeight);
  SceneObject* Target() const { return target.Get(); }
  Camera& View() const;
  // Follows the avatar; null follows nobody.
  void TrackGameplayAvatar(SceneObject* avatar, SceneObject* stableVisualRoot);
  void ObserveAvatarMotion(bool running, float heading);
  // Keeps the target in the middle of the posed box or, without one, of the renderers.
  void TrackModel(std::vector<Ref<Renderer>> renderers, std::function<Bounds()> posedBounds = {});
  void BeginSpectatorView(float maximum, std::optional<float> yaw = {}, std::optional<float> pitch = {});
  void EndSpectatorView();

  // ---- Angle and distance
  float Yaw() const { return yaw; }
  float Pitch() const { return pitch; }
  float DesiredDistance() const { return desiredDistance; }
  std::size_t HiddenCanopies() const { return canopyVisibility.HiddenSlots(); }
  float GameplayPitchDegrees() const { return gameplayPitch; }
  void SetGameplayPitchDegrees(float degrees);
  void LookTowards(Vec3 direction);
  float HeightAboveTarget() const { return float(Zoom().Height(desiredDistance, pitch)); }
  void SetHeightAboveTarget(float height) { desiredDistance = float(Zoom().DistanceForHeight(height, pitch)); }
  float HeightSlider() const { return float(Zoom().ToSlider(desiredDistance)); }
  void SetHeightSlider(float value) { desiredDistance = float(Zoom().FromSlider(value)); }
  void JumpToDistance(float distance) { currentDistance = desiredDistance = float(Zoom().Clamp(distance)); }
  void ResetCamera();
  static float FastDegreesPerCentimetre(float sensitivity) { return sensitivity * FastDegreesPerPoint * 160 / 2.54f; }

  // ---- Input
  bool ManualControlActive() const { return gameplayView && (gestures.drag.Captured() || gestures.pinchDistance); }
  bool CameraStickVisible() const;
  // True while this finger turns the camera. Any negative number is the mouse.
  bool TurningWith(int finger) const;
  bool IsOverInterface(Vec2 point) const;
  bool PassesThrough(Vec2 point) const { return cameraPassThrough && cameraPassThrough(point); }
  void CancelPointerGestures() { gestures = {}; }

  // ---- Callbacks, each optional
  std::function<std::optional<float>(Vec3 point)> groundHeight;
  std::function<float(Vec3 anchor, Vec3 direction, float distance, float radius)> actorLimit;
  // worldActionBlocks: points that the interface takes in addition to its areas. cameraPassThrough: points of the
  // interface where a camera drag may begin all the same.
  std::function<bool(Vec2 point)> worldActionBlocks, cameraPassThrough;
  bool allowPan = false;  // lets the player pan in the inspection view
  float benchSpinDegreesPerSecond = 0;

  // Raised in the gameplay view after the camera has been placed, for fog, sky and everything else that depends on it.
  Event<> Placed;

  void OnLateUpdate() override;
  void OnGui() override;
  void OnFocus(bool focused) override;
  void OnDisable() override;

 private:
  struct Gestures {
    CameraDragGesture drag;
    CameraDragAcceleration acceleration;
    CameraWorldTouches touches;
    std::optional<float> pinchDistance;
    std::optional<Vec2> fastPrevious, inspectionPointer, panPointer;
    Vec2 stick{};
  };

  CameraZoomRange Zoom() const;
  void ClampDistances();
  void RefreshDrawDistance();
  void CentreOnModel();
  void AlignBehind();
  void Place();
  void LogLimit(Vec3 anchor, float safe, float visible);

  // Defined in game_camera_input.cpp
  float PointerScale() const;
  const Touch* ActiveTouch(int finger) const;
  void ReadGameplayMouse();
  void ReadGameplayTouches();
  bool TakeTouch(const Touch& touch);
  void Pinch();
  void ApplyGameplayDrag(int pointer, Vec2 position);
  void ApplyFastDrag(int pointer, Vec2 position);
  void ReadInspectionPointer();
  void ReadWheelAndPan();
  void Pan(Vec2 pixels);

  Engine& engine;
  const Ref<Camera> view;
  const UiState& ui;
  const UiPointerGate& pointerGate;
  const Subscription graphicsChanges;

  Ref<SceneObject> target;
  Ref<AvatarCameraFocus> gameplayFocus;
  bool gameplayView = false, gameplayOrbitInitialized = false;
  std::vector<Ref<Renderer>> trackedRenderers;
  std::function<Bounds()> posedBounds;
  double nextBoundsUpdate = 0;

  float yaw, pitch, gameplayPitch;
  float desiredDistance = 4, currentDistance = 4, resetDistance = 4;
  float minimumHeight = 0.3f, maximumDistance = 24;
  std::optional<std::pair<float, float>> beforeSpectating;  // the maximum and the desired distance

  std::optional<double> avatarRunningSince;
  float avatarHeading = 0;
  double alignPausedUntil = 0, nextLimitLog = 0;

  Gestures gestures;
  CameraObstructionRecovery obstructionRecovery;
  CameraCanopyVisibility canopyVisibility;
};

}  // namespace orvessa
