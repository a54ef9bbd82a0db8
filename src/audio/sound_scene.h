#pragma once

#include <optional>
#include <string_view>

#include "engine/scene/scene_object.h"
#include "settings/base.h"
#include "state/world/world_entity.h"

namespace orvessa {

// Where a place of the server is heard.
inline Vec3 SoundPlace(WorldPosition place) { return Vec3(-float(place.x), place.z, place.y) / 100.f; }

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
  // The word for a player's body, such as "mfighter", which gives it its voice.
  virtual std::string_view Form(const WorldEntity& /*player*/) const { return {}; }

  Vec3 PlaceOf(const WorldEntity& actor) const {
    const SceneObject* avatar = Avatar(actor.objectId);
    return avatar ? avatar->Position() : SoundPlace(actor.position);
  }
};

}  // namespace orvessa
