/*
 * Connects the movement to the entry into the world, to region changes, to the exit and to the
 * chat keyboard. A full entry and a change of region both make the controls follow the player and
 * open the view, but only the full entry resets the ground movement first. The callbacks refer to
 * the controls, which must exist beforehand.
 */
#include "client/wiring/controls.h"

#include "client/client_features.h"
#include "controls/control_features.h"
#include "data/labels/game_labels.h"
#include "windows/chat/chat_hud.h"
#include "windows/game_windows.h"
#include "world/camera/game_camera.h"
#include "world/engine_position.h"

namespace orvessa {
namespace {

// The camera first shows a visitor the way down to the harbour instead of the pavement.
void ShowTheTown(Movement& movement) {
  constexpr float Pitch = 14;
  constexpr std::int32_t South = 16384;
  // Turns the forward vector (0, 0, 1) by the pitch and the converted server heading, which gives
  // a direction, not a point.
  movement.camera.LookTowards(Turn({Pitch, ServerYaw(South), 0}) * Vec3(0, 0, 1));
}

}  // namespace

void WireControls(ClientFeatures& f) {
  ControlFeatures& controls = *f.controls;
  Movement& movement = controls.movement;
  controls.Join(f.packets);

  f.entry.takeControl = [&] {
    movement.player.ResetGroundMovement();
    controls.FollowPlayer();
    f.view.Open();
    // Comes last, after the player is followed and the view is open, so that this direction is set
    // on top of them.
    if (f.sandbox.IsVisited()) ShowTheTown(movement);
  };
  f.actorPass.spectatorCameraOffset = [&] { return movement.state.spectatorOffset; };
  f.regionEntry.stopPlayer = std::bind_front(&PlayerMovement::WaitGroundStop, &movement.player);
  f.regionEntry.takeControl = [&] {
    controls.FollowPlayer();
    f.view.Open();
  };
  // Opening the exit ends the route on the map as well as the pending move command; cancelling one
  // alone would leave the other to its own state.
  f.wires.push_back(f.exit.Opening.Subscribe([&] {
    movement.routed.CancelMapMovement(AfterRoute::GoOn);
    movement.state.commands.CancelMove();
  }));
  f.wires.push_back(f.regionEntry.Leaving.Subscribe([&] { movement.player.GroundBoundary(); }));
  f.wires.push_back(f.regionEntry.Ended.Subscribe([&] { movement.player.RefreshGroundNotice(); }));

  controls.aim.skillTitle = [](const KnownSkill& skill) { return MobileGameLabels().Skill(skill.id, skill.level); };
  movement.hooks.retryWorldRegion = [&] { return f.regionEntry.RetryWorldRegion(); };
  movement.hooks.closeChatKeyboard = [&] { f.windows->Get<ChatHud>().CloseChatKeyboard(); };
}

}  // namespace orvessa
