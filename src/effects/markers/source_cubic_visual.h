#pragma once

#include "actors/mounts/actor_attachment_visual.h"
#include "effects/emitters/emitter_pool.h"

namespace orvessa {

class EffectAssets;

// Resources shared by effects that belong to an actor. The effects keep it alive, because a body may still be fading
// after the feature has been destroyed.
struct MarkerStock {
  static constexpr int MaximumEmitters = 48, MaximumParticles = 384, MaximumVertices = 16384, ParticleCap = 64;

  explicit MarkerStock(std::shared_ptr<EffectAssets> assets);

  const std::shared_ptr<EffectAssets> assets;
  EmitterPool pool;
  int spoilGlows = 0;
};

// One component that follows its owner: a cubic, a hero's aura, a new level, the mark on a corpse. It gets all of its
// emitters or none, and tries again at every sample.
class SourceCubicVisual final : public CubicVisual {
 public:
  static constexpr int SpoilAbnormal = 4;
  using Stock = std::shared_ptr<MarkerStock>;
  using Made = std::unique_ptr<SourceCubicVisual>;

  // Null while the library is not there, and when it has no such effect.
  static Made For(const Stock& stock, int cubicId, int index);
  static Made LevelUp(const Stock& stock, int actorId);
  static Made Hero(const Stock& stock, int actorId);
  static Made Spoil(const Stock& stock, int actorId);

  struct Recipe {
    std::string component;
    std::uint32_t seed;
    bool looping = true;
    float scale = 1;
  };
  SourceCubicVisual(Stock stock, Recipe recipe) : stock(std::move(stock)), recipe(std::move(recipe)) {}
  ~SourceCubicVisual() override { stock->pool.Release(emitters); }

  // Its age counts from `started` or, if that is not set, from the first sample that showed it.
  bool Sample(Vec3 position, Quat facing, float scale, double now) override;
  void Hide() { stock->pool.Hide(emitters); }
  // Returns 0 until it has been shown.
  float Duration() const { return stock->pool.Duration(emitters); }
  bool Unusable() const { return unusable; }

  std::optional<double> started;

 private:
  bool Configure();

  const Stock stock;
  const Recipe recipe;
  EmitterPool::Held emitters;
  bool unusable = false;
};

}  // namespace orvessa
