#pragma once

#include "actors/actor_state.h"
#include "engine/engine.h"
#include "host/streamed_world.h"
#include "session/client_state.h"
#include "ui/ui_state.h"

namespace orvessa {

class GalleryCamera;
class InterfaceDocument;

// What all controls may touch.
struct ControlContext {
  Engine& engine;
  ClientState& client;
  UiState& ui;
  InterfaceDocument& document;
  ActorState& actors;
  StreamedWorld& world;
  GalleryCamera& camera;

  double Now() const { return client.clock.Now(); }
  // The session is in the world, though that may be loading.
  bool Entered() const { return client.Stage() == SessionStage::InWorld; }
  // He sees no world, or the game is paused.
  bool Halted() const;

  // Null before the server has named it.
  WorldEntity* Player() const { return client.stores.world.Player(); }
  WorldEntity* LivingPlayer() const { return Player() && !Player()->dead ? Player() : nullptr; }
  // Where the client has it on its way; without a body, where the server has it. There must be one.
  Vec3 LogicalPlayerPosition() const;

  // How far a tap reaches into the world, in metres.
  static constexpr float TapReach = 100;
  Ray RayThrough(Vec2 pixels) const;
};

}  // namespace orvessa
