/*
 * Answers from the client's shared state whether play is halted, where the player's character is
 * and which ray belongs to a point of the screen.
 */
#include "controls/control_context.h"

#include "engine/render/drawing.h"
#include "world/camera/game_camera.h"
#include "world/engine_position.h"

namespace orvessa {

bool ControlContext::Halted() const {
  return client.applicationPaused || client.preparingWorld || engine.drawing.isCovered;
}

Vec3 ControlContext::LogicalPlayerPosition() const {
  const ShownActor* shown = actors.Find(Player()->objectId);
  return shown ? shown->position : EnginePosition(Player()->position);
}

Ray ControlContext::RayThrough(Vec2 pixels) const { return camera.View().ThroughScreen(pixels); }

}  // namespace orvessa
