#pragma once

#include "actors/actor_state.h"
#include "engine/engine.h"
#include "host/streamed_world.h"
#include "session/client_state.h"
#include "ui/ui_state.h"

namespace orvessa {

class GameCamera;
class InterfaceDocument;

// The parts of the client that the controls work with.
struct ControlContext {
  Engine& engine;
  ClientState& client;
  UiState& ui;
  InterfaceDocument& document;
  ActorState& actors;
  StreamedWorld& world;
  GameCamera& camera;

  double Now() const { return client.clock.Now(); }
  // True if the session is in the world, even while that is still loading.
  bool Entered() const { return client.Stage() == SessionStage::InWorld; }
  // True while the game is paused, or the player does not see the world.
  bool Halted() const;

  // Null until the server has sent the player's character.
  WorldEntity* Player() const { return client.stores.world.Player(); }
  WorldEntity* LivingPlayer() const { return Player() && !Player()->dead ? Player() : nullptr; }
  // Returns where the client has the character on its way; without a body, where the server has it. Player() must not
  // be null.
  Vec3 LogicalPlayerPosition() const;

  // How far a tap reaches into the world, in metres.
  static constexpr float TapReach = 100;
  Ray RayThrough(Vec2 pixels) const;
};

}  // namespace orvessa
