/*
 * Wires walking, combat and ground aiming together and runs them in the steps of a frame. The
 * constructor connects them through callbacks, so that taps, notices and the camera's questions
 * pass between parts, and the destructor takes back those given to the actors and the camera. Per
 * frame, WhileLoading serves a world that is still being prepared, while BeforeActors and
 * AfterActors enclose the update of the actors. Reset returns the parts to their state before
 * play.
 */
#include "controls/control_features.h"

#include "engine/gui/gui.h"
#include "engine/render/camera.h"
#include "measure/game_performance.h"
#include "measure/run_step.h"
#include "ui/shell/interface_document.h"
#include "world/camera/game_camera.h"

namespace orvessa {
namespace {

constexpr float CameraDistance = 1.2f, LowestCamera = 0.3f;

}  // namespace

ControlFeatures::ControlFeatures(const ControlContext& context) : movement(context) {
  Movement& m = movement;
  m.actors.control = &m;
  m.hooks.tapTakers[MovementHooks::GroundAim] = [this](Vec2 point) { return aim.GroundAimTap(point); };
  m.hooks.fighting = [this, &m] { return combat.IsAttacking(m.Player()->objectId) || combat.CastingOwn(); };
  m.hooks.refused = [this](std::string reason) { combat.Notice(std::move(reason)); };
  combat.groundTap = [&m](Vec2 point) { m.routed.TapGround(point); };
  m.camera.groundHeight = [&m](Vec3 point) { return m.world.TryGround(point); };
  m.camera.worldActionBlocks = [&m](Vec2 point) {
    // The point counts from the bottom and the joystick area from the top: on a screen 1080 pixels
    // high, y = 100 becomes 980.
    const Vec2 fromTop{point.x, m.camera.View().PixelSize().y - point.y};
    return m.ui.joystickArea.Contains(fromTop) || m.ui.open.exitWindow || m.ui.closeGamePrompt ||
           m.engine.gui.Covers(point) || m.document.ToolkitBlocks(m.client, point);
  };
}

ControlFeatures::~ControlFeatures() {
  // These handlers capture this object, so they must be gone before it is.
  movement.actors.control = &movement.actors.unsteered;
  movement.camera.groundHeight = nullptr;
  movement.camera.worldActionBlocks = nullptr;
}

void ControlFeatures::Join(PacketChain& packets) {
  packets.Set(PacketObserver::CombatInteraction, [this](const WorldPacket& packet) { combat.ObservePacket(packet); });
}

void ControlFeatures::FollowPlayer() {
  Movement& m = movement;
  m.player.AcceptPreparedGround();
  m.camera.SetGameplayView(true);
  // Without a body there is no avatar to track yet, but the camera still gets its anchor below.
  if (const ShownActor* own = m.actors.Find(m.client.stores.world.PlayerId()); own && own->body)
    m.TrackAvatar(*own->avatar, *own->body);
  m.camera.SetTarget(m.actors.cameraAnchor, CameraDistance, GameCamera::GameplayMaximumDistance, LowestCamera);
}

void ControlFeatures::Pause(bool paused) {
  // Only pausing ends the route; the ground boundary is set on resuming as well.
  if (paused) RunStep("end route", [&] { movement.routed.CancelMapMovement(AfterRoute::Stop); });
  RunStep("ground boundary", [&] { movement.player.GroundBoundary(); });
}

void ControlFeatures::Reset() {
  Movement& m = movement;
  aim.EndGroundAim();
  combat.Reset();
  m.routed.ResetMapMovement();
  m.stick.ForgetSettle();
  m.player.ResetGroundMovement();
  m.state.spectating = false;
  m.state.spectatorOffset = {};
  m.camera.EndSpectatorView();
  m.ui.interfaceAreas = {};
}

void ControlFeatures::WhileLoading() {
  RunStep("route", [&] { movement.routed.HandleMapMovement(); });
  RunStep("ground notice", [&] { movement.player.RefreshGroundNotice(); });
  RunStep("ground aim", [&] { aim.UpdateGroundAim(false); });
}

void ControlFeatures::BeforeActors() {
  RunStep("ground gate", [&] { movement.player.ResumeGroundMovement(); });
  // Measures until the end of the method, so the ground gate above is not included.
  const auto scope = GamePerformance::Measure("Combat.Observe");
  RunStep("combat", [&] { combat.Observe(); });
}

void ControlFeatures::AfterActors() {
  Movement& m = movement;
  const bool modal = m.ui.open.CoversWorld() || m.client.stores.world.doorConfirmation;
  RunStep("pointer", [&] { combat.HandlePointer(m.state.joystick, modal); });
  // A modal window puts the stick to rest, but a route already under way is still handled below.
  RunStep("stick", [&] { modal ? m.stick.Rest() : m.stick.HandleMovement(); });
  RunStep("route", [&] { m.routed.HandleMapMovement(); });
  // Comes after stick and route, so that the marker sees what they did in this frame.
  RunStep("destination marker", [&] { m.marker.ObserveMovementClickMarker(); });
  RunStep("ground aim", [&] { aim.UpdateGroundAim(true); });
}

}  // namespace orvessa
