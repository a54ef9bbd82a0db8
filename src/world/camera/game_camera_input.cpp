/*
 * Turns mouse, touch and wheel input into changes of yaw, pitch, desired distance and, when
 * panning, the target's position. The state that lasts from frame to frame is in gestures, so
 * assigning a fresh value to it ends a drag, pinch or stick deflection at once. In the gameplay
 * view a press first has to get past the interface checks, then a threshold, before
 * ApplyGameplayDrag turns the camera; a second finger can replace the drag with a pinch. The
 * inspection view keeps only the last pointer position and turns by the difference. OnGui draws
 * the stick from the deflection that ApplyGameplayDrag stored.
 */
#include <algorithm>

#include "engine/device/device.h"
#include "engine/engine.h"
#include "engine/gui/gui.h"
#include "engine/input/input.h"
#include "engine/render/camera.h"
#include "settings/controls/control_settings.h"
#include "ui/shell/ui_pointer_gate.h"
#include "ui/ui_state.h"
#include "world/camera/game_camera.h"

namespace orvessa {
namespace {

// Points are pixels divided by PointerScale, so the threshold and the pad keep their physical size
// across screen densities.
constexpr float ThresholdPoints = 10, PadRadius = CameraDragAcceleration::PadRadiusPoints;
constexpr float FastPitchShare = 0.7f;
// Degrees per second at full deflection, with sensitivity and boost at 1.
constexpr float StickYawPerSecond = 110, StickPitchPerSecond = 65, LongestStickFrame = 0.05f;
constexpr float KnobSize = 0.72f, KnobTravel = 0.7f;  // shares of the pad's radius
constexpr Color PadColor{0.12f, 0.16f, 0.22f, 0.42f}, KnobColor{0.8f, 0.88f, 1, 0.8f};
constexpr float GameplayWheelZoom = 0.05f, InspectionWheelZoom = 0.1f;
constexpr float InspectionPinchZoom = 0.005f, InspectionYaw = 0.2f, InspectionPitch = 0.12f;  // per pixel
constexpr float LowestInspectionPitch = 25;

// Restores length 1 after dropping the height, so that the tilt of the camera does not slow down
// panning.
Vec3 Level(Vec3 v) { return Unit({v.x, 0, v.z}); }

}  // namespace

// Pixels per point: 320 dpi gives 2. Without a known dpi the height decides, so 960 pixels also
// give 2. The lower limit of 0.5 keeps the divisions by this value away from zero.
float GameCamera::PointerScale() const {
  const DeviceFacts& facts = engine.device.facts;
  return std::max(facts.dpi > 0 ? facts.dpi / 160 : float(facts.height) / 480, 0.5f);
}

bool GameCamera::IsOverInterface(Vec2 point) const {
  // The interface areas are measured from the top, pointer positions from the bottom.
  const Vec2 fromTop{point.x, float(engine.device.facts.height) - point.y};
  return ui.interfaceAreas.Contains(fromTop) || (worldActionBlocks && worldActionBlocks(point));
}

bool GameCamera::TurningWith(int finger) const {
  return gestures.drag.Free() && gestures.drag.Pointer() == (finger < 0 ? MousePointer : finger);
}

bool GameCamera::CameraStickVisible() const {
  return gameplayView && gestures.drag.Free() && ControlSettings::cameraMode() == CameraControlMode::Smooth &&
         ControlSettings::showCameraStick();
}

// A finger that is lifted in this frame is still listed, but already counts as gone.
const Touch* GameCamera::ActiveTouch(int finger) const {
  for (const Touch& touch : engine.input.Touches()) {
    if (touch.finger == finger && touch.phase != TouchPhase::Ended && touch.phase != TouchPhase::Cancelled)
      return &touch;
  }
  return nullptr;
}

void GameCamera::ReadGameplayMouse() {
  const Input& input = engine.input;
  // A new press, or a drag left over from another pointer, must be cleared before Begin starts the
  // next one.
  if (gestures.drag.Pointer() != MousePointer || input.Pressed(Key::MouseLeft)) CancelPointerGestures();
  if (input.Pressed(Key::MouseLeft) && (!IsOverInterface(input.Pointer()) || PassesThrough(input.Pointer())))
    gestures.drag.Begin(MousePointer, input.Pointer(), ThresholdPoints * PointerScale());
  input.Held(Key::MouseLeft) ? ApplyGameplayDrag(MousePointer, input.Pointer()) : CancelPointerGestures();
}

void GameCamera::ReadGameplayTouches() {
  // Once begun, a pinch takes all touch input until one of its fingers is gone.
  if (gestures.pinchDistance) return Pinch();
  // Lifted fingers have to leave the pair before new touches are offered to it.
  for (int* finger : {&gestures.touches.first, &gestures.touches.second}) {
    if (!ActiveTouch(*finger)) *finger = NoPointer;
  }
  // The drag ends with its finger, but the pair survives, so a finger that is still down can
  // become half of a pinch.
  if (!ActiveTouch(gestures.drag.Pointer())) gestures = {.touches = gestures.touches};
  for (const Touch& touch : engine.input.Touches()) {
    if (touch.phase == TouchPhase::Began && TakeTouch(touch)) return;
  }
  if (const Touch* touch = ActiveTouch(gestures.drag.Pointer())) ApplyGameplayDrag(touch->finger, touch->position);
}

// Returns true when the touch has begun a pinch.
bool GameCamera::TakeTouch(const Touch& touch) {
  // A touch at a pass-through point skips these checks and is not entered in the pair, unless a
  // drag is already captured. Begin stands last because it registers the finger, which must not
  // happen for a touch that the interface owns.
  if (gestures.drag.Captured() || !PassesThrough(touch.position)) {
    if (IsOverInterface(touch.position) || pointerGate.Owns(touch.finger) || !gestures.touches.Begin(touch.finger))
      return false;
  }
  if (!gestures.touches.PairReady()) {
    gestures.drag.Begin(touch.finger, touch.position, ThresholdPoints * PointerScale());
    return false;
  }
  const Touch *first = ActiveTouch(gestures.touches.first), *second = ActiveTouch(gestures.touches.second);
  // Naming only these two members resets all others, so the pinch replaces any running drag.
  gestures = {.touches = gestures.touches, .pinchDistance = glm::distance(first->position, second->position)};
  return true;
}

void GameCamera::Pinch() {
  const Touch *first = ActiveTouch(gestures.touches.first), *second = ActiveTouch(gestures.touches.second);
  // Losing one finger ends the whole gesture. The other turns nothing until it is put down again,
  // since only touches that have just begun are taken.
  if (!first || !second) return CancelPointerGestures();
  const float apart = glm::distance(first->position, second->position);
  desiredDistance *=
      CameraZoomInput::ScaleForPixels(*gestures.pinchDistance - apart, PointerScale(), float(engine.frame.delta));
  gestures.pinchDistance = apart;
}

void GameCamera::ApplyGameplayDrag(int pointer, Vec2 position) {
  // Cleared first, because the early returns below set no new deflection.
  gestures.stick = {};
  if (ControlSettings::cameraMode() == CameraControlMode::Fast) return ApplyFastDrag(pointer, position);
  const std::optional<Vec2> pixels = gestures.drag.Move(pointer, position);
  if (!pixels) return gestures.acceleration.Reset();
  const Vec2 points = *pixels / PointerScale();
  // The deflection grows with the distance up to the pad's radius and then stays at length 1: half
  // the radius gives 0.5, twice the radius gives 1. The same maximum avoids a division by zero at
  // the origin.
  gestures.stick = points / std::max(glm::length(points), PadRadius);
  const float seconds = float(engine.frame.delta), boost = gestures.acceleration.Sample(points, seconds);
  // The stick sets a speed, hence the frame time. A hitch of 0.2 seconds counts as 0.05, which
  // limits the yaw to 5.5 degrees at sensitivity 1 and boost 1.
  const Vec2 turn =
      gestures.stick * ControlSettings::cameraSensitivity() * std::min(seconds, LongestStickFrame) * boost;
  yaw += turn.x * StickYawPerSecond;
  SetGameplayPitchDegrees(gameplayPitch - turn.y * StickPitchPerSecond);
}

// The first step turns the camera by the whole distance since the finger went down.
void GameCamera::ApplyFastDrag(int pointer, Vec2 position) {
  // Move is needed only until the drag comes free; from then on the positions themselves are
  // compared.
  if (!gestures.drag.Free() && !gestures.drag.Move(pointer, position)) return;
  const Vec2 previous = std::exchange(gestures.fastPrevious, position).value_or(gestures.drag.Origin());
  // Depends on distance and not on time: at 160 dpi and sensitivity 1, 10 pixels across turn 3.5
  // degrees, and 10 pixels upwards lower the pitch by 2.45.
  const Vec2 turn =
      (position - previous) / PointerScale() * ControlSettings::cameraFastSensitivity() * FastDegreesPerPoint;
  yaw += turn.x;
  SetGameplayPitchDegrees(gameplayPitch - turn.y * FastPitchShare);
}

void GameCamera::ReadInspectionPointer() {
  const Input& input = engine.input;
  if (input.Touches().size() == 2) {
    // Turning needs a fresh press after a pinch, so the remaining finger cannot make the view
    // jump.
    gestures.inspectionPointer.reset();
    const Touch &a = input.Touches()[0], &b = input.Touches()[1];
    if (IsOverInterface(a.position) || IsOverInterface(b.position)) return;
    const float before = glm::distance(a.position - a.moved, b.position - b.moved);
    // The exponential makes opposite movements cancel out: closing the fingers by 100 pixels
    // multiplies the distance by about 1.65, spreading them by 100 by about 0.61.
    desiredDistance *= std::exp((before - glm::distance(a.position, b.position)) * InspectionPinchZoom);
    if (allowPan) Pan((a.moved + b.moved) / 2.f);
    return;
  }
  if (input.Pressed(Key::MouseLeft) && !IsOverInterface(input.Pointer())) gestures.inspectionPointer = input.Pointer();
  if (!input.Held(Key::MouseLeft)) gestures.inspectionPointer.reset();
  if (!gestures.inspectionPointer) return;
  const Vec2 way = (input.Pointer() - *gestures.inspectionPointer) * ControlSettings::cameraSensitivity();
  gestures.inspectionPointer = input.Pointer();
  yaw += way.x * InspectionYaw;
  pitch = Clamp(pitch - way.y * InspectionPitch, LowestInspectionPitch, MaximumGameplayPitch);
}

void GameCamera::ReadWheelAndPan() {
  const Input& input = engine.input;
  if (input.Wheel() != 0 && input.Touches().empty() && !IsOverInterface(input.Pointer()))
    desiredDistance *= std::exp(-input.Wheel() * (gameplayView ? GameplayWheelZoom : InspectionWheelZoom));
  if (input.Pressed(Key::MouseRight) && allowPan && !IsOverInterface(input.Pointer()))
    gestures.panPointer = input.Pointer();
  if (!input.Held(Key::MouseRight)) gestures.panPointer.reset();
  // The exchange stores the new position while handing back the old one, so the frame of the press
  // pans by nothing.
  if (gestures.panPointer) Pan(input.Pointer() - *std::exchange(gestures.panPointer, input.Pointer()));
}

// Moves the target so that the scene follows the fingers.
void GameCamera::Pan(Vec2 pixels) {
  const SceneObject& eye = view->Owner();
  // The visible height at the camera's distance, spread over the screen's pixels: 10 metres on
  // 1000 pixels make 1 centimetre each.
  const float metresPerPixel = 2 * view->HalfSizeAt(currentDistance).y / float(std::max(engine.device.facts.height, 1));
  target->SetPosition(target->Position() -
                      (Level(eye.Right()) * pixels.x + Level(eye.Up()) * pixels.y) * metresPerPixel);
}

void GameCamera::OnGui() {
  if (!CameraStickVisible()) return;
  const auto disc = [&](Vec2 middle, float radius, Color color) {
    // The tint is shared with other drawing, so it is put back afterwards.
    const Color before = std::exchange(engine.gui.tint, color);
    engine.gui.Picture(
        {middle.x - radius, float(engine.device.facts.height) - middle.y - radius, 2 * radius, 2 * radius}, {},
        {.radius = radius});
    engine.gui.tint = before;
  };
  const float radius = PadRadius * PointerScale();
  disc(gestures.drag.Origin(), radius, PadColor);
  // Drawn after the pad to lie on top. At full deflection the knob's middle is at 0.7 of the
  // radius and its edge at 1.06, just over the rim.
  disc(gestures.drag.Origin() + gestures.stick * KnobTravel * radius, KnobSize * radius / 2, KnobColor);
}

}  // namespace orvessa
