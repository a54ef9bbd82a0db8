#pragma once

#include <memory>
#include <unordered_map>

#include "engine/scene/object.h"
#include "runtime/subscription.h"
#include "settings/base.h"

namespace orvessa {

class ActorEventVisual;
class CubicVisual;
class EffectAssets;
class WorldState;
struct ActorState;
struct MarkerStock;

// Adds an ActorEventVisual to shown actors that need one, and updates them.
class ActorMarkers {
 public:
  ActorMarkers(ActorState& actors, std::shared_ptr<EffectAssets> assets);
  ~ActorMarkers();

  // Once a frame, after the actors have moved.
  void Update(const WorldState& world, double now);
  // Null while there is no such effect.
  std::unique_ptr<CubicVisual> MakeCubic(int cubicId, int index) const;

  // Returns null for an actor without one.
  const ActorEventVisual* Of(int id) const;
  int ActiveEmitters() const;

 private:
  const ActorState& actors;
  const std::shared_ptr<MarkerStock> stock;
  std::unordered_map<int, Owned<ActorEventVisual>> visuals;
  Subscription removals;
};

}  // namespace orvessa
