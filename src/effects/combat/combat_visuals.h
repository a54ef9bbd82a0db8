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

// Updates the session's combat effects and the world's emitters in every frame. Both are created when first needed.
class CombatVisuals {
 public:
  static constexpr int RendererBudget = 24;

  CombatVisuals(const Scene& scene, const ClientState& client, const ActorState& actors, EffectAssets& assets);
  ~CombatVisuals();

  void UpdateCombatVisuals();
  void UpdateWorldEmitters();
  // Called when the session ends.
  void ResetCombatVisuals();
  // Called when a region is being prepared: removes flying effects, but keeps the actors' timers.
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
