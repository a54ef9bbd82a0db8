#pragma once

#include <optional>
#include <string_view>

#include "engine/scene/scene_object.h"
#include "settings/base.h"
#include "state/world/world_entity.h"

namespace orvessa {

// Converts a position from the server's to the engine's space.
inline Vec3 SoundPlace(WorldPosition place) { return Vec3(-float(place.x), place.z, place.y) / 100.f; }

// Gives the sounds access to the actors and the camera, which belong to a higher layer. By default nobody is shown, and
// sounds stay at the server's positions of their actors. Positions are in the engine's space.
class SoundScene {
 public:
  virtual ~SoundScene() = default;

  // Returns the actor's position on its way between the server's positions, for a sound that follows it.
  virtual std::optional<Vec3> PresentedPosition(int /*objectId*/) const { return {}; }
  // Returns the actor's body as drawn, for steps, blows and the listener's head. Null if it is not shown.
  virtual const SceneObject* Avatar(int /*objectId*/) const { return nullptr; }
  // Determines the direction in which the listener faces. Null outside the world.
  virtual const SceneObject* GameplayCamera() const { return nullptr; }
  // Returns the name of a player's body, such as "mfighter", which determines its voice.
  virtual std::string_view Form(const WorldEntity& /*player*/) const { return {}; }

  Vec3 PlaceOf(const WorldEntity& actor) const {
    const SceneObject* avatar = Avatar(actor.objectId);
    return avatar ? avatar->Position() : SoundPlace(actor.position);
  }
};

}  // namespace orvessa
