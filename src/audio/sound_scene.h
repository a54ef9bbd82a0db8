#pragma once

#include <optional>

#include "engine/scene/scene_object.h"
#include "settings/base.h"

namespace orvessa {

// What the sounds ask of the actors and the camera, which stand above them. As it is here, nobody is shown, and sounds
// stay where the server says that their actors are. Positions are in the engine's space.
class SoundScene {
 public:
  virtual ~SoundScene() = default;

  // Where an actor is on its way between the server's positions: a sound that follows it goes along.
  virtual std::optional<Vec3> PresentedPosition(int /*objectId*/) const { return {}; }
  // Its body as it is drawn, for steps, blows and the listener's head. Null for one that is not shown.
  virtual const SceneObject* Avatar(int /*objectId*/) const { return nullptr; }
  // The listener faces as this does. Null outside the world.
  virtual const SceneObject* GameplayCamera() const { return nullptr; }
};

}  // namespace orvessa
