#pragma once

#include "engine/scene/scene_object.h"
#include "settings/base.h"

namespace engine {
class Engine;
}

namespace orvessa {

class GameCamera;
class UiPointerGate;
struct UiState;

// The main camera, and what moves it. It draws only while there is a world to look at.
class WorldView {
 public:
  WorldView(Engine& engine, const UiState& ui, const UiPointerGate& pointerGate);

  GameCamera& Orbit() const { return orbit; }
  void Open();
  void Close();

 private:
  Owned<SceneObject> object;
  GameCamera& orbit;
};

}  // namespace orvessa
