#pragma once

#include <map>
#include <string>

#include "actors/animation/actor_lod_policy.h"
#include "actors/motion/local_movement_facing.h"
#include "actors/player_control.h"
#include "actors/presence/world_actor_window.h"
#include "actors/shown_actor.h"
#include "runtime/collections.h"
#include "runtime/event.h"

namespace orvessa {

// State shared by the features that show actors, and read by others. Main thread.
struct ActorState {
  static constexpr float CameraAnchorHeight = 0.15f;  // above the own character's feet

  ActorState() = default;
  ActorState(const ActorState&) = delete;

  // Returns null for an actor that is not shown.
  ShownActor* Find(int id) { return visible.Find(id); }
  const ShownActor* Find(int id) const { return visible.Find(id); }
  SceneObject* Avatar(int id) const {
    const ShownActor* shown = Find(id);
    return shown ? shown->avatar.Get() : nullptr;
  }

  Owned<SceneObject> avatars{&SceneObject::Create("ServerEntities")};  // the parent of all bodies
  Ref<SceneObject> cameraAnchor = SceneObject::Create("PlayerCameraAnchor", avatars.Get());

  // Inactive bodies to clone, by model id. ActorTemplates fills and trims it.
  std::map<std::string, Ref<SceneObject>, std::less<>> templates;

  WorldActorWindow window;              // actors to be shown, the most important first
  OrderedMap<int, ShownActor> visible;  // by object id. ActorSpawner alone adds and removes
  ActorLodPolicy lod;

  LocalMovementFacing localFacing;
  PlayerControl unsteered;
  PlayerControl* control = &unsteered;  // never null

  // Raised with the object id after the actor has left `visible`, for code that keeps data per actor.
  Event<int> ActorRemoved;
};

}  // namespace orvessa
