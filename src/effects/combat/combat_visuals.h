#pragma once

#include <memory>

#include "settings/base.h"

namespace engine {
class Scene;
}

namespace orvessa {

class CombatVisualPool;
class EffectAssets;
class WorldEmitters;
struct ActorState;
struct ClientState;
struct EffectFrame;

// Gives the session's fight and the world's emitters their frame. Both are made when they are first needed.
class CombatVisuals {
 public:
  static constexpr int RendererBudget = 24;

  CombatVisuals(const Scene& scene, const ClientState& client, const ActorState& actors, EffectAssets& assets);
  ~CombatVisuals();

  void UpdateCombatVisuals();
  void UpdateWorldEmitters();
  // When the session ends.
  void ResetCombatVisuals();
  // When a region is prepared: what flies is gone, the timers of the actors stay.
  void ResetCombatVisualPool();

  // Both may be null.
  CombatVisualPool* Pool() const { return pool.get(); }
  const WorldEmitters* Emitters() const { return worldEmitters.get(); }

 private:
  EffectFrame Frame() const;

  const Scene& scene;
  const ClientState& client;
  const ActorState& actors;
  EffectAssets& assets;
  std::unique_ptr<CombatVisualPool> pool;
  std::unique_ptr<WorldEmitters> worldEmitters;
  bool worldEmittersOn = false;
};

}  // namespace orvessa
