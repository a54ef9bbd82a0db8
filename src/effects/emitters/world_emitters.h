#pragma once

#include <unordered_map>

#include "effects/emitters/emitter_pool.h"
#include "effects/emitters/world_emitter_tables.h"

namespace orvessa {

class EffectAssets;

// Permanent effects such as smoke above a chimney or sparks around a monster. The nearest ones run and displace those
// farther away.
class WorldEmitters {
 public:
  static constexpr int MaximumEmitters = 40, MaximumParticles = 1536, MaximumVertices = 24576, LayerCap = 512;
  static constexpr float ActivateMetres = 90, ReleaseMetres = 110, PrefetchMetres = 140, ViewRadiusMetres = 30;
  static constexpr float PrewarmSeconds = 60, RetrySeconds = 2;

  WorldEmitters(EffectAssets& assets, const WorldEmitterTables& tables);

  bool HasNpcEmitter(int templateId) const { return npcComponents.contains(templateId); }
  // Call before every Tick while the NPC's effect should be shown.
  void Npc(int objectId, int templateId, Vec3 feet);
  void Tick(Vec3 focus, const Camera* camera, double now);
  void Reset();

  int Sites() const { return int(sites.size()); }
  int ActiveSites() const { return activeSites; }
  int VisibleParticles() const { return visibleParticles; }

 private:
  struct Site {
    bool Active() const { return !emitters.empty(); }

    std::string component;
    Vec3 anchor{};
    Quat orientation{};
    float scale = 1;
    std::uint32_t seed = 1;
    bool broken = false, prefetched = false, reported = false;
    double started = 0, retryAt = 0;
    float distance = 0;
    EmitterPool::Held emitters{};
  };

  void Consider(Site& site, Vec3 focus);
  void Build(std::size_t rank, double now);
  void ReleaseFarther(std::size_t rank, const EmitterPool::Amount& need);

  EffectAssets& assets;
  EmitterPool pool;
  std::vector<Site> sites;
  std::unordered_map<int, WorldEmitterTables::NpcEmitter> npcComponents;
  std::map<int, Site> npcSites;
  std::vector<Site*> order;  // sites of this tick, the nearest first
  int activeSites = 0, visibleParticles = 0;
};

}  // namespace orvessa
