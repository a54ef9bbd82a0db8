#pragma once

#include <map>

#include "engine/render/material.h"
#include "engine/render/renderer.h"
#include "engine/scene/scene_object.h"
#include "settings/base.h"

namespace orvessa {

class FishingStore;
class WorldState;
struct ActorState;
struct ShownActor;

// Draws the line of each shown actor who fishes, from the tip of his rod to a ring round the bait.
class FishingLinePool {
 public:
  static constexpr std::size_t MaximumActors = 24;  // the player is always one of them

  FishingLinePool();

  void Step(const WorldState& world, const ActorState& actors, const FishingStore& fishing);
  void Hide();
  int ActiveRenderers() const { return active; }

 private:
  void Draw(int id, const ShownActor& shown, Vec3 bait, bool own);

  Owned<Material> material;
  std::map<int, Owned<SceneObject>> lines;
  int active = 0;
};

}  // namespace orvessa
