/*
 * Builds the main camera object, makes its camera the scene's main one and switches the object on
 * and off with the world.
 */
#include "world/camera/world_view.h"

#include "engine/engine.h"
#include "engine/render/camera.h"
#include "engine/scene/scene.h"
#include "world/camera/game_camera.h"

namespace orvessa {

WorldView::WorldView(Engine& engine, const UiState& ui, const UiPointerGate& pointerGate)
    : object(SceneObject::Create("Main camera")),
      orbit(object->Add<GameCamera>(engine, object->Add<Camera>(), ui, pointerGate)) {
  engine.scene.mainCamera = orbit.View();
  object->SetActive(false);
}

void WorldView::Open() { object->SetActive(true); }

void WorldView::Close() {
  // Leaves the gameplay view first, so that a later Open does not begin in it.
  orbit.SetGameplayView(false);
  object->SetActive(false);
}

}  // namespace orvessa
