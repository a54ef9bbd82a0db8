#pragma once

#include <map>
#include <string>

#include "engine/math.h"
#include "engine/scene/object.h"
#include "engine/scene/scene_object.h"
#include "runtime/collections.h"
#include "settings/base.h"

namespace orvessa {

// What the features that show actors share. Main thread.
struct ActorState {
  Owned<SceneObject> avatars;     // the parent of all bodies
  Ref<SceneObject> cameraAnchor;  // what the camera follows

  // Inactive bodies to clone, by model job. They belong to whoever loaded them.
  std::map<std::string, Ref<SceneObject>, std::less<>> templates;

  // By object id, for the actors that have a body now.
  OrderedMap<int, Owned<SceneObject>> visible;
  OrderedMap<int, std::string> visibleJobs;
  OrderedMap<int, Vec3> positions;
};

}  // namespace orvessa
